// Translates the text selected in a reader into the interface's language, and stores the translations that the user
// saves.

import { execute, select } from '../db/query.ts'
import { currentUiLanguage, i18n, type UiLanguage } from '../i18n/index.ts'
import { chatCompletion } from './chatModel.ts'
import type { ReaderPosition } from './position.ts'

/**
 * The limits of `tokenBudget`. Up to 113 characters get the minimum, and from 3313 characters on
 * the maximum applies.
 */
const TRANSLATION_MIN_TOKENS = 256
const TRANSLATION_MAX_TOKENS = 4096
const CONTEXT_LENGTH = 200

/**
 * The `zh` prompt does not name the target language; the sample values in `EXAMPLES` are what
 * shows the model that Chinese is wanted.
 */
const SYSTEM_PROMPTS = {
  zh: 'You are an English reading assistant. Respond ONLY with valid JSON, no markdown.',
  en: 'You are a reading assistant. The target language is English. If the selected text is in another language, translate it into English. If it is already English, explain it in plain English instead: for a word or phrase give its part of speech and a concise definition; for a sentence give a short, clear English paraphrase. Write every JSON field value in English. Respond ONLY with valid JSON, no markdown.',
}

/** The form of the answer, as the prompt shows it to the model. */
const EXAMPLES = {
  zh: {
    phrase: { translation: '中文', partOfSpeech: 'noun/verb/adj/adv/phrase', explanation: '简短释义' },
    sentence: { translation: '中文翻译', partOfSpeech: '', explanation: '' },
  },
  en: {
    phrase: {
      translation: 'English translation, or a short English gloss if already English',
      partOfSpeech: 'noun/verb/adj/adv/phrase',
      explanation: 'concise English definition',
    },
    sentence: {
      translation: 'English translation, or a plain English paraphrase if already English',
      partOfSpeech: '',
      explanation: '',
    },
  },
}

export interface TranslationAnswer {
  translation: string
  /** The part of speech and the explanation are empty for a sentence. */
  partOfSpeech: string
  explanation: string
  /** True if the end of the answer is missing. */
  truncated?: boolean
}

/**
 * A saved translation. `createdAt` is in milliseconds and gives the order of the list. The
 * optional fields are stored as NULL and come back as undefined.
 */
export interface Translation {
  id: string
  bookId: string
  sourceText: string
  targetText: string
  contextSentence?: string | undefined
  cfiPosition?: ReaderPosition | undefined
  highlightType: string
  provider: string
  createdAt: number
  isFlashcard: boolean
}

/**
 * Asks the model once and reads its answer. It rejects when the answer is empty or holds no
 * translation, so a caller never gets an empty translation. A shortened one is returned with
 * `truncated` set.
 */
export async function translateSelection(text: string, context: string, apiKey: string): Promise<TranslationAnswer> {
  const language = currentUiLanguage()
  const { content, finishReason } = await chatCompletion(
    'translate',
    [
      { role: 'system', content: SYSTEM_PROMPTS[language] },
      { role: 'user', content: translationUserPrompt(text, context, language) },
    ],
    { responseFormat: 'json', maxTokens: tokenBudget(text), temperature: 0.3, apiKey },
  )
  if (!content) throw new Error('Empty response')
  // The finish reason `length` means that the token limit ended the answer.
  const answer = readTranslation(content, finishReason === 'length')
  if (!answer) throw new Error(i18n.t('reader:translation.parseFailed'))
  return answer
}

function translationUserPrompt(text: string, context: string, language: UiLanguage): string {
  // Words are counted by white space, so a Chinese sentence without spaces counts as one word and
  // is asked about as a phrase, with its context.
  const kind = text.trim().split(/\s+/).length <= 4 ? 'phrase' : 'sentence'
  return [
    ...(kind === 'phrase'
      ? [`Word/phrase: "${text}"`, `Context: "${context.slice(0, CONTEXT_LENGTH)}"`]
      : [`Sentence: "${text}"`]),
    ...(language === 'en' ? ['Target language: English'] : []),
    `JSON format: ${JSON.stringify(EXAMPLES[language][kind])}`,
  ].join('\n')
}

/**
 * Allows 1.2 tokens for each character plus 120 for the rest of the answer, within the two limits.
 * A text of 1000 characters gets 1320; one of 16 would need 140 and gets 256.
 */
