// The to-do list of the chosen wiki folder. Every change applies to the file as it is at that moment, so that the user
// and the assistant can edit it too, and returns a receipt with which it can be undone.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { create } from 'zustand'
import { i18n } from '../../i18n/index.ts'
import { finishBeforeEnding } from '../../platform/ending.ts'
import { changeOrCreatePage, commitInBackground } from '../changePage.ts'
import { buildTitleIndex, linkableName, resolveWikiLink, type TitleIndex } from '../links.ts'
import { formatDay } from '../pages/pageDates.ts'
import { unambiguousTopicName } from '../topics/topicRelations.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import type { WikiPageEntry } from '../wikiIndex.ts'
import { deleteFile, isStaleWrite, readFileIfPresent, writeFile } from '../wikiService.ts'
import {
  freshTodoId,
  insertTodoLine,
  isTask,
  parseTodoFile,
  patchTodoLine,
  removeTodoLine,
  serializeTodoFile,
  TODO_FILE_REL,
  type TodoFields,
  type TodoFile,
} from './todoFile.ts'

export interface TodoItem extends TodoFields {
  id: string
  /** The number of the task's line, counted from 0 over all lines of the file. */
  line: number
}

export interface TodoReceipt {
  root: string
  /** The file's text before the change; null when the change made the file. */
  before: string | null
  after: string
}

/** The receipt of a change; null when there was nothing to write. */
type TodoChange = Promise<TodoReceipt | null>

interface TodoState {
  root: string | null
  status: 'unavailable' | 'loading' | 'ready' | 'error'
  items: readonly TodoItem[]
  error: string | null
  setRoot(root: string | null): void
  reload(): Promise<void>
  add(text: string): TodoChange
  toggle(id: string): TodoChange
  remove(id: string): TodoChange
  linkTopic(id: string, topicRel: string): TodoChange
  unlink(id: string): TodoChange
  completeByTopic(topicRel: string): TodoChange
  /** Undoes the change. Resolves to false, and writes nothing, when the file has changed since the receipt. */
  restore(receipt: TodoReceipt): Promise<boolean>
  /** Changes the text after a rename. Does nothing where the file does not exist. */
  rewriteText(root: string, transform: (text: string) => string): Promise<void>
}

export function topicOfTodoLink(link: string | null, names: TitleIndex): WikiPageEntry | null {
  const page = link === null ? null : resolveWikiLink(names, link, 'question')
  return page?.type === 'question' ? page : null
}

/**
 * Returns the words of a link that is part of the user's text, as in "read [[Moon]]". Null for a link to a topic, also
 * to one that no longer exists.
 */
export function wordsOfTodoLink(link: string | null, names: TitleIndex): string | null {
  if (link === null) return null
  const page = resolveWikiLink(names, link, 'question')
  if (page?.type === 'question' || (!page && !bookIdOfTarget(link))) return null
  return link.split('|')[1]?.trim() || (page?.title ?? '')
}

