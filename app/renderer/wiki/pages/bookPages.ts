// Pages that belong to one source and are named after it: its excerpt page, and the older source page.

import { EXCERPTS_DIR, LEGACY_SOURCES_DIR } from '@quillmere/core/wiki/folders.ts'
import { i18n } from '../../i18n/index.ts'
import { titleOfRel } from '../paths.ts'
import { seedWiki } from '../wikiService.ts'
import { formatDay } from './pageDates.ts'
import { bookPageFileName } from './pageNames.ts'
import { createPageUnderFreeName, type NewPage, type NewPageAttribution } from './pageWrites.ts'

export interface NewBookPage {
  bookId: string
  /**
   * May be any text: characters that a file name can't hold are cleaned out, and a title that
   * leaves nothing gets the untitled name.
   */
  bookTitle: string
  /** The titles of all pages, in whatever folder. */
  takenTitles: readonly string[]
}

/** Creates the source's excerpt page, and returns its path. */
export function createExcerptPage(root: string, { bookId, bookTitle, takenTitles }: NewBookPage): Promise<string> {
  // No attribution is passed, so `createPage` marks the page as the user's.
  return createUniquePage(root, EXCERPTS_DIR, {
    bookTitle,
    takenTitles,
    content: excerptPageContent(bookId),
    failureMessage: i18n.t('topics:errors.createExcerptFailed'),
  })
}

/**
 * An `attribution` of 'none' travels in `page` down to `createPage`, which then leaves the new
 * page unmarked.
 */
export function createLegacySourcePage(
  root: string,
  { bookId, body = '', ...page }: NewBookPage & { body?: string; attribution?: NewPageAttribution | undefined },
): Promise<string> {
  return createUniquePage(root, LEGACY_SOURCES_DIR, {
    ...page,
    content: excerptPageContent(bookId) + body,
    failureMessage: i18n.t('topics:errors.createPageFailed'),
  })
}

export async function createUniquePage(
  root: string,
  folder: string,
  { bookTitle, takenTitles, ...page }: Omit<NewBookPage, 'bookId'> & NewPage & { failureMessage: string },
): Promise<string> {
  // Called anew for each attempt. Paths that failed count as taken, so after "B" has failed the
  // next try is "B 2", or "B 3" when the caller's titles hold "b 2".
  const freeRel = (failedRels: readonly string[]) =>
    `${folder}/${bookPageFileName(bookTitle, [...takenTitles, ...failedRels.map(titleOfRel)])}.md`
  await seedWiki(root)
  return createPageUnderFreeName(root, freeRel, page)
}

/**
 * The header ends with an empty line, so that a body can be appended as it is.
 */
export function excerptPageContent(bookId: string, date = new Date()): string {
  return `---\ncreated_at: ${formatDay(date)}\nbook_id: ${bookId}\n---\n\n`
}
