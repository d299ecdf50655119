// A list of the store that mirrors a table. Feeds are fetched and lists are loaded in the background while the user
// works, so a load must neither take back what changed while it was on its way nor make unchanged rows draw again.

import { isSameList } from '@quillmere/core/isSameList.ts'
import { singleFlight } from '@quillmere/core/singleFlight.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'

/** May be applied to rows that have the change already, and must then leave them as they are. */
type Change<Row> = (rows: readonly Row[]) => readonly Row[]

/** Called after a failed write, whose change has been taken back. Without it, a notice tells the user. */
export type OnWriteFailure = (error: unknown) => void

export interface LoadedList<Row> {
  load(): Promise<void>
  change(change: Change<Row>): void
  patch(ids: Iterable<string>, fields: Partial<Row>): void
  /** Sets the field at once, then writes. After a failure, restores the rows, reports it and returns false. */
  setOptimistically<Field extends keyof Row>(
    ids: readonly string[],
    field: Field,
    value: Row[Field],
    write: () => Promise<void>,
    onFailure?: OnWriteFailure,
  ): Promise<boolean>
}

export function loadedList<Row extends { id: string }>(
  read: () => Promise<Row[]>,
  current: () => readonly Row[],
  show: (rows: readonly Row[]) => void,
): LoadedList<Row> {
  let changesDuringLoad: Array<Change<Row>> | null = null

  const load = singleFlight(async () => {
    const changes: Array<Change<Row>> = []
    changesDuringLoad = changes
    try {
      const stored: readonly Row[] = await read()
      const changed = changes.reduce((rows, change) => change(rows), stored)
      show(reuseUnchanged(changed, current()))
    } finally {
      changesDuringLoad = null
    }
  })

  function change(change: Change<Row>): void {
    changesDuringLoad?.push(change)
    show(change(current()))
  }

  function patch(ids: Iterable<string>, fields: Partial<Row>): void {
    const chosen = new Set(ids)
    change((rows) => rows.map((row) => (chosen.has(row.id) ? { ...row, ...fields } : row)))
  }

  return {
    load,
    change,
    patch,
    async setOptimistically(ids, field, value, write, onFailure = toastWriteFailure) {
      if (ids.length === 0) return true
      const chosen = new Set(ids)
      const before = new Map(current().flatMap((row) => (chosen.has(row.id) ? [[row.id, row[field]] as const] : [])))
      change((rows) => rows.map((row) => (before.has(row.id) ? { ...row, [field]: value } : row)))
      try {
        await write()
        return true
      } catch (error) {
        change((rows) => rows.map((row) => (before.has(row.id) ? { ...row, [field]: before.get(row.id) } : row)))
        onFailure(error)
        return false
      }
    },
  }
}

export function toastWriteFailure(error: unknown): void {
  toast.error(
    error instanceof Error
      ? i18n.t('feeds:errors.writeFailedWithReason', { reason: error.message })
      : i18n.t('feeds:errors.writeFailed'),
  )
}

/** Replaces loaded rows by the equal ones that are shown, and returns the shown list itself when all are equal. */
function reuseUnchanged<Row extends { id: string }>(loaded: readonly Row[], shown: readonly Row[]): readonly Row[] {
  const shownById = new Map(shown.map((row) => [row.id, row]))
  const rows = loaded.map((row) => {
    const known = shownById.get(row.id)
    return known && (Object.keys(row) as Array<keyof Row>).every((key) => row[key] === known[key]) ? known : row
  })
  return isSameList(rows, shown) ? shown : rows
}
