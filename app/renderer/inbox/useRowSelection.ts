// The selected rows of a list of items or feeds.

import { useState } from 'react'
import { toggleRowSelection } from '../feeds/streamItems.ts'

export interface RowSelection {
  /** May hold rows that are no longer listed. */
  selected: ReadonlySet<string>
  clear(): void
  /** Returns the handler for one row. The ids must stand in the order shown, as they must for `toggleAllIn`. */
  toggleIn(orderedIds: readonly string[]): (id: string, isShiftHeld: boolean) => void
  toggleAllIn(orderedIds: readonly string[]): () => void
}

interface Selection {
  ids: ReadonlySet<string>
  /** The row toggled last, from which Shift selects a range. */
  anchorId: string | null
}

const NOTHING: Selection = { ids: new Set(), anchorId: null }

/** The selection is emptied whenever `listKey` changes: pass what filters the list. The functions stay the same. */
export function useRowSelection(listKey?: unknown): RowSelection {
  const [selection, setSelection] = useState(NOTHING)
  const [selectedUnder, setSelectedUnder] = useState(listKey)
  if (selectedUnder !== listKey) {
    setSelectedUnder(listKey)
    setSelection(NOTHING)
  }

  const [actions] = useState(
    (): Omit<RowSelection, 'selected'> => ({
      clear: () => setSelection(NOTHING),
      toggleIn: (orderedIds) => (id, isShiftHeld) =>
        setSelection(({ ids, anchorId }) => ({
          ids: toggleRowSelection(orderedIds, ids, id, isShiftHeld, anchorId),
          anchorId: id,
        })),
      toggleAllIn: (orderedIds) => () =>
        setSelection(({ ids }) =>
          orderedIds.every((id) => ids.has(id)) ? NOTHING : { ids: new Set(orderedIds), anchorId: null },
        ),
    }),
  )
  return { selected: selection.ids, ...actions }
}
