// Deletions in the editor happen at once and offer Undo in a notice.

import type { ChainedCommands, Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { showUndoNotice } from '../widgets/undoNotice.ts'

export function deleteWithUndo(
  editor: Editor,
  message: string,
  steps: (chain: ChainedCommands) => ChainedCommands,
): boolean {
  // The deletion is a step of its own in the history: Undo must not take back the words typed just before.
  const chain = editor
    .chain()
    .focus()
    .command(({ tr }) => Boolean(closeHistory(tr)))
  if (!steps(chain).run()) return false
  showUndoNotice({ message, undo: () => editor.isDestroyed || editor.chain().focus().undo().run() })
  return true
}