export const useTodoStore = create<TodoState>()((set, get) => {
  const inTurn = serialQueue()
  finishBeforeEnding(() => inTurn(() => {}))
  let shown: { root: string; text: string; file: TodoFile } | null = null

  function parse(root: string, text: string): TodoFile {
    if (shown?.root !== root) return parseTodoFile(text)
    return shown.text === text ? shown.file : parseTodoFile(text, shown.file)
  }

  /**
   * Shows the text as the list. `ids` is the document that the text was written from: its changed tasks keep their ids.
   */
  function publish(root: string, text: string | null, ids?: TodoFile): TodoFile {
    const file = ids ? parseTodoFile(text ?? '', ids) : parse(root, text ?? '')
    if (root !== get().root || (file === shown?.file && get().status === 'ready')) return file
    shown = { root, text: text ?? '', file }
    const items = file.lines.flatMap((line, at) => (isTask(line) ? { id: line.id, line: at, ...line.fields } : []))
    set({ items, status: 'ready', error: null })
    return file
  }

  async function change(edit: (file: TodoFile) => TodoFile | null): TodoChange {
    const { root } = get()
    if (root === null) throw new Error(i18n.t('workbench:todo.noWikiRoot'))
    return inTurn(async () => {
      let edited: TodoFile | undefined
      const editText = (text: string | null): string | null => {
        edited = edit(publish(root, text)) ?? undefined
        return edited ? serializeTodoFile(edited) : text
      }
      const { before, after } = await changeOrCreatePage(root, TODO_FILE_REL, editText, { commit: false })
      if (after === null || after === before) return null
      publish(root, after, edited)
      // The creation of the file has already been committed.
      if (before !== null) commitInBackground(root, TODO_FILE_REL)
      return { root, before, after }
    })
  }

  return {
    root: null,
    status: 'unavailable',
    items: [],
    error: null,

    setRoot(root) {
      if (root === get().root) return
      set({ root, status: root === null ? 'unavailable' : 'loading', items: [], error: null })
      void get().reload()
    },

    reload: () =>
      inTurn(async () => {
        const { root } = get()
        if (root === null) return
        try {
          publish(root, await readFileIfPresent(root, TODO_FILE_REL))
        } catch (error) {
          const text = i18n.t('workbench:todo.loadFailed', { message: messageOf(error) })
          if (root === get().root) set({ status: 'error', error: text })
        }
      }),

    async add(typed) {
      const lines = typed.split(/[\r\n]/).map((line) => line.trim())
      const text = lines.filter(Boolean).join(' ')
      if (text === '') return null
      const fields = { text, link: null, doneDate: null, viaTopic: false, done: false }
      return change((file) => insertTodoLine(file, freshTodoId(), fields))
    },

    toggle: (id) =>
      change((file) => {
        const isDone = file.lines.filter(isTask).find((task) => task.id === id)?.fields.done
        return patchTodoLine(file, id, isDone ? { done: false, doneDate: null, viaTopic: false } : doneToday(false))
      }),

    remove: (id) => change((file) => removeTodoLine(file, id)),
    linkTopic: (id, topicRel) =>
      change((file) => {
        const { text = '', link = null } = file.lines.filter(isTask).find((task) => task.id === id)?.fields ?? {}
        const isPartOfText = wordsOfTodoLink(link, currentNames()) !== null
        return patchTodoLine(file, id, {
          text: isPartOfText ? `${text} [[${link}]]`.trimStart() : text,
          link: linkTo(topicRel),
        })
      }),
    unlink: (id) => change((file) => patchTodoLine(file, id, { link: null })),

    completeByTopic: (topicRel) =>
      change((file) => {
        const names = currentNames()
        return file.lines
          .filter(isTask)
          .filter(({ fields }) => !fields.done && topicOfTodoLink(fields.link, names)?.rel === topicRel)
          .reduce<TodoFile | null>((changed, { id }) => patchTodoLine(changed ?? file, id, doneToday(true)), null)
      }),

    restore: ({ root, before, after }) =>
      inTurn(async () => {
        try {
          if (before === null) await deleteFile(root, TODO_FILE_REL, { base: after })
          else await writeFile(root, TODO_FILE_REL, before, { base: after })
        } catch (error) {
          if (!isStaleWrite(error)) throw error
          publish(root, await readFileIfPresent(root, TODO_FILE_REL))
          return false
        }
        publish(root, before)
        return true
      }),

    rewriteText: (root, transform) =>
      inTurn(async () => {
        const { before, after } = await changeOrCreatePage(root, TODO_FILE_REL, (text) => text && transform(text))
        if (after !== before) publish(root, after)
      }),
  }
})

function doneToday(viaTopic: boolean): Partial<TodoFields> {
  return { done: true, doneDate: formatDay(), viaTopic }
}

function linkTo(topicRel: string): string {
  return linkableName(unambiguousTopicName(useWikiIndexStore.getState().index, topicRel))
}

function currentNames(): TitleIndex {
  return buildTitleIndex(useWikiIndexStore.getState().index)
}
