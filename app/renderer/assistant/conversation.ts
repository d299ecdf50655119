// Runs the chat: sends messages, follows the assistant's events, and changes from one chat to another.
//
// The host holds one session, and does not queue what it is asked. So everything that starts, uses or ends the session
// waits its turn here: a second message, or Stop, given while the session starts, is carried out after the start.

import type { AgentModelId } from '@quillmere/core/agent/attachments.ts'
import type { AgentErrorKind, AgentEvent } from '@quillmere/core/agent/protocol.ts'
import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { noteStop } from '../tools/stopDeletions.ts'
import { forgetLastTurn, forgetReadPages, notePageRead } from '../wiki/pages/typedWords.ts'
import * as host from './agentClient.ts'
import { readAgentModel, saveAgentModel } from './agentModels.ts'
import { readAllowBash } from './allowBash.ts'
import {
  type Answer,
  type ChatBlock,
  chatOutcome,
  historyToBlocks,
  isKeyError,
  reduceAgentEvent,
  without,
} from './chatBlocks.ts'
import {
  addOutgoing,
  composedMessage,
  moveToEnd,
  NOTHING_PENDING,
  pendingMessage,
  removeOutgoing,
  returnPendingMessage,
  returnToComposer,
  takeBack,
  titleOf,
} from './messages.ts'
import { keepUnsentText } from './unsentText.ts'
import { type AgentState, type ChatMessage, type OutgoingMessage, useAgentStore } from './useAgentStore.ts'

/** The events that only a running turn sends. */
const SIGNS_OF_WORK: ReadonlyArray<AgentEvent['type']> = ['message_taken', 'text', 'thinking', 'tool_start', 'retry']

/** The errors of a single answer, after which the session can go on: the service and the key work. */
const FLAWED_ANSWERS: readonly AgentErrorKind[] = ['empty', 'cut']

const { getState: get, setState: set } = useAgentStore
const inTurn = serialQueue()
let agentEventsSubscribed = false
/** `isTurnRunning` becomes true only when the host has received the message, unlike `busy`. */
let isTurnRunning = false
/** Messages that the host has received but not yet added to the chat. It adds them in this order, or drops them all. */
let withHost: OutgoingMessage[] = []
let lastTaken: OutgoingMessage | null = null
let chatChange: Promise<unknown> | null = null

export async function init(): Promise<void> {
  if (agentEventsSubscribed) return
  agentEventsSubscribed = true
  // After a reload of the window the old turn would go on unseen, and nobody could stop it or answer its questions.
  inTurn(host.closeAgentSession).catch(warn)
  await host.onAgentEvent(applyEvent)
  await keepUnsentText().catch(warn)
  set({ model: await readAgentModel() })
}

/** Lets the host get ready while the user writes, since that takes a second or two. */
export function prepare(): void {
  host.prepareAgent().catch(warn)
}

/** Sends the text with the composer's quote and files. Resolves when the host has received it or the sending failed. */
export async function send(text: string): Promise<void> {
  const message = composedMessage(get(), text)
  if (!message) return
  set({ drafts: [], rejects: [], quote: null })
  // A message that was sent without any key is in no chat's file, unlike one whose key was refused.
  if (get().blocks.some((block) => block.kind === 'needKey' && !block.invalid)) returnPendingMessage()
  const outgoing = addOutgoing(message)
  // The message belongs to the chat that is being opened.
  if (chatChange) await chatChange
  await post(outgoing)
}

/** Stops the turn, whose `done` event then ends `busy`. */
export function stop(): Promise<void> {
  // The turn may have to wait, and a call that deletes pages would go on meanwhile.
  noteStop()
  return inTurn(stopTurn)
}

export function answerConfirm(id: string, allow: boolean): void {
  changeBlocks((block) => (block.kind === 'confirm' && block.id === id ? { ...block, answer: allow } : block))
  host.answerAgent(id, allow).catch(warn)
}

export function answerQuestion(id: string, answers: Answer[] | null): void {
  set({ ownAnswers: '' })
  changeBlocks((block) => (block.kind === 'question' && block.id === id ? { ...block, answers, done: true } : block))
  host.answerAgent(id, answers).catch(warn)
}

