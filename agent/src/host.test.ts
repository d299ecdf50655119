// Turns of a chat, through the real process and the real runtime.

import { join } from 'node:path'
import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type { AgentEvent } from '@quillmere/core/agent/protocol.ts'
import { UI_LANGUAGE_KEY } from '@quillmere/core/language.ts'
import { REFUSALS } from '@quillmere/core/testing/testChatService.ts'
import { WIKI_ROOT_KEY } from '@quillmere/core/wiki/folders.ts'
import { expect, test } from 'vitest'
import { lastSent, setUpChat } from './testing/testChat.ts'
import { startTestCollector } from './tracing/testing/testCollector.ts'

/** A picture so wide that the runtime resizes it, and says so after the user's words. */
const WIDE_PNG = 'iVBORw0KGgoAAAANSUhEUgAACWAAAAAEAQAAAAAiyzlcAAAAEklEQVR42mNgGAWjYBSMgqEDAAS0AAF2qBxZAAAAAElFTkSuQmCC'
/**
 * Stands for work that does not finish: a tool, an answer or the application. A test that awaits
 * it can reach `done` only because Stop gives up the wait.
 */
const NEVER = new Promise(() => {})
const typesOf = (events: AgentEvent[]) => events.map(({ type }) => type)

// Two model requests make up this turn: the first answer calls `edit_page`, and the second, sent
// after the tool's result, is the closing text. Both belong to one `done`.
test('an answer streams in, a changed page becomes a card, and the reopened chat shows the same', async () => {
  const calls: unknown[] = []
  const { host, start } = await setUpChat({
    app(tool, args) {
      // The host asks for the context itself while it prepares a turn. Answering that here, before
      // `calls.push`, leaves just the model's edit in `calls`.
      if (tool === 'get_app_context') return { app_running: true, view: 'reader', book: { title: '光学' } }
      calls.push(args)
      return { action: 'edit', path: '光.md', page: '光', kind: '概念' }
    },
  })
  // The receipt from the application has no anchor, so the card's `折射` comes from these arguments:
  // the heading in `new_text` without its `## ` and its `^a1`.
  const args = { action: 'edit', title: '光', new_text: '## 折射 ^a1', generator: 'mine' }
  const chat = await start([{ reasoning: '想一想', toolCalls: [['edit_page', args]] }, '改好了，加了折射这一节。'])
  const quote = { text: '光', source: { kind: 'page', title: '光', path: '光.md' } } as const
  const change = { action: 'edit', path: '光.md', title: '光', kind: '概念', anchor: '折射' }
  const call = { id: expect.any(String), tool: 'edit_page' }

  // `toEqual` fixes the order as well as the contents: the card follows the end of its tool and
  // comes before the text. The one answer arrives as two deltas, which the reopened chat below
  // shows as one text.
  expect(await host.say('/skill:daily-briefing 改一下', { quote })).toEqual([
    { type: 'thinking', delta: '想一想' },
    { type: 'tool_start', ...call, args },
    { type: 'tool_end', ...call, ok: true },
    { type: 'page_change', change },
    { type: 'text', delta: '改好了，加了折射' },
    { type: 'text', delta: '这一节。' },
    { type: 'done', aborted: false, tokens: 84, cost: expect.any(Number) },
  ])
  // The window was shown the arguments as the model wrote them, with `mine`, but the application
  // gets `builtin`. A model cannot choose its own `generator`.
  expect(calls).toEqual([{ ...args, generator: 'builtin' }])
  // One user message goes out in two parts: the words with the quote appended as a `<quote>`
  // block, then a line built from the reader view and the book's title. Neither addition may show
  // up in the text of the history below.
  expect(lastSent(chat, 'user')).toEqual([
    expect.stringMatching(/^\/skill:daily-briefing 改一下\n\n<quote>/),
    '[用户此刻在 app 里的位置，仅供参考，用户问的不一定和它有关] 阅读器，在读《光学》',
  ])
  // Opening the chat by its path rebuilds the entries from the saved messages. The first assistant
  // entry has an empty text, because that answer held just reasoning and a tool call.
  expect((await start([], { session: { open: chat.path } })).history).toEqual([
    { kind: 'user', text: '/skill:daily-briefing 改一下', quote },
    { kind: 'assistant', text: '', thinking: '想一想' },
    { kind: 'tool', ...call, args, ok: true },
    { kind: 'page', change },
    { kind: 'assistant', text: '改好了，加了折射这一节。' },
  ])
})

