// Wiki links that cite a source of the library: [[book:<id>]], or [[book:<id>?pos=<position>]] for a place in it.

import type { EditorNode } from './editorNode.ts'
import { percentDecoded } from './wikiLinks.ts'

const BOOK_TARGET = /^book:([^\]|#?\s]+)(?:\?pos=([^\]|#\s]+))?/

export function bookIdOfTarget(target: string): string | null {
  return BOOK_TARGET.exec(target)?.[1] ?? null
}

export function bookPositionOfTarget(target: string): string | null {
  const position = BOOK_TARGET.exec(target)?.[2]
  return position ? percentDecoded(position) : null
}

export function bookCitationText(bookId: string, position?: string | null): string {
  // Positions contain brackets, which would end the link.
  return position ? `[[book:${bookId}?pos=${encodeURIComponent(position)}]]` : `[[book:${bookId}]]`
}

export function bookCitationNode(bookId: string, position: string | null): EditorNode {
  const raw = bookCitationText(bookId, position)
  return { type: 'wikiLink', attrs: { raw, target: raw.slice(2, -2), alias: null, bookId: null, blockId: null } }
}
