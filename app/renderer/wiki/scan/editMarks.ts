// Records who edited the pages that were read for the index, and finds out which have changes to review. Lists and tabs
// show both as marks.

import { inPageQueue } from '../changePage.ts'
import { attributeAiEdits, type PageText } from '../review/attribution.ts'
import { type PageAttribution, type PageReviewMark, readReviewStates, wasRecordedSince } from '../review/pageState.ts'
import { reviewStatesFor } from '../review/pendingChanges.ts'
import { pageTypeOfRel, type WikiIndex } from '../wikiIndex.ts'

/**
 * The number of pages in one step. Each is hashed and may be compared with its snapshot: more at once would make a
 * pause, or hold up a save.
 */
const PAGES_AT_ONCE = 50

export interface EditMarks {
  attribution: ReadonlyMap<string, PageAttribution>
  /** The marks of the reviewable pages that the user has edited. */
  reviewStates: ReadonlyMap<string, PageReviewMark>
}

/**
 * Returns the marks of these pages. `readAt` is when the reading of their texts began, by `performance.now`. A page
 * that the application has written or reviewed since then is left out: its outdated text would pass for the
 * assistant's.
 */
export async function findEditMarks(root: string, pages: readonly PageText[], readAt: number): Promise<EditMarks> {
  const isCurrent = (rel: string) => !wasRecordedSince(root, rel, readAt)
  const attribution: Array<[string, PageAttribution]> = []
  const reviewStates: Array<[string, PageReviewMark]> = []
  for (let start = 0; start < pages.length; start += PAGES_AT_ONCE) {
    const portion = pages.slice(start, start + PAGES_AT_ONCE)
    // A write is recorded only after its file has changed, though in the same turn of the page's queue.
    await Promise.all(portion.map(({ rel }) => inPageQueue(root, rel, () => {})))
    const current = portion
      .filter(({ rel }) => isCurrent(rel))
      .map((page) => ({ ...page, type: pageTypeOfRel(page.rel) }))
    const editors = await attributeAiEdits(root, current)
    attribution.push(...editors)
    const usersPages = [...editors.keys()].filter((rel) => editors.get(rel)?.user)
    if (usersPages.length > 0) reviewStates.push(...reviewStatesFor(current, await readReviewStates(root, usersPages)))
  }
  // Marks that were recorded since are left out: a page's open view sets its mark itself, and is more up to date.
  return { attribution: new Map(attribution), reviewStates: new Map(reviewStates.filter(([rel]) => isCurrent(rel))) }
}

/**
 * Adds the found marks to the shown ones. A map in which nothing changes stays the same object, here and below: every
 * open view draws from them.
 */
export function withFoundMarks(shown: EditMarks, found: EditMarks): EditMarks {
  return {
    attribution: merged(shown.attribution, found.attribution, (a, b) => a?.user === b.user && a.ai === b.ai),
    reviewStates: merged(shown.reviewStates, found.reviewStates, Object.is),
  }
}

/**
 * Returns the marks of the pages that still exist. A file that no index lists is marked by its own view, and keeps that
 * mark.
 */
export function marksOfPagesIn({ byRel }: WikiIndex, { attribution, reviewStates }: EditMarks): EditMarks {
  const stays = (rel: string) => byRel.has(rel) || pageTypeOfRel(rel) === null
  function kept<Mark>(marks: ReadonlyMap<string, Mark>): ReadonlyMap<string, Mark> {
    return marks.keys().every(stays) ? marks : new Map([...marks].filter(([rel]) => stays(rel)))
  }
  return { attribution: kept(attribution), reviewStates: kept(reviewStates) }
}

function merged<Mark>(
  shown: ReadonlyMap<string, Mark>,
  found: ReadonlyMap<string, Mark>,
  isSame: (shown: Mark | undefined, found: Mark) => boolean,
): ReadonlyMap<string, Mark> {
  return found.entries().every(([rel, mark]) => isSame(shown.get(rel), mark)) ? shown : new Map([...shown, ...found])
}
