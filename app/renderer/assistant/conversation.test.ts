// @vitest-environment jsdom
// How messages, Stop and starts wait for each other. Each test decides how long a start takes: a real host is too fast.

import type { AgentAttachment } from '@quillmere/core/agent/attachments.ts'
import type { AgentEvent, ChatQuote, HistoryItem } from '@quillmere/core/agent/protocol.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { readSetting } from '../db/settings.ts'
import { openTestDatabase } from '../db/testing/testDatabase.ts'
import { browserPlatform } from '../platform/browser.ts'
import { finishWork } from '../platform/ending.ts'
import { type PlatformAdapter, setPlatform } from '../platform/index.ts'
import { deletingUntilStop } from '../tools/stopDeletions.ts'
import { hasTypedSinceRead, notePageRead, noteUserSave } from '../wiki/pages/typedWords.ts'
import { chooseModel, deleteSession, init, newChat, openSession, retryAfterKey, send, stop } from './conversation.ts'
import { useAgentStore } from './useAgentStore.ts'

const state = useAgentStore.getState
const att: AgentAttachment = { id: 'a1', kind: 'text', name: 'notes.txt', size: 5, path: '/a1/notes.txt' }
const quote: ChatQuote = { text: 'Ice floats.', source: { kind: 'page', title: 'Ice', path: 'Ice.md' } }
const draft = { key: 'd1', name: att.name, kind: att.kind, status: 'done', att } as const
/**
 * A start that rejects with this ends in the notice that asks for a key, not in a plain error.
 */
const NO_KEY = new Error('missing_key:No key')

let calls: string[]
/**
 * Awaited by each `agent_start`. A test replaces it to delay a start, make it fail or give it a
 * history.
 */
let starting: () => Promise<HistoryItem[]>
let emit: (event: AgentEvent) => void

async function invoke(command: string, args: { open?: string; text?: string; attachments?: AgentAttachment[] }) {
  const files = args.attachments?.map(({ name }) => name) ?? []
  // Logged before the start is awaited, so a start that still hangs is already in the list. Absent
  // arguments are dropped: a message with a file reads "send One notes.txt", a first start just
  // "start".
  calls.push([command.replace('agent_', ''), args.open, args.text, ...files].filter(Boolean).join(' '))
  return command === 'agent_start' ? { sessionPath: args.open ?? 'new.jsonl', history: await starting() } : null
}

const endTurn = (aborted = false) => emit({ type: 'done', aborted, tokens: 0, cost: 0 })
const take = () => emit({ type: 'message_taken' })
/** Returns what the composer would hold after a restart. */
async function unsent(): Promise<string | null> {
  await finishWork()
  return readSetting('agent_unsent_text')
}
/**
 * Blocks without a text stand for themselves by their kind, such as "error" or "needKey".
 */
const shown = () => state().blocks.map((block) => ('text' in block ? block.text : block.kind))

const database = await openTestDatabase()
vi.stubGlobal('velto', {})

beforeEach(async () => {
  setPlatform({
    ...browserPlatform,
    openDatabase: async () => database.connection,
    invoke: invoke as PlatformAdapter['invoke'],
    // `init` subscribes only on its first call, so the handler caught then serves the later tests
    // too. `emit` must not be reset between them.
    async listen(_name, handler) {
      emit = (payload) => handler({ payload } as never)
      return () => {}
    },
  })
  calls = []
  starting = async () => []
  await init()
  // The running turn and the messages with the host are variables of the module and outlive a
  // test; a new chat clears them. The store is reset after it, because leaving a chat can put text
  // back into the composer, and the log is emptied last.
  await newChat()
  useAgentStore.setState(useAgentStore.getInitialState())
  calls = []
})

test('a second message and Stop wait for the session that is starting', async () => {
  const start = Promise.withResolvers<HistoryItem[]>()
  starting = () => start.promise
  const all = Promise.all([send('One'), send('Two'), stop()])
  // Only the start has reached the host; the second message and Stop are queued behind it. Both
  // messages are on the screen already, since they are shown before they queue.
  await vi.waitFor(() => expect(calls).toEqual(['start']))
  expect(shown()).toEqual(['One', 'Two'])
  start.resolve([])
  await all
  // The second message finds a turn running and joins it, so there is no second start.
  expect(calls).toEqual(['start', 'send One', 'send Two', 'stop'])
})

