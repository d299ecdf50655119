// A page that is being written can wait for passages from a source beside it. The page's editor starts the session,
// the document shell opens the source, and whatever is cited meanwhile lands at the page's caret.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { toast } from 'sonner'
import { create } from 'zustand'
import { i18n } from '../../i18n/index.ts'

export interface CiteSession {
  id: number
  targetRel: string
  targetTitle: string
  /** The source of the passages: a page's path, or "book:" and a source's id. */
  sourceRel: string
  /** Inserts a passage at the page's caret. Returns false when the page's editor is gone. */
  insert(block: EditorNode): boolean
}

interface CiteSessionStore {
  session: CiteSession | null
  /** Starts a session in place of a running one, and returns its id. */
  start(session: Omit<CiteSession, 'id'>): number
  finish(): void
}

let lastId = 0

export const useCiteSessionStore = create<CiteSessionStore>()((set) => ({
  session: null,
  start(session) {
    const id = ++lastId
    set({ session: { ...session, id } })
    return id
  },
  finish: () => set({ session: null }),
}))

/**
 * Inserts a passage into the waiting page. Returns false when no page waits, so that the caller offers its own menu.
 * `sourceRel` is where the passage comes from.
 */
export function insertIntoCiteSession(block: EditorNode, sourceRel?: string): boolean {
  const { session, finish } = useCiteSessionStore.getState()
  if (!session) return false
  if (sourceRel === session.targetRel) toast(i18n.t('editor:cite.selfReference'))
  else if (!session.insert(block)) {
    toast.error(i18n.t('editor:cite.targetClosed'))
    finish()
  }
  return true
}
