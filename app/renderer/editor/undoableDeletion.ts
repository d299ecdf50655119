// Deletions in the editor happen at once and offer Undo in a notice.

import type { ChainedCommands, Editor, EditorEvents } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { toast } from 'sonner'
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
  const notice = showUndoNotice({ message, undo: () => editor.isDestroyed || editor.chain().focus().undo().run() })
  // Undo takes back the last step of the history, which is the deletion only until the next one.
  function dismissAtNextStep({ transaction }: EditorEvents['update']): void {
    if (transaction.getMeta('addToHistory') === false) return
    editor.off('update', dismissAtNextStep)
    toast.dismiss(notice)
  }
  editor.on('update', dismissAtNextStep)
  editor.on('destroy', () => toast.dismiss(notice))
  return true
}