function tokenBudget(text: string): number {
  const needed = Math.ceil(text.length * 1.2) + 120
  return Math.min(Math.max(needed, TRANSLATION_MIN_TOKENS), TRANSLATION_MAX_TOKENS)
}

/** Returns null when the answer holds no translation. */
function readTranslation(content: string, isCut: boolean): TranslationAnswer | null {
  // Valid JSON can also be `null`, which is why the fields are read with `?.` below.
  let fields: Record<string, unknown> | null
  let truncated = isCut
  try {
    fields = JSON.parse(content)
  } catch {
    // Takes the translation from broken JSON, up to its closing quote or the end of what arrived.
    // A backslash counts only together with the character after it, so an escaped quote does not
    // end the text and a lone backslash at the cut is dropped. If the field never began, the
    // result is empty.
    const [, arrived = ''] = /"translation"\s*:\s*"((?:\\.|[^"\\])*)/s.exec(content) ?? []
    fields = { translation: decoded(arrived) }
    // Set whatever the finish reason was: the other fields are lost, even if the translation
    // itself is complete.
    truncated = true
  }
  const translation = textOf(fields?.translation)
  if (!translation.trim()) return null
  return {
    translation,
    partOfSpeech: textOf(fields?.partOfSpeech),
    explanation: textOf(fields?.explanation),
    ...(truncated && { truncated }),
  }
}

/**
 * The model may send null or an object in place of a text. Such a field counts as empty instead of
 * being shown as "[object Object]".
 */
function textOf(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/**
 * Puts the quotes back so that `JSON.parse` resolves the escapes: `\"eye\"\nof` becomes "eye" in
 * quotes, a line break and "of".
 */
function decoded(jsonText: string): string {
  try {
    return JSON.parse(`"${jsonText}"`)
  } catch {
    return jsonText
  }
}

/**
 * What the caller supplies; `saveTranslation` adds the other three fields.
 */
export type NewTranslation = Omit<Translation, 'id' | 'provider' | 'createdAt'>

export async function saveTranslation(input: NewTranslation): Promise<Translation> {
  // The added fields come after the spread, so they win over fields of the same name in the input.
  const translation = { ...input, id: crypto.randomUUID(), provider: 'deepseek', createdAt: Date.now() }
  await execute(
    `INSERT INTO translations (id, book_id, source_text, target_text, context_sentence, cfi_position, highlight_type,
       provider, created_at, is_flashcard)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    [
      translation.id,
      translation.bookId,
      translation.sourceText,
      translation.targetText,
      translation.contextSentence ?? null,
      translation.cfiPosition ?? null,
      translation.highlightType,
      translation.provider,
      translation.createdAt,
      translation.isFlashcard ? 1 : 0,
    ],
  )
  // The returned object is the one just written, not read back, so the caller can add it to a list
  // without another query.
  return translation
}

/**
 * The names must match the columns, since the query selects `*`. SQLite has no boolean type, so
 * the flag is a number.
 */
interface TranslationRow {
  id: string
  book_id: string
  source_text: string
  target_text: string
  context_sentence: string | null
  cfi_position: string | null
  highlight_type: string
  provider: string
  created_at: number
  is_flashcard: number
}

/** Returns the source's translations, newest first. */
export async function listBookTranslations(bookId: string): Promise<Translation[]> {
  const rows = await select<TranslationRow>('SELECT * FROM translations WHERE book_id = ? ORDER BY created_at DESC', [
    bookId,
  ])
  // Undoes the conversions of `saveTranslation`: NULL becomes undefined and 1 becomes true. A new
  // column has to be added in both places and in the row type.
  return rows.map((row) => ({
    id: row.id,
    bookId: row.book_id,
    sourceText: row.source_text,
    targetText: row.target_text,
    contextSentence: row.context_sentence ?? undefined,
    cfiPosition: row.cfi_position ?? undefined,
    highlightType: row.highlight_type,
    provider: row.provider,
    createdAt: row.created_at,
    isFlashcard: row.is_flashcard === 1,
  }))
}

/**
 * An id that is not stored deletes nothing and is no error.
 */
export async function deleteTranslation(id: string): Promise<void> {
  await execute('DELETE FROM translations WHERE id = ?', [id])
}
