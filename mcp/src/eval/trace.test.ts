import { expect, test } from 'vitest'
import { buildTrace, createTraceCollector, finalText, type TraceRecord, toolSeq } from './trace.ts'

test('a run is recorded in order, with long results shortened and each tool call on one line', () => {
  let clock = 0
  const collector = createTraceCollector(() => (clock += 10))
  const answer = {
    role: 'assistant',
    content: [
      { type: 'text', text: 'I will ' },
      { type: 'thinking', thinking: 'hm' },
      { type: 'thinking', thinking: ' ' },
      { type: 'text', text: 'write' },
    ],
    usage: { input: 5, cacheRead: 100, output: 2 },
  }
  const call = { toolCallId: 'c1', toolName: 'edit_page' }
  collector.onEvent({ type: 'message_end', message: { role: 'user', content: 'hello' } })
  collector.onEvent({ type: 'message_end', message: answer })
  expect(finalText(collector.events)).toBe('I will write')
  const args = { title: 'Tides', action: 'create', body: 'b'.repeat(25), ids: [1, 2], more: {} }
  collector.onEvent({ type: 'tool_execution_start', ...call, args })
  const result = { content: [{ type: 'text', text: 'r'.repeat(20_001) }] }
  collector.onEvent({ type: 'tool_execution_end', ...call, result })
  collector.onEvent({ type: 'turn_end' })

  const { events } = collector
  expect(events).toMatchObject([
    { type: 'assistant_thinking', text: 'hm' },
    { type: 'assistant_text' },
    { type: 'tool_call' },
    { type: 'tool_result', ms: 10, text: `${'r'.repeat(20_000)}\n…（已截断，原文 20001 字符，只保留前 20000）` },
    { type: 'turn_end', turn: 1 },
  ])
  expect(finalText(events)).toBe('')
  expect(toolSeq(events)).toBe(`edit_page(create, title=Tides, body=${'b'.repeat(24)}…, ids=2, more={…})`)
  expect(buildTrace({ ...({} as TraceRecord), events, messages: [answer] })).toMatchObject({
    usage: { input: 5, output: 2, turns: 1, toolCalls: 1 },
    verdict: { pass: true },
  })
})