// The first case awaits neither promise: the deletions must end at the call of `stop` itself, not
// when its turn in the queue comes.
test.each<[string, () => unknown]>([
  ['Stop, also while a message is on its way,', () => void [send('Two'), stop()]],
  ['a new chat', newChat],
  ['the deletion of the open chat', () => deleteSession('new.jsonl')],
])('%s ends the deletions of a running call', async (_name, leave) => {
  await send('One')
  const deps = deletingUntilStop({ deleteWikiPage: async () => 'deleted' } as never)
  const remove = () => deps.deleteWikiPage('Ice.md', {} as never)
  // Deleting a chat that is not open must leave the running call alone.
  await deleteSession('other.jsonl')
  expect(await remove()).toBe('deleted')
  await leave()
  await expect(remove()).rejects.toThrow('pressed Stop')
})

// `send` waits for the chat change before it shows its message. Shown earlier, "New" would be
// wiped when the opened chat replaces the blocks.
test('a message that is sent while another chat opens goes into that chat', async () => {
  starting = async () => [{ kind: 'user', text: 'Old' }]
  await Promise.all([openSession('old.jsonl'), send('New')])
  expect([shown(), calls]).toEqual([
    ['Old', 'New'],
    ['start old.jsonl', 'send New'],
  ])
})

test('after a failed send the error shows, and text, quote and files return before what was typed since', async () => {
  starting = () => Promise.reject(new Error('No wiki folder'))
  useAgentStore.setState({ drafts: [draft], quote })
  const sending = send('One')
  // Typed while the start is still failing, so the returned text has to be joined with it, not
  // overwrite it.
  useAgentStore.setState({ draftText: 'Two' })
  await sending
  expect(state()).toMatchObject({ draftText: 'One\n\nTwo', quote, drafts: [{ att }], busy: false })
  expect([shown(), state().outcome]).toEqual([['One', 'error'], { kind: 'error' }])
})

// Both cases clear the mark of a live session but keep its path, so the next start opens
// "new.jsonl" again and the blocks stay.
test.each<[string, () => unknown]>([
  [
    'a crash of the host',
    () => {
      emit({ type: 'error', kind: 'other', message: 'Exited' })
      endTurn(true)
    },
  ],
  [
    'a stored chat that cannot be opened',
    async () => {
      endTurn()
      starting = () => Promise.reject(new Error('Damaged'))
      await expect(openSession('old.jsonl')).rejects.toThrow('Damaged')
      starting = async () => []
    },
  ],
])('after %s the next message starts the same session again', async (_name, fail) => {
  await send('One')
  take()
  await fail()
  await send('Two')
  expect(calls.slice(-2)).toEqual(['start new.jsonl', 'send Two'])
  expect(shown()[0]).toBe('One')
})

test('after a refused key the message is sent again with its files, and shows in the chat once', async () => {
  useAgentStore.setState({ drafts: [draft], quote })
  await send('One')
  take()
  emit({ type: 'error', kind: 'invalid_key', message: '401' })
  endTurn()
  expect(await unsent()).toBe('One')
  // Removes the notice and the user's block, then posts the message anew; without that removal
  // "One" would show twice.
  await retryAfterKey()
  take()
  expect(calls.slice(2)).toEqual(['start new.jsonl', 'send One notes.txt'])
  expect(state().blocks).toEqual([{ kind: 'user', text: 'One', files: [att], quote }])
  expect(await unsent()).toBe('')
})

test('a message that waits for a key returns to the composer when the user leaves the chat', async () => {
  starting = () => Promise.reject(NO_KEY)
  await Promise.all([send('One'), send('Two')])
  // The second failure takes the single place for a waiting message, so "One" moves to the
  // composer.
  expect([shown(), state().pendingText, state().draftText]).toEqual([['One', 'Two', 'needKey'], 'Two', 'One'])
  await newChat()
  expect([shown(), state().pendingText, state().draftText]).toEqual([[], null, 'Two\n\nOne'])
})

test('a message that waits for a key returns to the composer when the user sends another', async () => {
  starting = () => Promise.reject(NO_KEY)
  await send('One')
  // Here "One" already waits when "Two" is sent. It has to be returned before posting, which
  // clears the waiting message.
  await send('Two')
  expect([state().pendingText, state().draftText]).toEqual(['Two', 'One'])
})

/**
 * Leaves "One" read and two messages unread, the first of them with a file and a quote. The last
 * delta follows a user's block, so it starts a second text block.
 */
async function steerHalfAnAnswer(): Promise<void> {
  await send('One')
  take()
  emit({ type: 'text', delta: 'Ice fl' })
  useAgentStore.setState({ drafts: [draft], quote })
  await send('Two')
  await send('Three')
  emit({ type: 'text', delta: 'oats.' })
}

