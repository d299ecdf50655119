/*
 * Drives `cleanupTranscript` through real requests to a local chat service that gives prepared
 * answers, one for each batch. The helper `cleaned` sets up the account and the platform, and
 * catches the updates that would be written to the database. The tests then compare these, and the
 * size of each request, with what the answers should lead to.
 */
import type { ChatService, PreparedAnswer } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform } from '../../platform/index.ts'
import { cleanupTranscript } from './cleanup.ts'

let service: ChatService

beforeAll(async () => {
  // The module's name is a variable, so that Node's types stay out of the interface's.
  const serviceModule = '@quillmere/core/testing/testChatService.ts'
  service = await (await import(serviceModule)).startChatService()
  vi.stubGlobal('velto', { services: { deepseek: service.url } })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterAll(() => {
  service.close()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/** Cleans `count` sentences. Returns the stored ones as "number: text @paragraph", and how many each request held. */
async function cleaned(count: number, ...answers: PreparedAnswer[]) {
  const { apiKey, requests } = service.openAccount(...answers)
  const stored: string[] = []
  setPlatform({
    ...browserPlatform,
    async invoke(command, args) {
      // Without prepared answers the key is empty, so `cleanupTranscript` returns before it
      // writes. Any other command is taken for the write of the updates.
      if (command === 'get_api_key') return (answers.length > 0 ? apiKey : '') as never
      const { updates } = args as { updates: Array<{ idx: number; cleanText: string; paragraph: number }> }
      for (const { idx, cleanText, paragraph } of updates) stored.push(`${idx}: ${cleanText} @${paragraph}`)
      return null as never
    },
  })
  const sentences = Array.from({ length: count }, (_, idx) => ({ idx, text: `heard ${idx}` }))
  await cleanupTranscript('talk', sentences)
  // Each sentence holds "heard" once and the instructions never do, so the number of matches is
  // the number of sentences sent.
  const batches = requests.map(({ messages }) => JSON.stringify(messages).match(/heard/g)?.length)
  return { stored, batches }
}

/** Returns the model's answer for the sentences from `first` on. */
function answer(first: number, texts: readonly string[], paragraphs?: unknown): string {
  // `JSON.stringify` leaves out `paragraphs` when it is undefined, which makes an answer without
  // that field.
  return JSON.stringify({ sentences: texts.map((text, i) => ({ idx: first + i, text })), paragraphs })
}

test('a long transcript is cleaned a hundred sentences at a time, with one numbering of its paragraphs', async () => {
  const hundred = Array.from({ length: 100 }, (_, i) => `Said ${i}.`)
  const firstHalf = Array.from({ length: 50 }, (_, i) => i)
  const { stored, batches } = await cleaned(
    203,
    answer(0, hundred, [firstHalf, firstHalf.map((i) => i + 50)]),
    answer(100, hundred.slice(1), [[100]]), // one is missing
    answer(200, ['One.', ' ', 'Three.'], [['200', 0], [], [202]]), // one is empty and in no paragraph
  )
  expect(batches).toEqual([100, 100, 3])
  // The first batch has two paragraphs, so the second begins at 2. With 99 texts for 100 sentences
  // its answer is dropped whole, and the batch becomes one paragraph of raw text. The third begins
  // at 3: "200" counts as a number, 201 falls back to its raw text and the batch's first
  // paragraph, and the empty group keeps its number, which puts 202 at 3 + 2 = 5.
  expect([0, 49, 50, 99, 100, 199, 200, 201, 202].map((idx) => stored[idx])).toEqual([
    '0: Said 0. @0',
    '49: Said 49. @0',
    '50: Said 50. @1',
    '99: Said 99. @1',
    '100: heard 100 @2',
    '199: heard 199 @2',
    '200: One. @3',
    '201: heard 201 @3',
    '202: Three. @5',
  ])
})

// A broken answer still leads to a write, with the raw text in one paragraph, whereas a missing
// key leads to no write at all.
test.each<[string, PreparedAnswer[], string[]]>([
  ['an answer without paragraphs', [answer(0, ['One.', 'Two.'])], ['0: One. @0', '1: Two. @0']],
  ['an answer that breaks off', ['{"sentences":[{"idx":0,'], ['0: heard 0 @0', '1: heard 1 @0']],
  ['a refusal', [[402, 'Insufficient Balance']], ['0: heard 0 @0', '1: heard 1 @0']],
  ['a missing key', [], []],
])('a transcript keeps every sentence after %s', async (_name, answers, stored) => {
  expect((await cleaned(2, ...answers)).stored).toEqual(stored)
})
