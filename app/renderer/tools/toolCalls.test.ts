/*
 * Runs the tool bridge with both of its ends replaced: replies go to a mock, and listeners are
 * collected in an array so that a test can play the main process. Other commands still reach the
 * platform found at the start, so the tools work on the folder and database that are reset before
 * each test. Whether a listener is registered is module state that no test resets, which is why a
 * single test does the registering.
 */
import type { Row } from '@quillmere/core/db/connection.ts'
import { unknownToolText } from '@quillmere/core/tools/defs/toolNames.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { openTestSite } from '../library/import/testing/testSite.ts'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { listAppTools } from './runAppTool.ts'
import { noteStop } from './stopDeletions.ts'
import { resetTools } from './testing/testTools.ts'
import { handleToolCall, parseToolCall, registerToolCallListener } from './toolCalls.ts'

/**
 * The mock records its arguments even when it rejects, so a reply that failed to go out still
 * appears in `replies()`.
 */
const sendReply = vi.fn(async (_reply: unknown) => null)
const listeners: Array<(event: { payload: unknown }) => unknown> = []
/**
 * Read before `setPlatform`, so that the replacement's `invoke` passes commands on to this
 * platform and not to itself.
 */
const platform = currentPlatform()
setPlatform({
  ...platform,
  invoke: (command, args) =>
    command === 'mcp_tool_result' ? (sendReply(args) as never) : platform.invoke(command, args),
  async listen(_name, listener) {
    listeners.push(listener as never)
    return () => {}
  },
})

/**
 * A send has one argument, so `flat()` turns the calls [[a], [b]] into [a, b], in the order of
 * sending.
 */
const replies = () => sendReply.mock.calls.flat() as Row[]

