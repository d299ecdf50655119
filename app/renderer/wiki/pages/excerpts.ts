// Appends a passage to its source's excerpt page. Every paragraph gets a block id, so that other pages can cite it.

import { bookCitationText } from '@quillmere/core/wiki/bookLinks.ts'
import type { ReaderPosition } from '../../library/position.ts'
import { newBlockId, stripBlockId } from '../format/blockIds.ts'
import { markdownToDoc } from '../format/markdown.ts'
import { citableBlocksIn } from '../review/carryBlockIds.ts'
import type { WikiIndex } from '../wikiIndex.ts'
import { createExcerptPage, type NewBookPage } from './bookPages.ts'
import { changePageForUser } from './pageWrites.ts'

/**
 * The marker before a translation. It is part of the page format, and so the same in every language of the interface.
 */
const TRANSLATION_MARKER = '译：'

export interface Excerpt {
  text: string
  translation?: string | undefined
  position?: ReaderPosition | undefined
}

export interface SavedExcerpt {
  rel: string
  /** The id of the last of the new blocks. */
  blockId: string
  blockIds: readonly string[]
}

/**
 * Appends the excerpt, and makes the source's page when `index` knows none. Until the index has that page, a second
 * call would make another.
 */
export async function appendExcerpt(
  root: string,
  index: WikiIndex,
  { excerpt, ...book }: NewBookPage & { excerpt: Excerpt },
): Promise<SavedExcerpt> {
  const known = index.bookIdToExcerpts.get(book.bookId)?.find((rel) => index.byRel.has(rel))
  const rel = known ?? (await createExcerptPage(root, book))

  const paragraphs = excerptParagraphs(excerpt.text)
  const last = `${paragraphs.pop() ?? ''} ${bookCitationText(book.bookId, excerpt.position)}`.trimStart()
  const blockId = newBlockId()
  const blockIds = [...paragraphs.map(newBlockId), blockId]
  const blocks = [...paragraphs, last].map((paragraph, at) => citableText(paragraph, blockIds[at] ?? ''))
  const translation = oneLine(excerpt.translation ?? '')
  if (translation) blocks.push(TRANSLATION_MARKER + translation)

  await changePageForUser(root, rel, (page) => `${[page.trimEnd(), ...blocks].join('\n\n')}\n`)
  return { rel, blockId, blockIds }
}

/**
 * Returns the paragraph so that it can be cited. Quoted code or markup may begin with what opens a block, which would
 * hide its citation and all that follows it.
 */
function citableText(paragraph: string, blockId: string): string {
  const text = `${paragraph} ^${blockId}`
  const blocks = markdownToDoc(text).content ?? []
  return blocks.flatMap(citableBlocksIn).some(({ attrs }) => attrs?.blockId === blockId) ? text : `\\${text}`
}

/** Returns one paragraph for each line with words. */
function excerptParagraphs(text: string): string[] {
  return text
    .split(/[\r\n]/)
    .map(oneLine)
    .filter(Boolean)
}

function oneLine(text: string): string {
  const lines = text.split(/[\r\n]/).map((line) => line.trim())
  return stripBlockId(
    lines
      .join(' ')
      .replace(/[ \t]+/g, ' ')
      .trim(),
  )
}
