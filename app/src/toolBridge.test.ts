/*
 * Exercises the round trip of a tool call: `dispatchToFrontend` emits an event to a recording
 * window, and the `mcp_tool_result` command settles the waiting promise by id. The tests answer by
 * hand, since the window is opened without an answer function. The id counter and the interface
 * language are module state that outlives a single test.
 */
import type { ToolCall } from '@quillmere/core/bridge/events.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { runCommand } from './commands/registry.ts'
import { setUiLanguage } from './language.ts'
import { openTestWindow } from './testing/testWindow.ts'
import { dispatchToFrontend, timeoutMessage } from './toolBridge.ts'

afterEach(() => {
  // The time-out test switches to English, and its first expectations rely on Chinese.
  setUiLanguage('zh')
  vi.restoreAllMocks()
})

const call = (tool: string, timeoutMs = 1000) => dispatchToFrontend('tools/call', tool, { about: tool }, timeoutMs)
const reply = (answer: object) => runCommand('mcp_tool_result', answer as never)

test('answers reach their calls in any order, even with fields of the wrong type', async () => {
  const window = openTestWindow()
  const calls = [call('first'), call('second'), call('third')]
  // Each call is emitted synchronously while its promise is created, so all three events are here
  // before anything is awaited.
  const sent = window.received('mcp-tool-call')
  const [first, second, third] = sent.map(({ id }) => id) as [number, number, number]
  expect(sent).toEqual(
    ['first', 'second', 'third'].map((tool, index): ToolCall => {
      // Ids continue from earlier tests, so only their distance from the first is fixed.
      return { id: first + index, method: 'tools/call', tool, args: { about: tool } }
    }),
  )
  await reply({ id: third, ok: false, error: 'no' })
  // The id arrives as text and `ok` as 1; the command converts them to a number and `true`, and
  // the absent result becomes null.
  await reply({ id: String(second), ok: 1 })
  await reply({ id: first, ok: true, result: [1], error: { not: 'a text' } })
  expect(await Promise.all(calls)).toEqual([
    { ok: true, result: [1], error: null },
    { ok: true, result: null, error: null },
    { ok: false, result: null, error: 'no' },
  ])
})

test('a late or repeated answer is dropped with a warning', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const window = openTestWindow()
  await expect(call('slow', 10)).rejects.toMatchObject({ kind: 'timeout', message: 'timeout' })
  const id = window.received('mcp-tool-call')[0]?.id
  expect(await reply({ id, ok: true })).toBeNull()
  expect(warn.mock.calls).toEqual([[`[mcp] reply has no receiver (request timed out or already answered): id=${id}`]])
})

test('without an open window a tool call fails at once', async () => {
  openTestWindow().close()
  await expect(call('any')).rejects.toMatchObject({ kind: 'emit', message: 'no window' })
})

test('the message about a time-out is in the language of the caller', () => {
  expect(timeoutMessage('edit_page', 120_000)).toBe('工具「edit_page」等待 Quillmere 应答超时（超过 120 秒）。')
  // For this tool the limit never appears in the text, whatever its value.
  expect(timeoutMessage('manage_topics', 225_000)).toBe('导入仍在后台进行，稍后在主题页查看结果。')
  setUiLanguage('en')
  expect(timeoutMessage('edit_page', 120_000)).toBe(
    'Tool "edit_page" timed out waiting for Quillmere to reply (over 120 seconds).',
  )
  // The explicit `false` outweighs the English set above.
  expect(timeoutMessage('edit_page', 120_000, false)).toMatch(/^工具/)
})