// The four calls have the same arguments, so a difference in outcome can come from the receipts
// alone. `shift` hands these out in call order, and the context request is answered with null so
// that it does not use one up.
test('a step shows as done only if the tool did something, in the live and in the reopened chat', async () => {
  const failed = (name: string) => ({ title: name, status: 'failed', reason: `No page ${name}` })
  const receipts = [
    { action: 'delete', results: [failed('Ice'), failed('Mud')] },
    { action: 'delete', results: [failed('Ice'), { title: 'Mud', status: 'deleted' }] },
    { action: 'unfollow', needs_confirm: true, note: 'Ask first' },
    { action: 'create', path: '海.md', topic: '海', results: [{ status: '失败', reason: 'Away' }] },
  ]
  const { host, start } = await setUpChat({ app: (tool) => (tool === 'get_app_context' ? null : receipts.shift()) })
  const chat = await start([{ toolCalls: Array(4).fill(['edit_page', { action: 'delete' }]) }, '好'])
  // One deleted page out of two is enough for `ok: true`, though the reason for the other is still
  // reported. Two failures out of two give `ok: false` with both reasons, one on each line. A
  // request for confirmation has done nothing yet, so its note becomes the error. The last receipt
  // has a path, so it counts as done although its single result failed, with the status in
  // Chinese.
  const outcomes = [
    { ok: false, error: 'No page Ice\nNo page Mud' },
    { ok: true, error: 'No page Ice' },
    { ok: false, error: 'Ask first' },
    { ok: true, error: 'Away' },
  ]
  expect((await host.say('删')).filter(({ type }) => type === 'tool_end')).toMatchObject(outcomes)
  // The live events are gone by now, so the same outcomes have to follow from what the session
  // file keeps of each tool result.
  const { history } = await start([], { session: { open: chat.path } })
  expect(history.filter(({ kind }) => kind === 'tool')).toMatchObject(outcomes)
})

test('a failed start says what is missing and opens no chat; another model is asked at the same address', async () => {
  const { host, start, setSetting } = await setUpChat()
  const chat = await start(['好'])
  // A model that the catalogue lacks is rejected before anything is sent, and the chat stays
  // usable: the next change of model succeeds, and `chat.requests` ends up with one request.
  await expect(host.ask('setModel', { model: 'other' })).rejects.toThrow('的模型目录里没有 deepseek/other')
  await host.ask('setModel', { model: 'deepseek-v4-pro' })
  await host.say('你好')
  expect(chat.requests).toMatchObject([{ model: 'deepseek-v4-pro', reasoning_effort: 'high' }])

  // A start closes the former chat before it creates the new one. When the creation fails, no chat
  // is left, which is why the next message is rejected instead of going to the old chat.
  await expect(start([], { apiKey: undefined })).rejects.toMatchObject({ code: 'missing_key' })
  await expect(host.say('你好')).rejects.toThrow('助手还没开始')
  await setSetting(WIKI_ROOT_KEY, '')
  await expect(start([])).rejects.toThrow('还没有设置 wiki 目录')
  // The language is changed between two starts in the same process, and the second message follows
  // it, so the setting must not be kept from an earlier start.
  await setSetting(UI_LANGUAGE_KEY, 'en')
  await expect(start([])).rejects.toThrow('No wiki folder has been chosen yet')
})

