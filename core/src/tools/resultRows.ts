// A call with several targets answers one row for each. One that fails does not stop the others.

import { messageOf } from '../messageOf.ts'

export const RESULT_ROWS_MAX = 30

export interface FailedRow {
  status: 'failed'
  reason: string
}

export function failure(error: unknown): FailedRow {
  return { status: 'failed', reason: messageOf(error) }
}

/** The first rows and every later one that failed: the model has to act on those. */
export function capResultRows<Row extends { status: string }>(rows: readonly Row[]): Row[] {
  return rows.filter(({ status }, at) => at < RESULT_ROWS_MAX || status === 'failed')
}

export function countStatus<Row extends { status: string }>(rows: readonly Row[], status: Row['status']): number {
  return rows.filter((row) => row.status === status).length
}

/** A note made of the sentences that apply. */
export function joinNotes(...notes: ReadonlyArray<string | false | undefined>): string {
  return notes.filter(Boolean).join(' ')
}
