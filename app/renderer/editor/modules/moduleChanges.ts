// Writes into a module's node. Each attribute is a step of its own: replacing the whole node would let the undo of a
// new width bring an old state back with it.
import type { ModuleAttrs, ModuleState } from '@quillmere/core/wikiModuleSpec.ts'
import type { Editor } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'

const MODULE_STATE_META = 'moduleState'

export function changeModuleAttrs(editor: Editor, position: number | undefined, change: Partial<ModuleAttrs>): void {
  if (position === undefined || editor.isDestroyed) return
  const { tr } = editor.state
  for (const [name, value] of Object.entries(change)) tr.setNodeAttribute(position, name, value)
  editor.view.dispatch(tr)
}

/**
 * Sets a module's state. A module may do that on a timer while the user writes, so Undo skips this change and the
 * typing goes on.
 */
export function changeModuleState(editor: Editor, position: number | undefined, state: ModuleState): void {
  if (position === undefined || editor.isDestroyed) return
  const { tr, storedMarks } = editor.state
  tr.setNodeAttribute(position, 'state', state).setMeta('addToHistory', false).setMeta(MODULE_STATE_META, true)
  // Any step drops the marks that were switched on for the next key.
  if (storedMarks) tr.setStoredMarks(storedMarks)
  editor.view.dispatch(tr)
}

export const isModuleStateChange = (transaction: Transaction): boolean =>
  transaction.getMeta(MODULE_STATE_META) === true
