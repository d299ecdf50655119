// Puts a link to a page or a source at the caret.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { WIKI_LINK_INNER } from '@quillmere/core/wikiMarkup.ts'
import type { Editor } from '@tiptap/core'
import { booksById } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { linkableName, resolveWikiLink } from '../wiki/links.ts'
import { nodeStoreOf } from './nodes/nodeContext.ts'

const FITS_IN_LINK = new RegExp(`^(?:${WIKI_LINK_INNER})$`)

/** Without an alias the link shows the title of what it points to. */
export function insertWikiLink(editor: Editor, target: string, alias?: string): void {
  const { names, fromType } = nodeStoreOf(editor).getState()
  const bookId = bookIdOfTarget(target)
  const named = bookId ? booksById(useBookStore.getState().books).get(bookId) : resolveWikiLink(names, target, fromType)
  const title = named?.title
  const link = {
    type: 'wikiLink',
    attrs: wikiLinkAttrs(target, alias ?? (title === linkableName(target) ? null : title)),
  }

  // The button is outside the page, so selected text stays. A link or picture before the caret counts as a word.
  const { $to } = editor.state.selection
  const { nodeBefore } = $to
  const startsWord = !nodeBefore || nodeBefore.type.name === 'hardBreak' || /\s$/.test(nodeBefore.text ?? '')
  const content = startsWord ? [link] : [{ type: 'text', text: ' ' }, link]
  editor.chain().focus().insertContentAt($to.pos, content).run()
}

export function wikiLinkAttrs(target: string, title: string | null | undefined) {
  const alias = (title && aliasOf(title)) || null
  const name = linkableName(target)
  const raw = alias ? `[[${name}|${alias}]]` : `[[${name}]]`
  return { raw, target: name, alias, bookId: bookIdOfTarget(target), blockId: null }
}

/**
 * Returns the title as an alias, without what would end the link early: line breaks, and brackets that don't pair up.
 */
function aliasOf(title: string): string {
  const line = title.replace(/\s*[\r\n]\s*/g, ' ').trim()
  return FITS_IN_LINK.test(line) ? line : line.replaceAll('[', '［').replaceAll(']', '］')
}
