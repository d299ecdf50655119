/*
 * Checks the pure functions that build the chat's list of blocks, without a store or a host.
 * Events are reduced one after another from an empty list, so each expected list also depends on
 * the order of its events. Stored history takes a separate path to the same kind of blocks, and
 * the outcome for the pill is read from finished lists.
 */
import type { AgentEvent, PageChange } from '@quillmere/core/agent/protocol.ts'
import { expect, test } from 'vitest'
import { type ChatBlock, chatOutcome, historyToBlocks, reduceAgentEvent } from './chatBlocks.ts'

const text = (delta: string): AgentEvent => ({ type: 'text', delta })
const retry = (attempt: number): AgentEvent => ({ type: 'retry', attempt, maxAttempts: 3, error: 'timeout' })
const done = (aborted: boolean): AgentEvent => ({ type: 'done', aborted, tokens: 0, cost: 0 })
const start = (id: string, tool = 'read'): AgentEvent => ({ type: 'tool_start', id, tool, args: {} })
const page = (action: PageChange['action'], title: string) =>
  ({ kind: 'page', change: { action, title, path: `${title}.md` } }) as const
/**
 * The fields that a tool block shares with the `start` event above; each case adds the id and the
 * status.
 */
const call = { kind: 'tool', tool: 'read', args: {} } as const
const questions = [{ question: 'Which lake?' }]

// Each row gives a name, the events and the blocks they leave. In the row about a failed try, the
// tool call survives because the removal goes back from the notice only over text and thinking. In
// the row about half an answer, the error drops the notice first, so the later text finds no
// failed try to remove.
test.each<[string, AgentEvent[], ChatBlock[]]>([
  [
    'deltas of one kind grow one block',
    [text('a'), text('b'), { type: 'thinking', delta: 'hm' }, text('c')],
    [
      { kind: 'text', text: 'ab' },
      { kind: 'thinking', text: 'hm' },
      { kind: 'text', text: 'c' },
    ],
  ],
  ['only the latest retry shows', [retry(1), retry(2)], [{ kind: 'retry', attempt: 2, max: 3 }]],
  ['an answer ends the retry notice', [retry(1), text('a')], [{ kind: 'text', text: 'a' }]],
  [
    'what a failed try has brought stands until the next one brings anything',
    [start('1'), { type: 'thinking', delta: 'hm' }, text('Ice fl'), retry(1), retry(2), text('Ice floats.')],
    [
      { ...call, id: '1', status: 'running' },
      { kind: 'text', text: 'Ice floats.' },
    ],
  ],
  [
    'after the last try half an answer stays, with the reason',
    [text('Ice fl'), retry(1), { type: 'error', kind: 'network', message: 'terminated' }, done(false)],
    [
      { kind: 'text', text: 'Ice fl' },
      { kind: 'error', errorKind: 'network', message: 'terminated' },
    ],
  ],
  [
    'half an answer stays when the next try brought none and the turn goes on',
    [text('Ice fl'), retry(1), { type: 'error', kind: 'empty', message: '' }, text('Next.')],
    [
      { kind: 'text', text: 'Ice fl' },
      { kind: 'error', errorKind: 'empty', message: '' },
      { kind: 'text', text: 'Next.' },
    ],
  ],
  [
    'calls end in any order, and a question is no step',
    [
      ...[start('1'), start('2'), start('3', 'ask_user')],
      { type: 'tool_end', id: '2', tool: 'read', ok: false, error: 'No such file' },
      { type: 'tool_end', id: '3', tool: 'ask_user', ok: true },
      { type: 'tool_end', id: '1', tool: 'read', ok: true },
    ],
    [
      { ...call, id: '1', status: 'ok' },
      { ...call, id: '2', status: 'error', error: 'No such file' },
    ],
  ],
  [
    'a stopped turn leaves nothing running or waiting',
    [
      ...[start('1'), retry(1)],
      { type: 'confirm_request', id: 'c', command: 'ls' },
      { type: 'question', id: 'q', questions },
      { type: 'compaction_start' },
      done(true),
    ],
    [
      { ...call, id: '1', status: 'error' },
      { kind: 'confirm', id: 'c', command: 'ls', answer: false },
      { kind: 'question', id: 'q', questions, answers: null, done: true },
      { kind: 'compaction', status: 'error' },
      { kind: 'stopped' },
    ],
  ],
  [
    'a refused key asks for another, other errors are told',
    [
      { type: 'error', kind: 'invalid_key', message: '401' },
      { type: 'error', kind: 'quota', message: '402' },
      done(false),
    ],
    [
      { kind: 'needKey', invalid: true },
      { kind: 'error', errorKind: 'quota', message: '402' },
    ],
  ],
])('%s', (_name, events, blocks) => {
  // `toEqual` ignores undefined fields, which matters here: a successful `tool_end` leaves `error:
  // undefined` on its block.
  expect(events.reduce(reduceAgentEvent, [])).toEqual(blocks)
})

// The item with empty text and no thinking gives no block at all, while the one with both gives
// two.
test('a reopened chat shows the thoughts before the answer, and neither empty blocks nor questions', () => {
  const blocks = historyToBlocks([
    { kind: 'compaction' },
    { kind: 'assistant', text: '' },
    { kind: 'assistant', text: 'Yes', thinking: 'hm' },
    { kind: 'tool', id: '1', tool: 'ask_user', args: {}, ok: true },
    { ...call, id: '2', ok: false, error: 'No' },
  ])
  expect(blocks).toEqual([
    { kind: 'compaction', status: 'done' },
    { kind: 'thinking', text: 'hm' },
    { kind: 'text', text: 'Yes' },
    { ...call, id: '2', status: 'error', error: 'No' },
  ])
})

test("the closed panel's pill names the last turn's error, else its last changed page", () => {
  const error: ChatBlock = { kind: 'error', errorKind: 'other', message: '' }
  // In the first chat the error outranks the created page. In the second the deletion is passed
  // over, so the edit of B counts. In the third the error stands before the user's message and so
  // belongs to an earlier turn.
  const chats: ChatBlock[][] = [
    [page('create', 'A'), error],
    [page('create', 'A'), page('edit', 'B'), page('delete', 'C')],
    [error, { kind: 'user', text: 'Again' }],
  ]
  expect(chats.map(chatOutcome)).toEqual([
    { kind: 'error' },
    { kind: 'page', action: 'edit', title: 'B' },
    { kind: 'done' },
  ])
})
