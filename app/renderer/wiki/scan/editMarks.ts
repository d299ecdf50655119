// After pages were read for the index: records who edited them, and finds out which have changes to review. Lists and
// tabs show both as marks.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { inPageQueue } from '../changePage.ts'
import { attributeAiEditOf, attributeAiEdits, type PageText } from '../review/attribution.ts'
import {
  isReviewablePageType,
  type PageAttribution,
  type PageReviewMark,
  readReviewStates,
  wasRecordedSince,
} from '../review/pageState.ts'
import { reviewStatesFor } from '../review/pendingChanges.ts'
import { pageTypeOfRel, type WikiIndex } from '../wikiIndex.ts'

/** Each snapshot is a whole page, and may have to be compared: this many make no pause that the user feels. */
const SNAPSHOTS_AT_ONCE = 100

export interface EditMarks {
  attribution: ReadonlyMap<string, PageAttribution>
  /** Of the reviewable pages that the user has edited. */
  reviewStates: ReadonlyMap<string, PageReviewMark>
}

export interface EditMarksPorts {
  marks(): EditMarks
  setMarks(marks: Partial<EditMarks>): void
}

/** `readAt` is when the reading of the texts began, by `performance.now`. */
export function trackEditMarks(root: string, ports: EditMarksPorts) {
  const inTurn = serialQueue()

  /** A text that the application's own write has overtaken would pass for the assistant's. */
  function stillTrue(pages: readonly PageText[], readAt: number): PageText[] {
    return pages.filter(({ rel }) => !wasRecordedSince(root, rel, readAt))
  }

  /** A write is recorded in the same turn of its page's queue, but after the file has changed. */
  async function runningWrites(pages: readonly PageText[]): Promise<void> {
    await Promise.all(pages.map(({ rel }) => inPageQueue(root, rel, () => {})))
  }

  function showAttribution(found: ReadonlyMap<string, PageAttribution>): void {
    const { attribution } = ports.marks()
    const changed = [...found].filter(([rel, { user, ai }]) => {
      const shown = attribution.get(rel)
      return shown?.user !== user || shown.ai !== ai
    })
    if (changed.length > 0) ports.setMarks({ attribution: new Map([...attribution, ...changed]) })
  }

  async function showReviewStates(pages: readonly PageText[], readAt: number): Promise<void> {
    const { attribution } = ports.marks()
    const reviewed = pages.filter(({ rel }) => isReviewablePageType(pageTypeOfRel(rel)) && attribution.get(rel)?.user)
    const found: Array<[string, PageReviewMark]> = []
    for (let start = 0; start < reviewed.length; start += SNAPSHOTS_AT_ONCE) {
      const portion = reviewed.slice(start, start + SNAPSHOTS_AT_ONCE)
      const states = await readReviewStates(
        root,
        portion.map(({ rel }) => rel),
      )
      found.push(
        ...reviewStatesFor(
          portion.map((page) => ({ ...page, type: pageTypeOfRel(page.rel) })),
          states,
        ),
      )
    }
    const { reviewStates } = ports.marks()
    const changed = found.filter(
      ([rel, mark]) => reviewStates.get(rel) !== mark && !wasRecordedSince(root, rel, readAt),
    )
    if (changed.length > 0) ports.setMarks({ reviewStates: new Map([...reviewStates, ...changed]) })
  }

  function dropReviewStatesOutside(index: WikiIndex): void {
    const { reviewStates } = ports.marks()
    const kept = [...reviewStates].filter(([rel]) => index.byRel.has(rel))
    if (kept.length < reviewStates.size) ports.setMarks({ reviewStates: new Map(kept) })
  }

  return {
    /** `pages` are those that the scan has read anew; the marks of the others still hold. */
    afterScan(index: WikiIndex, pages: readonly PageText[], readAt: number): Promise<void> {
      dropReviewStatesOutside(index)
      return inTurn(async () => {
        if (pages.length === 0) return
        await runningWrites(pages)
        showAttribution(await attributeAiEdits(root, stillTrue(pages, readAt)))
        await showReviewStates(pages, readAt)
      })
    },
    afterPageRead(page: PageText, readAt: number): Promise<void> {
      return inTurn(async () => {
        await runningWrites([page])
        if (wasRecordedSince(root, page.rel, readAt)) return
        showAttribution(await attributeAiEditOf(root, page))
        await showReviewStates([page], readAt)
      })
    },
  }
}
