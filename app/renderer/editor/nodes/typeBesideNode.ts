// The arrow keys select a link, a formula or a module on their way through the text, and Backspace the table above. The
// next letter would replace it. What is typed goes behind it instead: only Backspace, Delete and a paste take it away.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { isComposing } from '../../widgets/keyEvents.ts'
import { isCaretBlock } from '../tables/blockCaret.ts'
import { tableSelectionInfo } from '../tables/tableSelection.ts'

export const typeBesideNode = Extension.create({
  name: 'typeBesideNode',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, event) {
          const { tr } = view.state
          if (beginsText(event) && leaveNode(view.state, tr)) view.dispatch(tr.scrollIntoView())
          // The key itself goes on to the new place.
          return false
        },
      },
    }),
  ],
})

function beginsText(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey } = event
  if (isComposing(event) || key === 'Dead') return true
  // Control and Alt together are the key for further signs on many keyboards.
  return key.length === 1 && !metaKey && (!ctrlKey || altKey)
}

/** Puts the caret behind the selected node: on the same line, or on a new line below a block. */
function leaveNode(state: EditorState, tr: Transaction): boolean {
  const selected = selectedNode(state)
  const { paragraph } = state.schema.nodes
  if (!selected || !paragraph) return false
  const { node, end } = selected
  if (!node.isInline) {
    const $end = state.doc.resolve(end)
    if (!isCaretBlock(node) || !$end.parent.canReplaceWith($end.index(), $end.index(), paragraph)) return false
    tr.insert(end, paragraph.create())
  }
  tr.setSelection(Selection.near(tr.doc.resolve(end)))
  return true
}

/** Returns the selected node and where it ends. A table is selected by its cells. */
function selectedNode(state: EditorState): { node: Node; end: number } | null {
  const table = tableSelectionInfo(state)
  if (table?.mode === 'table') return { node: table.node, end: table.pos + table.node.nodeSize }
  const { selection } = state
  return selection instanceof NodeSelection ? { node: selection.node, end: selection.to } : null
}
