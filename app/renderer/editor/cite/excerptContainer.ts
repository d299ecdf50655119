// A passage quoted on a page: a container that names the source and the place in it.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { formatDirectiveAttrs, parseDirectiveAttrs } from '@quillmere/core/wiki/directiveAttrs.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { percentDecoded } from '@quillmere/core/wiki/wikiLinks.ts'
import type { ReaderPosition } from '../../library/position.ts'
import { type PageClipboardRef, textLines } from './clipboardRef.ts'

export type ExcerptSource =
  { kind: 'book'; bookId: string; position: ReaderPosition | null } | { kind: 'page'; rel: string; blockId: string }

export function bookExcerptContainer(bookId: string, position: ReaderPosition | null, text: string): EditorNode {
  const lines = textLines(text)
  // Blank text still yields one paragraph, without content, because the editor's schema allows no
  // empty text nodes.
  const paragraphs = (lines.length > 0 ? lines : ['']).map(
    (line): EditorNode => ({ type: 'paragraph', ...(line && { content: [{ type: 'text', text: line }] }) }),
  )
  // The position is percent-encoded here and decoded again in parseExcerptSource: "para:1" is
  // stored as "para%3A1".
  return container({ src: `book:${bookId}`, pos: encodeURIComponent(position ?? '') }, paragraphs)
}

/** Returns an excerpt that names the first block of the payload as its source. */
export function pageExcerptContainer(content: EditorNode[], { rel, blocks }: PageClipboardRef): EditorNode {
  // With no blocks the id is empty, and parseExcerptSource then finds no source in the excerpt.
  return container({ src: rel, block: blocks[0]?.blockId ?? '' }, content)
}

/**
 * Returns null without a src, and for a page without a block id, since a page is cited by block. A
 * book needs no position: it is then null.
 */
export function parseExcerptSource(attrsRaw: string): ExcerptSource | null {
  const { src, block, pos } = parseDirectiveAttrs(attrsRaw)
  if (!src) return null
  // The book test comes first, so any src that is not a book target is taken as the path of a
  // page.
  const bookId = bookIdOfTarget(src)
  if (bookId) return { kind: 'book', bookId, position: pos ? percentDecoded(pos) : null }
  return block ? { kind: 'page', rel: src, blockId: block } : null
}

function container(attrs: Record<string, string>, content: EditorNode[]): EditorNode {
  return {
    type: 'wikiContainer',
    attrs: { name: 'excerpt', attrsRaw: formatDirectiveAttrs(attrs), fence: ':::', raw: null },
    content,
  }
}
