// The changes of a page that the user has not reviewed yet: the difference between its snapshot and its text. Only a
// page that the user has edited has any; one that is wholly the assistant's is simply read.

import type { WikiPageType } from '../wikiIndex.ts'
import type { ReviewChange } from './blockChanges.ts'
import { isReviewablePageType, type PageReviewMark, type ReviewState } from './pageState.ts'
import { reviewChangesBetween } from './reviewModel.ts'

/** Leaves out changes of the header: a new status, topic or list of sources is nothing to review. */
export function pendingChanges(state: ReviewState | null | undefined, content: string): ReviewChange[] {
  if (!state?.editedByUser || state.reviewSnapshot === null || state.reviewSnapshot === content) return []
  return reviewChangesBetween(state.reviewSnapshot, content).filter(({ isFrontmatter }) => !isFrontmatter)
}

export function reviewStateOf(state: ReviewState | null | undefined, content: string): PageReviewMark {
  return pendingChanges(state, content).length > 0 ? 'dirty' : 'clean'
}

/** Leaves out the pages that are not reviewed: excerpts, and those that the user never edited. */
export function reviewStatesFor(
  pages: ReadonlyArray<{ rel: string; type: WikiPageType | null; text: string }>,
  states: ReadonlyMap<string, ReviewState>,
): Map<string, PageReviewMark> {
  const reviewed = pages.filter(({ rel, type }) => isReviewablePageType(type) && states.get(rel)?.editedByUser)
  return new Map(reviewed.map(({ rel, text }) => [rel, reviewStateOf(states.get(rel), text)]))
}
