// The user's actions on a to-do. Each makes one change of the file and shows a notice with Undo.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { create } from 'zustand'
import { keepBegunText } from '../../db/begunText.ts'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { cleanPageTitle } from '../../wiki/pages/pageNames.ts'
import { type TodoItem, type TodoReceipt, useTodoStore } from '../../wiki/todos/useTodoStore.ts'
import type { NewTopic } from '../../wiki/topics/topicActions.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'

const todos = useTodoStore.getState
const short = (text: string) => shortened(text, NOTICE_TITLE_LENGTH.medium)

/** The text in the field for a new to-do. It is kept when the user leaves the screen, and when the application ends. */
export const useTodoDraft = create(() => '')

export const setTodoDraft = (text: string) => useTodoDraft.setState(text, true)

keepBegunText({
  setting: 'todo_draft',
  formerKey: 'velto.todoDraft',
  subscribe: useTodoDraft.subscribe,
  read: useTodoDraft.getState,
  restore: returnToField,
}).catch((error) => console.warn('[todo] could not read the begun to-do:', error))

/** Empties the field at once. After a failure the text returns to the field. */
export async function addDraftTodo(): Promise<void> {
  const text = useTodoDraft.getState()
  if (text.trim() === '') return
  setTodoDraft('')
  if ((await run(todos().add(text), i18n.t('workbench:todo.addFailed'))) === 'failed') returnToField(text)
}

/** Puts the text before anything typed meanwhile. */
function returnToField(text: string): void {
  setTodoDraft([text, useTodoDraft.getState()].filter(Boolean).join(' '))
}

export async function toggleTodo(id: string): Promise<void> {
  await run(todos().toggle(id), i18n.t('workbench:todo.saveFailed'))
}

export async function removeTodo({ id, text }: Pick<TodoItem, 'id' | 'text'>): Promise<void> {
  const outcome = await run(todos().remove(id), i18n.t('workbench:todo.deleteFailed'))
  offerUndo(outcome, i18n.t('workbench:todo.deleted', { text: short(text) }))
}

export async function unlinkTodo(id: string): Promise<void> {
  offerUndo(await run(todos().unlink(id), i18n.t('workbench:todo.unlinkFailed')), i18n.t('workbench:todo.unlinked'))
}

export async function linkTodo(id: string, topic: WikiPageEntry, notice: 'linked' | 'linkedExisting'): Promise<void> {
  offerUndo(await link(id, topic.rel), i18n.t(`workbench:todo.${notice}`, { title: short(topic.title) }))
}

/** Returns whether the topic was created. The topic stays even when the to-do could not be linked to it. */
export async function createTopicForTodo(root: string, id: string, topic: NewTopic): Promise<boolean> {
  const { createTopicPage } = await import('../../wiki/topics/topicActions.ts')
  const created = await createTopicPage(root, topic)
  if (!created) return false
  const outcome = await link(id, created.rel)
  const name = short(topic.title)
  if (outcome === null) toast(i18n.t('workbench:todo.createdNotLinked', { name }))
  offerUndo(outcome, i18n.t('workbench:todo.createdAndLinked', { name }), created.undo)
  return true
}

export function topicTitleFromTodo(text: string): string {
  return cleanPageTitle(text.trim().replace(/^研究：?/, '')) || cleanPageTitle(text)
}

async function undoTodoChange(receipt: TodoReceipt, followUp?: () => Promise<void>): Promise<void> {
  if (await todos().restore(receipt)) await followUp?.()
  else toast.error(i18n.t('workbench:todo.undoStale'))
}

/** Null when the change wrote nothing. */
type Outcome = TodoReceipt | null | 'failed'

function link(id: string, topicRel: string): Promise<Outcome> {
  return run(todos().linkTopic(id, topicRel), i18n.t('workbench:todo.linkFailed'))
}

function run(change: Promise<TodoReceipt | null>, failureText: string): Promise<Outcome> {
  return change.catch((error) => {
    toast.error(errorMessageOr(error, failureText))
    return 'failed'
  })
}

function offerUndo(outcome: Outcome, message: string, followUp?: () => Promise<void>): void {
  if (outcome === null || outcome === 'failed') return
  const failureText = i18n.t('workbench:todo.undoFailed')
  showUndoNotice({ message, undo: () => undoTodoChange(outcome, followUp), failureText })
}
