/*
 * Plays the events of a chat into a round tracer and checks the spans that a collector on loopback
 * receives. `begin` opens a round, the emitted events fill it, and `agent_settled` closes it and
 * queues the export; events before `begin` would be ignored. The traces arrive over HTTP some time
 * later, so those tests poll for them. The last test needs neither session nor collector: it
 * drives a backlog of its own with fake timers.
 */
import type { RunEvent, RunMessage } from '@quillmere/mcp/eval/trace.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createExportBacklog, RETRY_MS } from './exportBacklog.ts'
import { createRoundTracer } from './phoenixTrace.ts'
import { startTestCollector } from './testing/testCollector.ts'

async function tracedSession() {
  const collector = await startTestCollector()
  // Replaced when the tracer subscribes. `emit` looks it up at each call and so reaches the
  // tracer.
  let listener = (_event: RunEvent) => {}
  const session = {
    sessionId: 's1',
    sessionFile: '/chats/s1.jsonl',
    subscribe(added: typeof listener) {
      listener = added
      return () => {}
    },
  }
  const tracer = createRoundTracer(session, { url: collector.url, model: () => 'deepseek-flash' })
  const emit = (...events: RunEvent[]) => events.map(listener)
  return { tracer, emit, traces: collector.traces }
}

const ended = (message: RunMessage): RunEvent => ({ type: 'message_end', message })

test('a round arrives with its turns, tools and tokens; a message sent during it starts no new round', async () => {
  const { tracer, emit, traces } = await tracedSession()
  tracer.begin(`潮汐  ${'x'.repeat(40)}`)
  emit(
    { type: 'turn_start' },
    ended({ role: 'custom', customType: 'velto_user_context', content: 'in the reader' }),
    ended({ role: 'user', content: [{ type: 'text', text: 'prompt with trailers' }] }),
    ended({
      role: 'assistant',
      content: [
        { type: 'thinking', thinking: 'look it up' },
        { type: 'toolCall', name: 'browse_topics', arguments: { action: 'list' } },
      ],
      usage: { input: 100, cacheRead: 900, output: 7 },
      stopReason: 'toolUse',
    }),
    { type: 'tool_execution_start', toolCallId: 'c1', toolName: 'browse_topics', args: { action: 'list' } },
    { type: 'tool_execution_end', toolCallId: 'c1', toolName: 'browse_topics', result: 'no folder', isError: true },
    { type: 'turn_end' },
  )
  // The first round is still open, so this changes neither its name nor its number, and both
  // answers count towards one trace.
  tracer.begin('and quickly')
  emit(
    { type: 'turn_start' },
    ended({ role: 'assistant', content: [{ type: 'text', text: 'Sorry' }], usage: { input: 20, output: 3 } }),
    { type: 'turn_end' },
    { type: 'agent_settled', aborted: false },
  )

  await expect.poll(() => traces.length).toBe(1)
  // The two spaces shrink to one: 2 characters, a space and 37 of the `x` make the limit of 40,
  // and the ellipsis comes on top.
  const name = `潮汐 ${'x'.repeat(37)}…`
  // Further attributes are allowed, but the spans must match in number and order.
  expect(traces[0]).toMatchObject({
    project: 'quillmere-app-agent',
    spans: [
      {
        name,
        parent: undefined,
        error: undefined,
        attributes: {
          metadata: '{"session":"/chats/s1.jsonl","round":1,"model":"deepseek-flash","stopped":false}',
          'metadata.user_context': 'in the reader',
          'output.value': 'Sorry',
          'llm.token_count.prompt': 1020,
          'llm.token_count.total': 1030,
        },
      },
      { name: 'turn 1', parent: name },
      {
        name: 'llm',
        parent: 'turn 1',
        attributes: {
          metadata: '{"thinking":"look it up","stop_reason":"toolUse"}',
          'llm.token_count.prompt_details.cache_read': 900,
          'llm.input_messages.0.message.content': 'in the reader',
          'llm.input_messages.1.message.content': 'prompt with trailers',
          'llm.output_messages.0.message.tool_calls.0.tool_call.function.arguments': '{"action":"list"}',
        },
      },
      { name: 'browse_topics', parent: 'turn 1', error: 'no folder' },
      { name: 'turn 2', parent: name },
      { name: 'llm', parent: 'turn 2', attributes: { 'llm.output_messages.0.message.content': 'Sorry' } },
    ],
  })
})

// The columns are the call's stop reason, the error of the round and that of the call. The
// messages carry no error text, so the call gets the fallback of `decorateCall`.
test.each([
  ['aborted', '用户点了停止', '被中止'],
  ['error', '模型调用失败', '模型调用失败'],
])('a stopped round whose last call ended as "%s" keeps the first reason', async (stopReason, ofRound, ofCall) => {
  const { tracer, emit, traces } = await tracedSession()
  // A blank prompt leaves no name, hence `round 1` below.
  tracer.begin(' ')
  emit(
    ended({ role: 'assistant', content: [], stopReason }),
    { type: 'turn_end' },
    { type: 'agent_settled', aborted: true },
  )
  await expect
    .poll(() => traces[0]?.spans.map(({ name, error }) => [name, error]))
    .toEqual([
      ['round 1', ofRound],
      ['turn 1', undefined],
      ['llm', ofCall],
    ])
})

test('without a collector the newest twenty traces wait, and the tries end until a new trace comes', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const backlog = createExportBacklog()
  const taken: number[] = []
  let isUp = false
  let tries = 0
  const enqueue = (round: number) =>
    backlog.enqueue(async () => {
      tries++
      // The array's `push` returns its new length, so a taken trace reports true. While down,
      // nothing is recorded.
      return isUp && taken.push(round) > 0
    })

  for (let round = 1; round <= 21; round++) enqueue(round)
  await vi.advanceTimersByTimeAsync(20 * RETRY_MS)
  // All 21 calls run before the first try fails, so its failure is the first in the row: one try
  // and five retries make six, after which no timer is set.
  expect(tries).toBe(6)

  isUp = true
  enqueue(22)
  await vi.advanceTimersByTimeAsync(0)
  // Round 1 fell out at the 21st call and round 2 at the 22nd, which leaves 3 to 22, oldest first.
  expect(taken).toEqual(Array.from({ length: 20 }, (_, index) => index + 3))
})