test('messages sent during an answer are kept until the model reads them, and then stand below it', async () => {
  await steerHalfAnAnswer()
  expect(await unsent()).toBe('Two\n\nThree')
  take()
  take()
  emit({ type: 'text', delta: 'Both.' })
  expect([shown(), await unsent()]).toEqual([['One', 'Ice floats.', 'Two', 'Three', 'Both.'], ''])
})

test('the next try replaces both parts of a failed answer that a message had split', async () => {
  await steerHalfAnAnswer()
  emit({ type: 'retry', attempt: 1, maxAttempts: 3, error: 'terminated' })
  take()
  take()
  // The messages now stand after the notice and the answer is whole again. The next text removes
  // what is before the notice and keeps what is after it.
  expect(shown()).toEqual(['One', 'Ice floats.', 'retry', 'Two', 'Three'])
  emit({ type: 'text', delta: 'All three.' })
  expect(shown()).toEqual(['One', 'Two', 'Three', 'All three.'])
})

// "One" does not come back, because the model has read it.
test.each<[string, () => unknown, string[]]>([
  ['Stop or a crash', () => endTurn(true), ['One', 'Ice floats.', 'stopped']],
  ['a new chat', newChat, []],
  ['a stored chat', () => openSession('old.jsonl'), []],
])('messages that the model has not read at %s return to the composer', async (_name, leave, transcript) => {
  await steerHalfAnAnswer()
  await leave()
  expect(state()).toMatchObject({ draftText: 'Two\n\nThree', quote, drafts: [{ att }], outgoing: [] })
  expect(shown()).toEqual(transcript)
})

test('the open chat goes on with its answer when the user chooses it in the history', async () => {
  await steerHalfAnAnswer()
  useAgentStore.setState({ view: 'history' })
  await openSession('new.jsonl')
  take()
  expect([state().view, shown()]).toEqual(['chat', ['One', 'Ice floats.', 'Two', 'Three']])
  // Neither a stop nor a second start: only the view has changed.
  expect(calls).toEqual(['start', 'send One', 'send Two notes.txt', 'send Three'])
})

// "Two" joins the running turn, which keeps the record of typed words. "Three" starts a new turn,
// and that forgets it.
test('words typed in a page that the answer has read stay unread for it when the user adds a message, not for the next', async () => {
  await send('One')
  take()
  notePageRead('Ice.md')
  noteUserSave('/wiki', 'Ice.md', { before: 'Ice.', after: 'Ice floats.' })
  await send('Two')
  take()
  expect(hasTypedSinceRead('/wiki', 'Ice.md')).toBe(true)
  endTurn()
  await send('Three')
  expect(hasTypedSinceRead('/wiki', 'Ice.md')).toBe(false)
})

// During the start the message is not yet with the host, so the events of the crash are ignored
// and the failed send alone shows the error.
test('a crash of the assistant process is shown once during a start, and not at all between two turns', async () => {
  function crash(): void {
    emit({ type: 'error', kind: 'other', message: 'Exited' })
    endTurn(true)
  }
  await send('One')
  take()
  endTurn()
  crash()
  starting = async () => {
    crash()
    throw new Error('Exited')
  }
  await send('Two')
  expect([shown(), state().draftText]).toEqual([['One', 'Two', 'error'], 'Two'])
})

test('a stored chat that was chosen without a key opens once the key is there', async () => {
  await send('One')
  take()
  endTurn()
  starting = () => Promise.reject(NO_KEY)
  await openSession('old.jsonl')
  expect(shown()).toEqual(['needKey'])
  starting = async () => [{ kind: 'user', text: 'Old' }]
  // No message waits for the key, so this only starts the session, and the history that was due is
  // put in then.
  await retryAfterKey()
  expect([shown(), calls.at(-1)]).toEqual([['Old'], 'start old.jsonl'])
})

test('nothing is sent while an attachment is not ready or cannot be read by the model', async () => {
  useAgentStore.setState({ drafts: [{ ...draft, status: 'processing' }] })
  await send('One')
  useAgentStore.setState({ drafts: [{ ...draft, kind: 'image' }] })
  await chooseModel('deepseek-v4-pro')
  await send('Two')
  expect([calls, shown()]).toEqual([[], []])
})

// The turn ends normally, so "Two" stays with the host. Its `message_taken` then marks a turn as
// running again.
test('a message that arrives just after the answer ended starts a turn of its own', async () => {
  await Promise.all([send('One'), send('Two')])
  take()
  endTurn()
  take()
  expect(state().busy).toBe(true)
  endTurn()
  expect(state()).toMatchObject({ busy: false, outcome: { kind: 'done' } })
})
