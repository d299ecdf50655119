// Which rows are selected. The ids stand in the order in which they were selected.

import { rowsBetween } from '../widgets/rowsBetween.ts'

export interface Selection {
  readonly ids: ReadonlySet<string>
  /** The row chosen last by itself: a range reaches from it. */
  readonly anchor: string | null
  /** The selection without the range: rows return to this state when the range becomes shorter. */
  readonly withoutRange: ReadonlySet<string>
}

export const NOTHING_SELECTED: Selection = selectionOf([])

export function toggleRow(selection: Selection, id: string): Selection {
  const ids = new Set(selection.ids)
  if (!ids.delete(id)) ids.add(id)
  return { ids, anchor: id, withoutRange: ids }
}

/** Gives every row from the anchor to this one the state that the anchor has. */
export function extendTo(selection: Selection, id: string, shown: readonly string[]): Selection {
  const { anchor, withoutRange } = selection
  const range = rowsBetween(shown, anchor, id)
  if (anchor === null || range === null) return toggleRow(selection, id)
  const ids = new Set(withoutRange)
  for (const row of range) {
    if (withoutRange.has(anchor)) ids.add(row)
    else ids.delete(row)
  }
  return { ids, anchor, withoutRange }
}

/** Clears everything when all shown rows are selected; otherwise selects these and no others. */
export function toggleAll({ ids }: Selection, shown: readonly string[]): Selection {
  return shown.every((id) => ids.has(id)) ? NOTHING_SELECTED : selectionOf(shown)
}

function selectionOf(rows: readonly string[]): Selection {
  const ids = new Set(rows)
  return { ids, anchor: null, withoutRange: ids }
}