test('a refused key and an empty account are told apart, and an answer that breaks off is tried again', async () => {
  const { host, start } = await setUpChat()
  // Each request takes the next entry of this list. If a refused key or an empty account were
  // tried again, the retry would use up the entry meant for the next message, and the expectations
  // below would shift.
  await start([REFUSALS.invalidKey, REFUSALS.noBalance, { content: '一半', isCut: true }, '全部'])
  expect(await host.say('一')).toMatchObject([{ type: 'error', kind: 'invalid_key' }, { aborted: false }])
  expect(await host.say('二')).toMatchObject([{ type: 'error', kind: 'quota' }, { type: 'done' }])
  // The half answer has already been streamed when the connection breaks, so its delta stays among
  // the events. The `retry` event tells the window that the text after it starts afresh.
  expect(await host.say('三')).toMatchObject([
    { delta: '一半' },
    { type: 'retry', attempt: 1, maxAttempts: 3, error: expect.stringContaining('terminated') },
    { delta: '全部' },
    { type: 'done' },
  ])
})

test('empty and cut answers are marked in the live and in the reopened chat, and the chat goes on', async () => {
  const { host, start } = await setUpChat()
  // `length` means that the model ran into its output limit. The service ended this answer
  // properly, so it is marked as cut and not tried again, unlike a broken connection.
  const cut = { content: '一半', finishReason: 'length' }
  const chat = await start(['', { reasoning: '想一想' }, cut, '全部', REFUSALS.noBalance])
  const empty = { type: 'error', kind: 'empty', message: '' }
  const done = { type: 'done', aborted: false }
  expect(await host.say('一')).toMatchObject([empty, done])
  // Reasoning without any text still counts as an empty answer: the thinking is streamed, and the
  // error follows it.
  expect(await host.say('二')).toMatchObject([{ delta: '想一想' }, empty, done])
  expect(await host.say('三')).toMatchObject([{ delta: '一半' }, { type: 'error', kind: 'cut' }, done])
  expect(await host.say('四')).toMatchObject([{ delta: '全部' }, done])
  // The last request at this point is the one for `四`. It has to contain the cut answer, or the
  // model would not know what it had already said.
  expect(JSON.stringify(chat.requests.at(-1))).toContain('一半')
  await host.say('五')
  // `empty` and `cut` have no message of their own, while `quota` passes on the words of the
  // service. The turn with reasoning alone keeps its thinking next to the error.
  expect((await start([], { session: { open: chat.path } })).history).toEqual([
    { kind: 'user', text: '一' },
    { kind: 'error', errorKind: 'empty', message: '' },
    { kind: 'user', text: '二' },
    { kind: 'assistant', text: '', thinking: '想一想' },
    { kind: 'error', errorKind: 'empty', message: '' },
    { kind: 'user', text: '三' },
    { kind: 'assistant', text: '一半' },
    { kind: 'error', errorKind: 'cut', message: '' },
    { kind: 'user', text: '四' },
    { kind: 'assistant', text: '全部' },
    { kind: 'user', text: '五' },
    { kind: 'error', errorKind: 'quota', message: 'Insufficient Balance' },
  ])
})

test('an answer that breaks off without a reason is tried again, and the reopened chat names the last failure', async () => {
  const { host, start } = await setUpChat()
  const half = { content: '一半', endsWithoutReason: true }
  // Four entries cover the first attempt and the three retries, each failing in a different or
  // repeated way. The fourth failure ends the turn, so its message is the one reported.
  const chat = await start([half, half, REFUSALS.badGateway, REFUSALS.tooMany])
  const events = await host.say('一')
  expect(events.filter(({ type }) => type !== 'retry')).toMatchObject([
    { delta: '一半' },
    { delta: '一半' },
    { type: 'error', kind: 'other', message: 'You are sending requests too quickly' },
    { type: 'done', aborted: false },
  ])
  // The new start brings its own list of answers but goes on with the same session. This puts an
  // answered message after the failed one, to show that the failure keeps its place and that
  // neither half answer is in the history.
  await start(['好'], { session: { open: chat.path } })
  await host.say('二')
  const { history } = await start([], { session: { open: chat.path } })
  expect(history).toEqual([
    { kind: 'user', text: '一' },
    { kind: 'error', errorKind: 'other', message: 'You are sending requests too quickly' },
    { kind: 'user', text: '二' },
    { kind: 'assistant', text: '好' },
  ])
})

