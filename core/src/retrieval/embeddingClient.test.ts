/*
 * Tests the embedding client over real HTTP against a local service that plays prepared answers.
 * Each test opens its own account through `clientFor`, then compares the results with the requests
 * that the service recorded, the waits between attempts and the last warning. The main rule under
 * test is that the same failure makes an embedding throw but turns a reranking into an empty list.
 * The service is shared by the tests and closed after the last one.
 */
import { afterAll, expect, test, vi } from 'vitest'
import { createEmbeddingClient, type EmbeddingClientSetup } from './embeddingClient.ts'
import { type PreparedAnswer, startEmbeddingService } from './testing/testEmbeddingService.ts'

const service = await startEmbeddingService()
afterAll(() => service.close())
/**
 * Silences the log and records the calls, since a warning is the only sign of why a reranking was
 * skipped.
 */
const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})

/**
 * Builds a client with a fresh account; fields in `setup` replace the defaults, such as the key or
 * the time limit.
 */
function clientFor(answers: PreparedAnswer[], setup: Partial<EmbeddingClientSetup> = {}) {
  const { apiKey, requests } = service.openAccount(...answers)
  const waits: number[] = []
  const client = createEmbeddingClient({
    send: fetch,
    baseUrl: () => service.url,
    readKey: async () => apiKey,
    missingKeyError: () => new Error('no key'),
    // Records the wait instead of waiting, so tests of the retries take no real time.
    pause: async (ms) => void waits.push(ms),
    warnings: {
      noKey: 'no key',
      network: 'network',
      unreadable: 'unreadable',
      status: (status) => `status ${status}`,
      partial: (expected, received) => `${received} of ${expected}`,
    },
    ...setup,
  })
  return { ...client, apiKey, requests, waits }
}

const hangUp: PreparedAnswer = (response) => response.destroy()
/**
 * Sends the start of a JSON body and never ends it, so the headers arrive but reading the body
 * hangs.
 */
const stall: PreparedAnswer = (response) => response.write('{"data":')

test('vectors and scores come in the order of the texts, however the service orders them', async () => {
  const { embedTexts, rerank, apiKey, requests } = clientFor([])
  // Empty lists must not reach the service: the request list below holds only the two later calls.
  expect([await embedTexts([], apiKey), await rerank('sun', [])]).toEqual([[], []])
  expect((await embedTexts(['sun', 'rain', 'rock'], apiKey)).map(String)).toEqual(['1,0,0', '0,1,0', '0,0,1'])
  expect(await rerank('sun rain', ['rock', 'sun', 'rain sun'])).toEqual([0, 0.5, 1])
  expect(requests.map(({ path, body }) => `${path} ${body}`)).toEqual([
    '/v1/embeddings {"model":"BAAI/bge-m3","input":["sun","rain","rock"],"encoding_format":"float"}',
    '/v1/rerank {"model":"BAAI/bge-reranker-v2-m3","query":"sun rain","documents":["rock","sun","rain sun"]}',
  ])
})

test('a request to a busy service or over a broken connection is repeated after longer and longer waits', async () => {
  // Three failures use up the three retries of `MAX_RETRIES`, so the fourth attempt is the last
  // one that could succeed. The waits double from 500 to 2000.
  const { embedQuery, waits } = clientFor([429, hangUp, 503, 'right'])
  expect([await embedQuery('sun'), waits].map(String)).toEqual(['1,0,0', '500,1000,2000'])
})

// The columns are the name, the answer, the attempts per call, the embedding's error and the
// reranking's warning. Four attempts are the first one plus three retries. In the busy case, 24
// times the five characters of 'busy ' make 120, the limit for a shown body, and the anchored
// pattern proves the cut. `[null,null]` has the right count for two passages, so it fails only
// when the items are read.
test.each<[string, PreparedAnswer, number, string | RegExp, string]>([
  ['a service that stays busy', 503, 4, new RegExp(`^siliconflow 503: ${'busy '.repeat(24)}$`), 'status 503'],
  ['a refusal', 400, 1, 'siliconflow 400', 'status 400'],
  ['a line that stays broken', hangUp, 4, 'fetch failed', 'network'],
  ['a short answer', 'short', 1, '[embedding] 返回向量数量不匹配：期望 1，实际 0', '1 of 2'],
  ['an empty answer', { body: '{}' }, 1, '期望 1，实际 0', '0 of 2'],
  ['items without content', { body: '{"data":[{}],"results":[null,null]}' }, 1, '不是数字列表', 'unreadable'],
  ['a page that is no JSON', { body: '<html>' }, 1, 'JSON', 'unreadable'],
])('%s makes an embedding fail, but only skips the reranking', async (_name, answer, attempts, message, warning) => {
  const { embedQuery, rerank, requests } = clientFor([answer])
  await expect(embedQuery('sun')).rejects.toThrow(message)
  expect([await rerank('sun', ['a', 'b']), warn.mock.lastCall?.[0]]).toEqual([[], warning])
  // Both calls meet the same answer, so a service that stays busy sees 2 * 4 = 8 requests.
  expect(requests).toHaveLength(2 * attempts)
})

test.each<[string, PreparedAnswer]>([
  ['never begins', 'never'],
  ['never ends', stall],
])('a request whose answer %s ends after the time limit', async (_name, answer) => {
  // The empty `waits` at the end show that a timeout is not retried. The stalled case also proves
  // that the limit covers the body, not just the headers.
  const { embedQuery, rerank, waits } = clientFor([answer], { deadlineMs: 200 })
  await expect(embedQuery('sun')).rejects.toThrow(/timeout|abort/i)
  expect([await rerank('sun', ['a']), waits]).toEqual([[], []])
})

test('nothing is sent without a key, and a refused key is not repeated in the message', async () => {
  const { embedQuery, embedTexts, rerank, requests } = clientFor([], { readKey: async () => '' })
  await expect(embedQuery('sun')).rejects.toThrow('no key')
  expect([await rerank('sun', ['a']), requests]).toEqual([[], []])
  // This call passes its key directly, so the empty stored key does not stop it. The refusal
  // quotes the key, which the message must show as '…'.
  await expect(embedTexts(['sun'], 'sk-secret')).rejects.toThrow(/^siliconflow 401: Invalid token …$/)
})

test('a score for an unknown passage is ignored, and the missing score stays empty', async () => {
  // Two scores for two passages pass the count check, but index 2 belongs to neither 'a' nor 'b'.
  // Index 0 gets 0.7, and index 1 stays undefined instead of becoming 0.
  const results = [2, 0].map((index) => ({ index, relevance_score: 0.7 }))
  expect(await clientFor([{ body: JSON.stringify({ results }) }]).rerank('q', ['a', 'b'])).toEqual([0.7, undefined])
})
