// The arrow keys select a link, a formula or a module on their way through the text, and Backspace the table above. The
// next letter would replace it. What is typed or pasted goes behind it instead.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, Selection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isComposing } from '../../widgets/keyEvents.ts'
import { isCaretBlock } from '../tables/blockCaret.ts'
import { tableSelectionInfo } from '../tables/tableSelection.ts'

export const typeBesideNode = Extension.create({
  name: 'typeBesideNode',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        // The key, or what is pasted, goes on to the new place.
        handleKeyDown(view, event) {
          if (beginsText(event, view.state)) leaveNode(view)
          return false
        },
        handleDOMEvents: {
          paste(view, { clipboardData }) {
            // Only copied cells are pasted over selected ones: a word would be put into each of them.
            const hasCells = /<t[dh]\b/i.test(clipboardData?.getData('text/html') ?? '')
            if (view.editable && (view.state.selection instanceof NodeSelection || !hasCells)) leaveNode(view)
            return false
          },
        },
      },
    }),
  ],
})

function beginsText(event: KeyboardEvent, { selection }: EditorState): boolean {
  const { key, ctrlKey, altKey, metaKey, shiftKey } = event
  if (isComposing(event) || key === 'Dead') return true
  // Enter alone makes a new line below a block by itself.
  const isInline = selection instanceof NodeSelection && selection.node.isInline
  if (key === 'Enter') return isInline || shiftKey || ctrlKey || metaKey
  // Control and Alt together are the key for further signs on many keyboards.
  return key.length === 1 && !metaKey && (!ctrlKey || altKey)
}

/** Puts the caret behind the selected node: on the same line, or on a new line below a block. */
function leaveNode(view: EditorView): void {
  const { state } = view
  const selected = selectedNode(state)
  const { paragraph } = state.schema.nodes
  if (!selected || !paragraph) return
  const { node, end } = selected
  const { tr } = state
  if (!node.isInline) {
    const $end = state.doc.resolve(end)
    if (!isCaretBlock(node) || !$end.parent.canReplaceWith($end.index(), $end.index(), paragraph)) return
    tr.insert(end, paragraph.create())
  }
  view.dispatch(tr.setSelection(Selection.near(tr.doc.resolve(end))).scrollIntoView())
}

/** Returns the selected node and where it ends. A table is selected by its cells. */
function selectedNode(state: EditorState): { node: Node; end: number } | null {
  const table = tableSelectionInfo(state)
  if (table?.mode === 'table') return { node: table.node, end: table.pos + table.node.nodeSize }
  const { selection } = state
  return selection instanceof NodeSelection ? { node: selection.node, end: selection.to } : null
}