test('a message that is sent again after a refused key is in the chat once; another message leaves the refused one there', async () => {
  const { host, start } = await setUpChat({ app: () => ({ app_running: true, view: 'materials' }) })
  const { path } = await start([REFUSALS.invalidKey])
  // The one scripted refusal serves all three messages, since the last entry of a list is
  // repeated. At the end `一` and a single `二` are waiting without an answer.
  for (const text of ['一', '二', '二']) await host.say(text)
  const chat = await start(['好'], { session: { open: path } })
  // The same words after a refusal replace the refused message, even though the chat was reopened
  // in between. The second `二` here follows an answer, so it is a new message. Four sends of `二`
  // thus leave two in the chat.
  await host.say('二')
  await host.say('二')
  const contextLine = expect.stringContaining('资料')
  // Each message keeps its own context line, and replacing a refused message must replace its line
  // too, or the lines would outnumber the messages.
  expect(lastSent(chat, 'user')).toEqual(['一', contextLine, '二', contextLine, '二', contextLine])
  const { history } = await start([], { session: { open: path } })
  expect(history).toMatchObject(['一', '二', '好', '二', '好'].map((text) => ({ text })))
})

test('pictures reach the model as pictures, and only those in the folder of attachments', async () => {
  const { host, start, write, home } = await setUpChat()
  const png = Buffer.from(WIDE_PNG, 'base64')
  // The same picture lies in three places: in the folder of attachments, in the home folder
  // outside it, and in the wiki, where the model may read it with a tool.
  await write({ 'data/agent/attachments/a/wide.png': png, 'private.png': png, 'wiki/own.png': png })
  const picture = (path: string): AgentAttachment => {
    return { id: 'a', kind: 'image', name: path, size: 1, path: join(home, path) }
  }
  const chat = await start([{ toolCalls: [['read', { path: 'own.png' }]] }, '看到了'])
  await host.say('看', { attachments: [picture('data/agent/attachments/a/wide.png'), picture('private.png')] })
  // The first request holds the one permitted attachment, and the second also holds the picture
  // that `read` returned. Had `private.png` been let in, the counts would be 2 and 3.
  expect(chat.requests.map((request) => JSON.stringify(request).match(/data:image/g)?.length)).toEqual([1, 2])
  expect(JSON.stringify(chat.requests)).not.toContain('private.png')

  // This path is inside the permitted folder, but the file does not exist, so sending fails before
  // a model request. The host itself then posts the error and a `done` with zero tokens, without
  // which the window would wait for the end of the turn.
  expect(await host.say('再看', { attachments: [picture('data/agent/attachments/a/gone.png')] })).toEqual([
    { type: 'error', kind: 'other', message: expect.stringContaining('ENOENT') },
    { type: 'done', aborted: true, tokens: 0, cost: 0 },
  ])
  const { history } = await start([], { session: { open: chat.path } })
  // The text is the user's word alone: what the runtime adds about resizing the wide picture must
  // not appear.
  expect(history[0]).toEqual({ kind: 'user', text: '看', images: [expect.stringMatching(/^data:image/)] })
})

