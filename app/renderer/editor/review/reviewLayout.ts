// Whether a review has room for its notes beside the text, and where each note then stands.

import type { CSSProperties } from 'react'

export const REVIEW_BODY_MIN_WIDTH = 480
export const REVIEW_NOTES_WIDTH = 212
export const REVIEW_COLUMN_GAP = 24
/** The notes may reach this far into the margin of the page. */
export const REVIEW_WIDTH_SLACK = 32
export const REVIEW_CARD_GAP = 8
/** The width of the column for the dots, which stand for the notes where these have no room. */
export const REVIEW_DOTS_WIDTH = 28
export const REVIEW_DOTS_GAP = 12

/** A width of 0 has not been measured yet. */
export function hasRoomForNotes(width: number): boolean {
  return width === 0 || width >= REVIEW_BODY_MIN_WIDTH + REVIEW_COLUMN_GAP + REVIEW_NOTES_WIDTH - REVIEW_WIDTH_SLACK
}

/** Keeps the right side of the editor's column free for the notes or their dots. */
export function liveReviewColumnStyle(side: boolean): CSSProperties {
  return side
    ? { maxWidth: 'none', marginRight: -REVIEW_WIDTH_SLACK, paddingRight: REVIEW_NOTES_WIDTH + REVIEW_COLUMN_GAP }
    : { maxWidth: 'none', paddingRight: REVIEW_DOTS_WIDTH + REVIEW_DOTS_GAP }
}

export interface NotePlace {
  /** The top of the changed block; null when it is not drawn. */
  blockTop: number | null
  height: number
}

/**
 * Each note stands level with its block. Cards (`stacked`) move down where they would overlap each other or what ends
 * at `floor`; dots stay.
 */
export function noteTops(notes: readonly NotePlace[], floor: number, stacked: boolean): number[] {
  return notes.map(({ blockTop, height }) => {
    const top = Math.round(stacked ? Math.max(blockTop ?? floor, floor) : (blockTop ?? floor))
    floor = top + height + REVIEW_CARD_GAP
    return top
  })
}

/**
 * Makes keys that are unique within one list. Neither an index nor a change's id will do as a key: both shift when a
 * change above is settled, and everything below would be mounted anew.
 */
export function uniqueKeys(): (identity: string) => string {
  const counts = new Map<string, number>()
  return (identity) => {
    const count = counts.get(identity) ?? 0
    counts.set(identity, count + 1)
    return `${count} ${identity}`
  }
}
