// How the chat model is asked about a selection, how its answer is read, and which translations are stored.

import type { ChatService, PreparedAnswer } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { resetLibrary } from './testing/testLibrary.ts'
import { translateSelection } from './translations.ts'
import { useTranslationStore } from './useTranslationStore.ts'

/**
 * One service answers all tests; `translate` opens an account of its own on it for each question.
 */
let service: ChatService

beforeAll(async () => {
  // The module's name is a variable, so that Node's types stay out of the interface's.
  const serviceModule = '@quillmere/core/testing/testChatService.ts'
  service = await (await import(serviceModule)).startChatService()
})
beforeEach(async () => {
  await resetLibrary([{ id: 'walden' }, { id: 'lakes' }])
  // Sends the requests for this provider to the local service.
  vi.stubGlobal('velto', { services: { deepseek: service.url } })
  vi.spyOn(console, 'warn').mockImplementation(() => {}) // changing the language warns, since there is no main process
})
afterAll(() => {
  service.close()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * Asks one question in the given interface language and returns the outcome together with the
 * request that the service received. A failure becomes its message, so a table can list answers
 * and errors side by side. The default answer `{}` holds no translation, which does not matter to
 * tests that look at the request alone.
 */
async function translate(language: 'zh' | 'en', text: string, context = '', answer: PreparedAnswer = '{}') {
  await i18n.changeLanguage(language)
  const { apiKey, requests } = service.openAccount(answer)
  const outcome = await translateSelection(text, context, apiKey).catch((error: Error) => error.message)
  return { outcome, request: requests[0] as { max_tokens: number; messages: Array<{ content: string }> } }
}

// Four words are still a phrase and five are a sentence, which is asked without its context.
// Chinese text without spaces counts as one word. The context is cut from 300 to 200 characters.
// The last column is the token budget: 1000 characters need 1200 + 120 = 1320, and 5000 would need
// 6120 but are held at 4096.
test.each([
  ['zh', 'the eye of earth', 'x'.repeat(300), `Word/phrase: "the eye of earth"\nContext: "${'x'.repeat(200)}"`, 256],
  ['zh', 'the eye of the earth', 'It is.', 'Sentence: "the eye of the earth"', 256],
  ['en', '湖是大地的眼睛', '湖。', 'Word/phrase: "湖是大地的眼睛"\nContext: "湖。"\nTarget language: English', 256],
  ['en', 'a b c d e', '', 'Sentence: "a b c d e"\nTarget language: English', 256],
  ['zh', `${'a '.repeat(500)}`, '', `Sentence: "${'a '.repeat(500)}"`, 1320],
  ['zh', `${'a '.repeat(2500)}`, '', `Sentence: "${'a '.repeat(2500)}"`, 4096],
] as const)(
  'the interface in %s asks about "%.20s" as a phrase or as a sentence',
  async (language, text, context, question, budget) => {
    const { request } = await translate(language, text, context)
    // The sample values after this label differ by language and kind, so only their field names
    // are compared.
    const [asked, form] = request.messages[1]?.content.split('\nJSON format: ') ?? []
    expect([asked, Object.keys(JSON.parse(form ?? '')), request.max_tokens]).toEqual([
      question,
      ['translation', 'partOfSpeech', 'explanation'],
      budget,
    ])
  },
)

const UNREADABLE = "Couldn't read the translation. Try again."
const lake = { translation: 'lake', partOfSpeech: 'noun', explanation: 'still water' }

// An answer that ends at the token limit is marked as truncated even if its JSON is whole. If the
// JSON is broken, as much of the translation as arrived is kept. A list or `null` is valid JSON
// but has no translation, so it fails like an unreadable answer.
test.each<[string, unknown, string, unknown]>([
  ['a whole answer', JSON.stringify(lake), 'stop', lake],
  ['an answer cut at its end', JSON.stringify(lake), 'length', { ...lake, truncated: true }],
  [
    'an answer cut inside the translation',
    '{"translation": "the \\"eye\\"\\nof',
    'length',
    { translation: 'the "eye"\nof', partOfSpeech: '', explanation: '', truncated: true },
  ],
  ['an answer cut before the translation', '{"trans', 'length', UNREADABLE],
  [
    'fields of another kind',
    '{"translation":"lake","partOfSpeech":null,"explanation":{"en":"water"}}',
    'stop',
    { translation: 'lake', partOfSpeech: '', explanation: '' },
  ],
  ['a translation in parts', '{"translation":{"en":"lake"}}', 'stop', UNREADABLE],
  ['a list', '[{"translation":"lake"}]', 'stop', UNREADABLE],
  ['nothing at all', 'null', 'stop', UNREADABLE],
  ['no text', null, 'stop', 'Empty response'],
])(
  '%s from the model gives a translation, or the reason why there is none',
  async (_name, content, finishReason, expected) => {
    expect((await translate('en', '湖', '', { content, finishReason })).outcome).toEqual(expected)
  },
)

test('the saved translations of a book are loaded newest first, and those of other books stay', async () => {
  const store = useTranslationStore.getState()
  const saved = { targetText: '湖', highlightType: 'translated', isFlashcard: false }
  // Each save takes the next value as its creation time: pond 1, tarn 2, lake 3, mere 4. Real
  // times could be equal and leave the order open.
  vi.spyOn(Date, 'now').mockReturnValueOnce(1).mockReturnValueOnce(2).mockReturnValueOnce(3).mockReturnValueOnce(4)
  const pond = await store.save({ ...saved, bookId: 'walden', sourceText: 'pond', cfiPosition: 'epubcfi(/6/4)' })
  const tarn = await store.save({ ...saved, bookId: 'lakes', sourceText: 'tarn', isFlashcard: true })
  const lake = await store.save({ ...saved, bookId: 'walden', sourceText: 'lake', contextSentence: 'A lake.' })
  const mere = await store.save({ ...saved, bookId: 'walden', sourceText: 'mere' })
  await store.remove(mere.id)
  // The store itself keeps the newest first across books, and the removed one is gone.
  expect(useTranslationStore.getState().allTranslations).toEqual([lake, tarn, pond])
  await store.loadBookTranslations('walden')
  // Loading puts the translations of this book in front, so the older pond now comes before tarn.
  // The loaded ones must equal the saved ones, which also checks the way through the database and
  // back.
  expect(useTranslationStore.getState().allTranslations).toEqual([lake, pond, tarn])
})
