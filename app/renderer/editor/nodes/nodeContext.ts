// The values that the page editor passes to its node views. They travel as a store: the title index is new after every
// pause in typing, and a page with thousands of links must not draw them all again for that.

import type { Editor } from '@tiptap/core'
import { createContext, useContext } from 'react'
import { createStore, type StoreApi, useStore } from 'zustand'
import { buildTitleIndex, type TitleIndex } from '../../wiki/links.ts'
import { emptyWikiIndex, type WikiPageType } from '../../wiki/wikiIndex.ts'

export interface OpenPageOptions {
  /** The block to scroll to. */
  blockId?: string
  /** True to open the page without switching to it. */
  background?: boolean
}

export interface WikiNodeContext {
  names: TitleIndex
  /** The path of the page that is shown. */
  rel: string
  /** That page's kind, which is preferred where a name means several pages. */
  fromType?: WikiPageType
  onOpenPage(rel: string, options?: OpenPageOptions): void
  /** Opens a source. Absent where sources cannot be opened. */
  onOpenBook?(bookId: string, options?: { position?: string }): void
}

export type WikiNodeStore = StoreApi<WikiNodeContext>

export const EMPTY_NODE_CONTEXT: WikiNodeContext = {
  names: buildTitleIndex(emptyWikiIndex()),
  rel: '',
  onOpenPage: () => {},
}

export const createWikiNodeStore = (context = EMPTY_NODE_CONTEXT): WikiNodeStore => createStore(() => context)

const NodeStoreContext = createContext(createWikiNodeStore())
export const WikiNodeContextProvider = NodeStoreContext.Provider

export const useWikiNodeStore = (): WikiNodeStore => useContext(NodeStoreContext)

/** Returns the context. With `select`, the view is drawn again only when the selected value changes. */
export function useWikiNodeContext(): WikiNodeContext
export function useWikiNodeContext<Value>(select: (context: WikiNodeContext) => Value): Value
export function useWikiNodeContext(select = (context: WikiNodeContext): unknown => context): unknown {
  return useStore(useWikiNodeStore(), select)
}

const editorStores = new WeakMap<Editor, WikiNodeStore>()

/** Returns the store for node views that are drawn without React. */
export function nodeStoreOf(editor: Editor): WikiNodeStore {
  return editorStores.get(editor) ?? createWikiNodeStore()
}

export function attachNodeStore(editor: Editor, store: WikiNodeStore): void {
  editorStores.set(editor, store)
}