test('questions wait for the user; anything but a list of answers dismisses them', async () => {
  const { host, start, setSetting } = await setUpChat()
  await setSetting(UI_LANGUAGE_KEY, 'en')
  const questions = [{ question: 'Which?', options: ['a', 'b'], multiple: true }, { question: 'Why?' }]
  const asking = { toolCalls: [['ask_user', { questions }]] } satisfies Parameters<typeof start>[0][0]
  const chat = await start([asking, asking, asking, 'Fine'])
  // `say` waits for the end of the turn, which cannot come while a question is open. The message
  // is therefore sent with `ask`, and the events are read up to each question.
  await host.ask('send', { text: 'Go', attachments: [] })
  // The first value is a list with one entry for two questions: it answers the first with both
  // options and leaves the second null. The second value is a bare string, so it counts as a
  // dismissal.
  for (const value of [[['a', 'b']], 'a']) {
    const { id } = (await host.eventsUntil('question')).at(-1) as { id: string }
    await host.ask('answer', { id, value })
  }
  expect((await host.eventsUntil('question')).at(-1)).toMatchObject({ questions })
  // Stop dismisses the third set of questions. The tool call still needs a result, because the
  // next request carries all three calls.
  await host.ask('stop', {})
  await host.eventsUntil('done')
  await host.say('And now?')
  expect(lastSent(chat, 'tool')).toEqual([
    '[{"question":"Which?","answer":["a","b"]},{"question":"Why?","answer":null}]',
    'The user dismissed the questions without answering.',
    'The user dismissed the questions without answering.',
  ])
  expect(lastSent(chat, 'system')[0]).toMatch(/^You are the assistant inside[\s\S]*Today is \d{4}-\d\d-\d\d /)
})

test('two messages sent at once are answered in one turn', async () => {
  const { host, start } = await setUpChat()
  const chat = await start(['好'])
  // Neither send waits for the other's turn. The first `done` has to cover both messages, and the
  // last request has to hold both.
  await Promise.all(['一', '二'].map((text) => host.ask('send', { text, attachments: [] })))
  expect(typesOf(await host.eventsUntil('done'))).not.toContain('error')
  expect(lastSent(chat, 'user')).toEqual(['一', '二'])
})

test('Stop does not wait for a slow tool, and drops a message that the model has not read', async () => {
  const called = Promise.withResolvers<void>()
  const { host, start } = await setUpChat({
    app(tool) {
      // The context must be answered at once. Otherwise `called` would resolve during the
      // preparation of the turn, before the model had asked for the slow tool.
      if (tool === 'get_app_context') return null
      called.resolve()
      return NEVER
    },
  })
  const chat = await start([{ toolCalls: [['browse_topics', { action: 'list' }]] }, '好'])
  await host.ask('send', { text: '一', attachments: [] })
  await called.promise
  // `二` reaches the host just before Stop, while the tool still blocks the turn. It gets no
  // `message_taken`, and the next request goes from `一` straight to `三`.
  await Promise.all([host.ask('send', { text: '二', attachments: [] }), host.ask('stop', {})])
  expect(await host.eventsUntil('done')).toMatchObject([
    { type: 'message_taken' },
    { type: 'tool_start' },
    { ok: false },
    { aborted: true },
  ])
  await host.say('三')
  // The tool's result warns that the work may still finish in the background, since Stop ends the
  // waiting and not the application's work.
  expect([lastSent(chat, 'user'), lastSent(chat, 'tool')]).toEqual([
    ['一', '三'],
    [expect.stringContaining('可能仍会在后台完成')],
  ])
})

test('the model gets its half answer with the next message, unless the service has filtered that answer', async () => {
  const { host, start } = await setUpChat()
  const filtered = { content: '不该说的', finishReason: 'content_filter' }
  const chat = await start([{ reasoning: '想一想', content: '一半', answerAfter: NEVER }, filtered, '好'])
  await host.ask('send', { text: '一', attachments: [] })
  // Waiting for the first text makes sure that there is a half answer to keep when Stop arrives.
  await host.eventsUntil('text')
  await host.ask('stop', {})
  await host.eventsUntil('done')
  await host.say('接着说')
  await host.say('三')
  // The two user messages at the end stand next to each other because the filtered answer between
  // them has been left out, while the stopped one is sent back with its reasoning.
  expect(chat.requests.at(-1)?.messages).toMatchObject([
    { role: 'system' },
    { role: 'user' },
    { role: 'assistant', content: '一半', reasoning_content: '想一想' },
    { role: 'user' },
    { role: 'user' },
  ])
})

