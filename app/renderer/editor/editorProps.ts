// The props through which a page view talks to the page editor.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Ref, RefObject } from 'react'
import type { Book } from '../library/book.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'
import type { WikiNodeContext } from './nodes/nodeContext.ts'
import type { LiveReview } from './review/liveReview.ts'
import type { ReviewMark } from './review/reviewDecorations.ts'

/** A block to scroll to and flash. A new `seq` repeats the request. */
export interface LocateRequest {
  blockId: string
  seq: number
}

export interface EditorChange {
  /** True if a module set its own state, which it may do on a timer: that must not put off the page's save. */
  isModuleState: boolean
}

export interface WikiEditorHandle {
  insertWikiLink(target: string, alias?: string): void
}

/** The editor as the owner of the page's text sees it. */
export interface ShownText {
  /**
   * Shows a text that was changed elsewhere, without reporting it. While a word is being composed, nothing happens, and
   * the returned promise resolves when it is time to try again.
   */
  update(text: Pick<WikiEditorProps, 'rel' | 'body' | 'document'>): Promise<void> | null
  /** Resolves when the word that is being composed has ended and was reported. Returns null while there is none. */
  unfinishedWord(): Promise<void> | null
}

/** The pages and sources that can be linked to and cited. */
export interface EditorLibrary {
  books: readonly Book[]
  index: WikiIndex
}

export type EditorKind = 'wiki' | 'output'

export interface WikiEditorProps
  extends Partial<Pick<WikiNodeContext, 'names' | 'fromType' | 'onOpenPage' | 'onOpenBook'>> {
  rel: string
  /** The page's markdown without its frontmatter. Read once, on mounting: later texts go through `onShown`. */
  body?: string
  onChange?(markdown: string, change: EditorChange): void
  /** A native document in place of `body`. Changes then go to `onDocumentChange`. Also read once. */
  document?: EditorNode | null
  onDocumentChange?(document: EditorNode, change: EditorChange): void
  readOnly?: boolean
  /** False if citing and copying with a citation are not offered. */
  citable?: boolean
  /** The pages and sources to offer. Without this the editor asks the stores. */
  library?: EditorLibrary
  /** Returns the topic that a citation from this page belongs to, where the page view knows better than the index. */
  getTopicRel?(): string | null | undefined
  /** Called with true when the slash menu or the link suggestions open, and with false when they close. */
  onSuggestingChange?(active: boolean): void
  kind?: EditorKind
  locate?: LocateRequest | null
  /** Called once for each request, whether or not the block was found. */
  onLocated?(): void
  editorRef?: Ref<WikiEditorHandle>
  /** Called when the text is on the screen. The function that it returns is called when that ends. */
  onShown?(text: ShownText): () => void
  focusEnd?: boolean
  onFocusedEnd?(): void
  /** True if the content is one block of a review: a leading title stays, and there is no live review. */
  fragment?: boolean
  /** The mark of that block. Read once, like the content. */
  reviewMark?: ReviewMark
  /** Reviews the assistant's changes inside this editor. It may come and go. */
  liveReview?: LiveReview
}

/** The props of the latest render, for handlers and extensions that live as long as the editor. */
export type LatestProps = Readonly<RefObject<WikiEditorProps>>
