// What `chatCompletion` returns for every kind of response of the service.

import type { ChatService, PreparedAnswer } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { browserPlatform } from '../platform/browser.ts'
import { setPlatform } from '../platform/index.ts'
import { chatCompletion, type LlmRequestOptions } from './chatModel.ts'

let service: ChatService

beforeAll(async () => {
  // The module's name is a variable, so that Node's types stay out of the interface's.
  const serviceModule = '@quillmere/core/testing/testChatService.ts'
  service = await (await import(serviceModule)).startChatService()
  // The timeout message is compared in English.
  await i18n.changeLanguage('en')
  vi.stubGlobal('velto', { services: { deepseek: service.url } })
  setPlatform(browserPlatform)
})
afterAll(() => {
  service.close()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const BUSY: PreparedAnswer = [503, 'busy']
/**
 * Keeps the connection open without sending a byte, until the caller gives up.
 */
const silent: PreparedAnswer = () => {}
const cutBefore: PreparedAnswer = (response) => response.destroy()
/**
 * The first bytes arrive with a good status, so `fetchWithRetry` has already returned when the
 * connection breaks. The failure comes from reading the JSON, which is not repeated. The 20 ms
 * give those bytes time to arrive.
 */
const cutWithin: PreparedAnswer = (response) => {
  response.write('{"choices":[{"mess')
  setTimeout(() => response.destroy(), 20)
}

/**
 * Each call opens an account of its own, whose key keeps its answers and requests apart from those
 * of tests running at the same time. A failure is turned into its text, so that it compares like
 * an answer.
 */
async function ask(answers: PreparedAnswer[], options: LlmRequestOptions = {}) {
  const { apiKey, requests } = service.openAccount(...answers)
  const outcome = await chatCompletion('translate', [{ role: 'user', content: 'json' }], { apiKey, ...options }).then(
    ({ content }) => content,
    String,
  )
  return { outcome, attempts: requests.length }
}

// A list shorter than the attempts repeats its last answer: `[BUSY]` alone still ends in 503 after
// three requests. The limit of 1100 ms appears as 1 s in the message. Content that is not a string
// counts as an empty text, not as a failure.
test.concurrent.each<[string, PreparedAnswer[], LlmRequestOptions, outcome: unknown, attempts: number]>([
  ['a busy service is asked three times', [BUSY, [429, ''], 'light'], {}, 'light', 3],
  ['a busy service is not asked a fourth time', [BUSY], {}, 'Error: DeepSeek 503: busy', 3],
  ['a broken line is tried again', [cutBefore, 'light'], {}, 'light', 2],
  [
    'a request from an empty account is not tried again',
    [[402, 'Insufficient Balance']],
    {},
    'Error: DeepSeek 402: Insufficient Balance',
    1,
  ],
  ['an answer that breaks off is a failure', [cutWithin], {}, expect.stringMatching(/Error/), 1],
  ['an answer that is no JSON is a failure', [[200, '<html>']], {}, expect.stringMatching(/SyntaxError/), 1],
  ['a silent service is asked again after the timeout', [silent, 'light'], { timeoutMs: 100 }, 'light', 2],
  [
    'a silent service is asked only once when the caller wants no second attempt',
    [silent],
    { timeoutMs: 1100, retryOnTimeout: false },
    'Error: AI request timed out (no response for 1 s). Try again.',
    1,
  ],
  ['an answer of another shape gives an empty text', [{ content: [{ text: 'light' }] }], {}, '', 1],
  ['an empty response gives an empty text', [[200, 'null']], {}, '', 1],
])('%s', async (_name, answers, options, outcome, attempts) => {
  expect(await ask(answers, options)).toEqual({ outcome, attempts })
})

// Unlike `timeoutMs`, the caller's signal ends the request for good, and its `TimeoutError` comes
// through unchanged. The lone line break sends the headers but never ends the body, so the signal
// must stop the reading, too.
test.each([
  ['before the answer', silent],
  ['in the middle of it', (response) => response.write('\n')],
] satisfies Array<[string, PreparedAnswer]>)('a caller may give up %s', async (_when, answer) => {
  const outcome = expect.stringMatching(/^TimeoutError/)
  expect(await ask([answer], { signal: AbortSignal.timeout(100) })).toEqual({ outcome, attempts: 1 })
})

test('the options reach the service under its own names', async () => {
  const { apiKey, requests } = service.openAccount('light')
  const messages = [{ role: 'user', content: 'json' }] as const
  const tools = [{ type: 'function', function: { name: 'search' } }]
  await chatCompletion('translate', messages, { apiKey, temperature: 0.3, maxTokens: 256, responseFormat: 'json' })
  // The temperature is given here but missing from the second expected request, since `thinking`
  // rules it out.
  await chatCompletion('research', messages, { apiKey, temperature: 0.3, thinking: true, tools, toolChoice: 'auto' })
  await expect(
    chatCompletion('research', messages, { apiKey, thinking: true, toolChoice: 'required' }),
  ).rejects.toThrow('thinking')
  // An empty key does not fall back to the stored one: `??` replaces only null and undefined.
  await expect(chatCompletion('research', messages, { apiKey: '' })).rejects.toThrow('No DeepSeek API key set')
  // Exactly two requests are expected, because the two refused calls above threw before anything
  // was sent.
  expect(requests).toEqual([
    {
      model: 'deepseek-v4-flash',
      messages,
      temperature: 0.3,
      max_tokens: 256,
      response_format: { type: 'json_object' },
    },
    { model: 'deepseek-v4-pro', messages, thinking: { type: 'enabled' }, tools, tool_choice: 'auto' },
  ])
})

test('a refused key is not repeated in the message', async () => {
  // No account was opened for this key, so the service answers 401 and quotes the key in its body.
  const refused = chatCompletion('translate', [], { apiKey: 'sk-secret' })
  await expect(refused).rejects.toThrow('DeepSeek 401: {"error":{"message":"Authentication Fails, Your api key: … is')
})

// A call counts even if its closing tag is missing, and without parameters its arguments are `{}`.
// Text behind the markup is dropped with it, as "Done" is. The finish reason becomes `tool_calls`
// only when a call could be read.
test.each([
  [
    'a call',
    'Let me see. <｜DSML｜invoke name="search"> <｜DSML｜parameter name="query" string="true">"light"</｜DSML｜parameter>',
    { content: 'Let me see.', finishReason: 'tool_calls', calls: [['search', '{"query":"light"}']] },
  ],
  [
    'two calls',
    '<||DSML||function_calls><||DSML||invoke name="a"></||DSML||invoke><||DSML||invoke name="b">',
    {
      content: '',
      finishReason: 'tool_calls',
      calls: [
        ['a', '{}'],
        ['b', '{}'],
      ],
    },
  ],
  ['a rest of a call', '</|DSML|invoke> Done', { content: '', finishReason: 'stop', calls: undefined }],
  ['no markup', 'a <b> | DSML', { content: 'a <b> | DSML', finishReason: 'stop', calls: undefined }],
])('tool markup in the text is hidden, and its calls are returned: %s', async (_name, written, expected) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { apiKey } = service.openAccount(written)
  const { content, finishReason, toolCalls } = await chatCompletion('chat', [], { apiKey })
  // The ids are left out of the comparison. Without calls the result stays undefined and does not
  // become an empty list.
  const calls = toolCalls?.map((call) => [call.function.name, call.function.arguments])
  expect({ content, finishReason, calls }).toEqual(expected)
})