test('Stop works while a turn is being prepared, even if the application does not say where the user is', async () => {
  const { host, start } = await setUpChat({ app: () => NEVER })
  const chat = await start([{ answerAfter: NEVER }])
  // The turn is stuck asking for the context when Stop arrives, so the model has not been asked.
  // The message must still be taken and saved, or the user's words would be lost.
  await Promise.all([host.ask('send', { text: '别丢了', attachments: [] }), host.ask('stop', {})])
  expect(await host.eventsUntil('done')).toMatchObject([{ type: 'message_taken' }, { type: 'done', aborted: true }])
  expect((await start([], { session: { open: chat.path } })).history).toEqual([
    { kind: 'user', text: '别丢了' },
    { kind: 'stopped' },
  ])
})

test('a chat is summarised when it has grown to 100,000 tokens', async () => {
  const { host, start } = await setUpChat()
  // The service reports these sizes: 90,000 stays below the limit and 101,000 passes it. The third
  // entry answers the request for the summary, which runs after the second answer and before that
  // turn's `done`.
  const chat = await start([{ content: '一', promptTokens: 90_000 }, { content: '二', promptTokens: 101_000 }, '摘要'])
  const long = 'word '.repeat(20_000)
  expect(typesOf(await host.say(long))).toEqual(['text', 'done'])
  expect(await host.say(long)).toMatchObject([{}, { type: 'compaction_start' }, { ok: true }, { type: 'done' }])
  expect((await start([], { session: { open: chat.path } })).history[0]).toEqual({ kind: 'compaction' })
})

test('Stop ends a summary that a message waits for, and the chat is not sent in full instead', async () => {
  const { host, start } = await setUpChat()
  const long = 'word '.repeat(20_000)
  const summarising = Promise.withResolvers<void>()
  // The refused summary leaves the chat too long, so the next message has to wait for another one.
  const chat = await start([
    { content: '一', promptTokens: 90_000 },
    { content: '二', promptTokens: 101_000 },
    REFUSALS.noBalance,
    () => summarising.resolve(),
    '好',
  ])
  await host.say(long)
  expect(await host.say(long)).toMatchObject([{}, { type: 'compaction_start' }, { ok: false }, { type: 'done' }])
  await host.ask('send', { text: '三', attachments: [] })
  // Without this wait, Stop could come before the summary was requested, and the test would not
  // cover a summary that is cut short.
  await summarising.promise
  await host.ask('stop', {})
  expect(await host.eventsUntil('done')).toMatchObject([
    { type: 'compaction_start' },
    { type: 'compaction_end', ok: false },
    { type: 'message_taken' },
    { type: 'done', aborted: true },
  ])
  // The four requests are two answers and two summaries. Sending the long chat in full would have
  // been a fifth, answered by the unused `好`.
  expect(chat.requests).toHaveLength(4)
  const { history } = await start([], { session: { open: chat.path } })
  // The message is in the history although no model has read it, because it was taken before the
  // turn ended as stopped.
  expect(history.slice(-2)).toEqual([{ kind: 'user', text: '三' }, { kind: 'stopped' }])
})

test('a round goes to the trace collector that the environment names', async () => {
  const { url, traces } = await startTestCollector()
  const { host, start } = await setUpChat({
    env: { VELTO_PHOENIX_URL: url },
    app: () => ({ app_running: true, view: 'materials' }),
  })
  await start([{ toolCalls: [['get_app_context', {}]] }, '在资料里'])
  await host.say('我在哪')
  // Spans reach the collector separately from the chat's events, so they may come after `done` and
  // have to be polled for. The round is named after the user's words, and each turn holds its
  // model request and the tools it called.
  await expect
    .poll(() => traces[0]?.spans.map(({ name }) => name))
    .toEqual(['我在哪', 'turn 1', 'llm', 'get_app_context', 'turn 2', 'llm'])
  // The outermost span sums up the round: the final answer, where the user was, and the tokens of
  // both model requests together.
  expect(traces[0]?.spans[0]?.attributes).toMatchObject({
    'output.value': '在资料里',
    'metadata.user_context': expect.stringContaining('用户此刻在 app 里的位置'),
    'llm.token_count.total': 84,
  })
})
