// A change in a few words, for its card.

import { feedItemShortId } from '@quillmere/core/tools/shortIds.ts'
import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { feedItemIdOfLink } from '@quillmere/core/wiki/wikiLinks.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { shortened } from '../../i18n/shortened.ts'
import { booksById } from '../../library/book.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { markdownToDoc } from '../../wiki/format/markdown.ts'
import type { ReviewChange } from '../../wiki/review/blockChanges.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { tokenDiff } from './wordDiff.ts'

export interface ChangeGist {
  removed?: string
  added?: string
}

const WHOLE_BLOCK_LENGTH = 28
const REWRITE_SIDE_LENGTH = 24

/** Returns null when the words are the same, and only their formatting changed. */
export function gistOfChange({ kind, oldText = '', newText = '', isNode = false }: ReviewChange): ChangeGist | null {
  const [before, after] = [reviewText(oldText, isNode), reviewText(newText, isNode)]
  if (kind === 'added') return { added: reviewSnippet(after, WHOLE_BLOCK_LENGTH) }
  if (kind === 'removed') return { removed: reviewSnippet(before, WHOLE_BLOCK_LENGTH) }
  return changeGist(before, after)
}

/** Returns what was removed and added at the first place where the texts differ. */
export function changeGist(oldText: string, newText: string, max = REWRITE_SIDE_LENGTH): ChangeGist | null {
  if (oldText === newText) return null
  const [oldTokens, newTokens] = [wordTokens(oldText), wordTokens(newText)]
  const segments = tokenDiff(oldTokens, newTokens)
  const first = segments.findIndex(({ kind }) => kind !== 'equal')
  const gist: ChangeGist = {}
  // Two segments are taken so that a replaced word gives both sides: from "The cat sat" to "The
  // dog sat", "cat" is removed and "dog" added. When the second segment is equal text, neither
  // branch uses it and the gist keeps one side.
  for (const segment of segments.slice(first, first + 2)) {
    if (segment.kind === 'delete') gist.removed = reviewSnippet(oldTokens.slice(...segment.a).join(''), max)
    if (segment.kind === 'insert') gist.added = reviewSnippet(newTokens.slice(...segment.b).join(''), max)
  }
  return gist
}

/**
 * Line breaks and runs of blanks become one space before the cut, so they use up none of `max`.
 */
export function reviewSnippet(text: string, max: number): string {
  return shortened(text.replace(/\s+/g, ' ').trim(), max)
}

/** Returns the plain text of one side of a change. */
export function reviewText(text: string, isNode: boolean): string {
  if (text === '') return ''
  try {
    return reviewPlainText(documentOfSide(text, isNode))
  } catch {
    // A side that cannot be parsed is shown as it stands, so one bad text does not stop the card
    // from being drawn.
    return text
  }
}

export function documentOfSide(text: string, isNode: boolean): EditorNode {
  // With `isNode` the text is the JSON of a single block, as liveReviewChangeToCard writes it, so
  // it needs a document around it. JSON.parse throws on anything else, which reviewText catches.
  return isNode ? { type: 'doc', content: [JSON.parse(text)] } : markdownToDoc(text)
}

export function reviewPlainText(node: EditorNode): string {
  return plainText(node).replace(/\n+$/, '')
}

/** Returns the words that stand for a link, a picture, a formula or a module. */
export function atomLabel(attrs: EditorNode['attrs']): string {
  const label = attrs?.alias ?? attrs?.label ?? attrs?.target ?? attrs?.title ?? attrs?.raw ?? attrs?.alt
  if (typeof label !== 'string') return ''
  const citedId = feedItemIdOfLink(label) ?? bookIdOfTarget(label)
  if (citedId === null) return label
  const item = useInboxStore.getState().items.find(({ id }) => id === citedId)
  const book = booksById(useBookStore.getState().books).get(citedId)
  // An inbox item goes before a book with the same id. `||` also passes over an empty title, so
  // the brackets then hold the short id.
  return `[${(item ?? book)?.title || feedItemShortId(citedId)}]`
}

function plainText(node: EditorNode): string {
  if (node.text !== undefined) return node.text
  if (!node.content?.length) return canHaveBlockId(node.type) ? '' : atomLabel(node.attrs)
  // Only a node with text directly inside it ends a line, so containers add no blank ones: a list
  // of "one" and "two" gives "one\ntwo\n", and reviewPlainText drops the last break.
  return node.content.map(plainText).join('') + (node.content.some(({ type }) => type === 'text') ? '\n' : '')
}
