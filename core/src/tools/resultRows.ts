// The result rows of a call with several targets. If one target fails, the others are still handled.

import { messageOf } from '../messageOf.ts'

export const RESULT_ROWS_MAX = 30

export interface FailedRow {
  status: 'failed'
  reason: string
}

export function failure(error: unknown): FailedRow {
  return { status: 'failed', reason: messageOf(error) }
}

/** Returns the first rows, and all later ones that failed, since the model must react to those. */
export function capResultRows<Row extends { status: string }>(rows: readonly Row[]): Row[] {
  return rows.filter(({ status }, at) => at < RESULT_ROWS_MAX || status === 'failed')
}

export function countStatus<Row extends { status: string }>(rows: readonly Row[], status: Row['status']): number {
  return rows.filter((row) => row.status === status).length
}

/** Joins the sentences that apply into a note. */
export function joinNotes(...notes: ReadonlyArray<string | false | undefined>): string {
  return notes.filter(Boolean).join(' ')
}