export function chooseModel(model: AgentModelId): Promise<void> {
  set({ model })
  saveAgentModel(model).catch(warn)
  return inTurn(async () => {
    if (get().sessionAllowBash === null) return
    // If the change fails, the next message starts the session again, with the chosen model.
    await host.setAgentModel(model).catch(() => set({ sessionAllowBash: null }))
  })
}

/** Called after a key has been saved: starts the session and sends the message that waited for the key. */
export async function retryAfterKey(): Promise<void> {
  const pending = pendingMessage(get())
  const blocks = without(get().blocks, 'needKey')
  const at = blocks.findLastIndex((block) => block.kind === 'user' && block.text === pending?.text)
  set({ sessionAllowBash: null, blocks: blocks.filter((_, index) => index !== at) })
  await (pending ? post(addOutgoing(pending)) : inTurn(ensureSession).catch(warn))
}

export function newChat(): Promise<void> {
  return changeChat(async () => {
    if (get().busy) await stopTurn()
    await host.closeAgentSession().catch(warn)
    showChat({ view: 'chat' })
  })
}

/**
 * Opens a stored chat. Rejects when that fails; the former chat then stays on the screen. For the open chat only the
 * view changes while it answers: starting it again would stop the answer.
 */
export function openSession(path: string): Promise<void> {
  return changeChat(async () => {
    if (get().busy && path === get().sessionPath) return set({ view: 'chat' })
    if (get().busy) await stopTurn()
    const title = get().sessions.find((session) => session.path === path)?.title ?? null
    try {
      const { history, ...session } = await startSession(path, await readAllowBash())
      showChat({ ...session, title, blocks: historyToBlocks(history), view: 'chat' })
    } catch (error) {
      if (!(error instanceof host.MissingKeyError)) throw error
      const blocks = [{ kind: 'needKey', invalid: false } as const]
      showChat({ sessionPath: path, isHistoryDue: true, title, blocks, view: 'chat' })
    }
  })
}

export async function renameSession(path: string, name: string): Promise<void> {
  await host.renameAgentSession(path, name)
  if (path === get().sessionPath) set({ title: name })
  await refreshSessions()
}

export async function deleteSession(path: string): Promise<void> {
  await changeChat(async () => {
    if (path === get().sessionPath) noteStop()
    await host.deleteAgentSession(path)
    if (path === get().sessionPath) showChat({})
  })
  await refreshSessions()
}

export async function refreshSessions(): Promise<void> {
  set({ sessions: await host.listAgentSessions().catch(() => []), areSessionsListed: true })
}

export function setView(view: AgentState['view']): void {
  set({ view })
  if (view === 'history') void refreshSessions()
}

function post(message: OutgoingMessage): Promise<void> {
  set(({ blocks, title }) => ({
    ...NOTHING_PENDING,
    blocks: [...without(blocks, 'needKey'), message.block],
    title: title ?? titleOf(message),
    busy: true,
    outcome: null,
  }))
  return inTurn(async () => {
    const steers = isTurnRunning
    try {
      // The turn before may have ended while this message waited, and set `busy` to false.
      set({ busy: true })
      if (!steers) {
        forgetLastTurn()
        await ensureSession()
      }
      isTurnRunning = true
      withHost.push(message)
      await host.sendAgentMessage(message.text, message.attachments, message.quote ?? undefined)
    } catch (error) {
      if (!steers) isTurnRunning = false
      // After a crash of the host the error is already shown, and the message is back in the composer.
      if (get().outgoing.includes(message)) showFailedSend(message, error)
    }
  })
}

function showFailedSend(message: OutgoingMessage, error: unknown): void {
  withHost = withHost.filter((other) => other !== message)
  removeOutgoing(message)
  const lacksKey = error instanceof host.MissingKeyError
  if (lacksKey) keepUntilKey(message)
  else returnToComposer(message)
  const notice: ChatBlock = lacksKey
    ? { kind: 'needKey', invalid: false }
    : { kind: 'error', errorKind: 'other', message: messageOf(error) }
  set(({ blocks, panelOpen }) => ({
    blocks: [...without(blocks, 'needKey'), notice],
    busy: isTurnRunning,
    sessionAllowBash: null,
    outcome: panelOpen ? null : { kind: lacksKey ? 'needKey' : 'error' },
  }))
}