beforeEach(async () => {
  await resetTools()
  // Clears the recorded calls but keeps the implementation, so replies are counted afresh for each
  // test.
  sendReply.mockClear()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

// An id has only to be a finite number: 0 and 1.5 pass, '7' and NaN do not. Arguments that are no
// record become {}, and a listing drops its tool and arguments.
test.each([
  [null, null],
  [{ id: '7', tool: 'edit_page' }, null],
  [{ id: Number.NaN, tool: 'edit_page' }, null],
  [{ id: 1, tool: ' ' }, null],
  [
    { id: 0, tool: ' check_feeds ', args: [1] },
    { id: 0, method: 'tools/call', tool: 'check_feeds', args: {} },
  ],
  [
    { id: 1.5, method: 'tools/list', tool: 'edit_page', args: { a: 1 } },
    { id: 1.5, method: 'tools/list', tool: '', args: {} },
  ],
])('the payload %j is read as the call %j', (payload, call) => {
  expect(parseToolCall(payload)).toEqual(call)
})

test('each valid call gets one reply, and a reply that cannot be sent does no harm', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  sendReply.mockRejectedValueOnce(new Error('closed'))
  // The index serves as the id. 'constructor' is a property that plain objects inherit, so a bare
  // lookup by name would find it. The empty name at index 2 makes the payload invalid, hence no
  // reply with id 2.
  for (const [id, tool] of ['constructor', 'Check_Feeds', '', 'get_app_context'].entries())
    await handleToolCall({ id, tool })
  expect(replies()).toEqual([
    { id: 0, ok: false, result: null, error: unknownToolText('constructor') },
    { id: 1, ok: false, result: null, error: unknownToolText('Check_Feeds') },
    { id: 3, ok: true, result: expect.objectContaining({ app_running: true }), error: null },
  ])
})

test('a call just after the start waits for the stores, and is answered in the stored language', async () => {
  const english = await listAppTools()
  await i18n.changeLanguage('zh')
  // Shows that the list depends on the language; otherwise the comparison at the end would prove
  // nothing.
  expect(await listAppTools()).not.toEqual(english)
  const loading = Promise.withResolvers<void>()
  await registerToolCallListener(loading.promise)
  // This second registration must do nothing. A second listener would not wait for `loading`, and
  // would add another reply with id 1.
  await registerToolCallListener()
  const answering = listeners.map((listener) => listener({ payload: { id: 1, method: 'tools/list' } }))
  // Gives a listener that fails to wait the time to answer in Chinese, which the last check would
  // notice.
  await new Promise((resolve) => setTimeout(resolve, 50))
  await i18n.changeLanguage('en')
  loading.resolve()
  await Promise.all(answering)
  expect(replies()).toEqual([{ id: 1, ok: true, result: english, error: null }])
})

test('calls that write take effect in their order, and a move holds none of them up while it downloads', async () => {
  const [asked, article] = [Promise.withResolvers<void>(), Promise.withResolvers<string>()]
  const site = await openTestSite()
  onTestFinished(site.close)
  site.answers['/slow'] = () => {
    asked.resolve()
    return article.promise
  }
  const wiki = await resetTools({
    files: {
      'questions/Lakes.md': '---\nbook_ids: []\n---\n',
      'questions/Deserts.md': '---\nbook_ids: []\n---\n',
      'concepts/Sand.md': '---\ntopic: Deserts\n---\n\nGrains.\n',
    },
  })
  const calls = [
    { tool: 'manage_topics', args: { action: 'move', topic: 'Lakes', items: [`${site.origin}/slow`, 'Sand'] } },
    { tool: 'manage_topics', args: { action: 'delete', topic: 'Deserts' } },
    { tool: 'edit_page', args: { action: 'edit', title: 'Sand', position: 'end', new_text: 'Dunes.' } },
    { tool: 'manage_topics', args: { action: 'rename', topic: 'Lakes', new_name: 'Waters' } },
    { tool: 'edit_page', args: { action: 'delete', title: 'Sand' } },
  ].map((call, id) => handleToolCall({ id, ...call }))
  // From here the move hangs on its download. If it kept its turn meanwhile, the other four calls
  // would never settle and the test would time out.
  await asked.promise
  await Promise.all(calls.slice(1))
  const answers = replies().filter(({ id }) => id > 0)
  expect(answers.map(({ id, ok }) => [id, ok])).toEqual([1, 2, 3, 4].map((id) => [id, true]))
  // Sand began in Deserts, so a count of 0 fits a move that had already taken it to Lakes when the
  // topic was deleted.
  expect(answers[0]?.result).toMatchObject({ removed_topic_pages: 0 })
  // A removed line "Dunes." in the history means that the edit was in the page before the page was
  // deleted.
  expect(wiki.git('log', '-p')).toMatch(/^-Dunes\.$/m)
  article.resolve('')
  await calls[0]
})

// Stop comes with the first file deletion. Ice has passed its check by then and still goes; Sand,
// Lakes and Silt belong to calls that began earlier, so their checks refuse. Call 4 begins after
// Stop and takes the new count as its starting point.
test('after Stop, the calls that came before delete nothing more, and later ones delete as usual', async () => {
  const files = ['questions/Lakes.md', 'concepts/Ice.md', 'concepts/Sand.md', 'concepts/Silt.md']
  const wiki = await resetTools({ files: Object.fromEntries(files.map((rel) => [rel, ''])) })
  wiki.before('wiki_delete_file', noteStop)
  const remove = (id: number, args: Row, tool = 'edit_page') =>
    handleToolCall({ id, tool, args: { action: 'delete', ...args } })
  await Promise.all([
    remove(1, { titles: ['Ice', 'Sand'] }),
    remove(2, { topic: 'Lakes' }, 'manage_topics'),
    remove(3, { title: 'Silt' }),
  ])
  const reason = 'The user pressed Stop, so this was not deleted.'
  const rows = [
    { title: 'Ice', status: 'deleted' },
    { title: 'Sand', status: 'failed', reason },
  ]
  // A call with several titles succeeds and reports a row for each, while a call with one target
  // fails as a whole.
  expect(replies()).toMatchObject([
    { id: 1, result: { results: rows } },
    { id: 2, error: reason },
    { id: 3, error: reason },
  ])
  await remove(4, { title: 'Silt' })
  expect(files.filter(wiki.exists)).toEqual(['questions/Lakes.md', 'concepts/Sand.md'])
})