function keepUntilKey(message: ChatMessage): void {
  returnPendingMessage()
  lastTaken = null
  set({ pendingText: message.text, pendingAttachments: message.attachments, pendingQuote: message.quote })
}

function applyEvent(event: AgentEvent): void {
  // The host may have crashed, or the user may change the key now: the next message starts the session again.
  if (event.type === 'error' && !FLAWED_ANSWERS.includes(event.kind)) set({ sessionAllowBash: null })
  // A crash between two turns needs no notice. One during a start is shown by `send`, whose message fails.
  const endsNothing = (event.type === 'error' || event.type === 'done') && !isTurnRunning && withHost.length === 0
  if (endsNothing || get().blocks.length === 0) return
  if (event.type === 'message_taken') noteTaken()
  if (event.type === 'tool_start' && event.tool === 'read') {
    // A part from further down leaves open what the user has typed above it.
    const { path, offset, limit } = event.args
    notePageRead(String(path), Number(offset) > 1 ? 0 : Number(limit ?? Number.POSITIVE_INFINITY))
  }
  if (event.type === 'done' && event.aborted) takeBack(withHost.splice(0))
  if (isKeyError(event) && lastTaken) keepUntilKey(lastTaken)

  const blocks = reduceAgentEvent(get().blocks, event)
  if (event.type === 'done') {
    isTurnRunning = false
    const isUnseen = !get().panelOpen && !event.aborted
    set({ blocks, busy: false, ...(isUnseen && { outcome: chatOutcome(blocks) }) })
  } else if (SIGNS_OF_WORK.includes(event.type)) {
    // A message that was to steer a turn starts a new one when that turn has just ended.
    isTurnRunning = true
    set({ blocks, busy: true })
  } else set({ blocks })
  // The next try reads the waiting messages first, and its blocks replace those before the notice.
  if (event.type === 'retry') moveToEnd(get().outgoing)
}

function noteTaken(): void {
  forgetReadPages()
  moveToEnd(withHost)
  lastTaken = withHost.shift() ?? null
  if (lastTaken) removeOutgoing(lastTaken)
}

/** Starts the session if there is none, and starts it again when the permission to run commands has changed. */
async function ensureSession(): Promise<void> {
  const allowBash = await readAllowBash()
  if (get().sessionAllowBash === allowBash) return
  const { history, ...session } = await startSession(get().sessionPath ?? undefined, allowBash)
  set(({ blocks, isHistoryDue }) => ({
    ...session,
    isHistoryDue: false,
    blocks: isHistoryDue ? [...historyToBlocks(history), ...blocks] : blocks,
  }))
}

async function startSession(open: string | undefined, allowBash: boolean) {
  // The host closes its session before it starts the next one, so there is none if that start fails.
  set({ sessionAllowBash: null })
  takeBack(withHost.splice(0))
  const { sessionPath, history } = await host.startAgentSession({ open, model: get().model, allowBash })
  return { sessionPath, sessionAllowBash: allowBash, history }
}

async function stopTurn(): Promise<void> {
  noteStop()
  await host.stopAgent().catch(warn)
}

function changeChat(change: () => Promise<void>): Promise<void> {
  const changed = inTurn(change)
  const settled: Promise<unknown> = Promise.allSettled([changed]).then(() => {
    if (chatChange === settled) chatChange = null
  })
  chatChange = settled
  return changed
}

/** Replaces the chat on the screen. Fields that are not given are reset; the composer's are kept. */
function showChat(chat: Partial<AgentState>): void {
  isTurnRunning = false
  lastTaken = null
  takeBack(withHost.splice(0))
  returnPendingMessage()
  const noSession = { sessionPath: null, sessionAllowBash: null, isHistoryDue: false }
  set({ ...noSession, blocks: [], title: null, busy: false, outcome: null, ...chat })
}

function changeBlocks(change: (block: ChatBlock) => ChatBlock): void {
  set(({ blocks }) => ({ blocks: blocks.map(change) }))
}

/** Logs an error that the user cannot mend and that leaves the chat usable. */
function warn(error: unknown): void {
  console.warn('[agent]', error)
}
