// The arrow keys select a link, a formula or a module on their way through the text, and the next letter would replace
// it. What is typed then goes behind it instead: only Backspace, Delete and a paste take such a node away.

import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { isComposing } from '../../widgets/keyEvents.ts'
import { isCaretBlock } from '../tables/blockCaret.ts'

export const typeBesideNode = Extension.create({
  name: 'typeBesideNode',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown(view, event) {
          const { tr } = view.state
          if (beginsText(event) && leaveNode(tr)) view.dispatch(tr.scrollIntoView())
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
function leaveNode(tr: Transaction): boolean {
  const { selection, doc } = tr
  const { paragraph } = doc.type.schema.nodes
  if (!(selection instanceof NodeSelection) || !paragraph) return false
  const { node, $to } = selection
  if (!node.isInline) {
    if (!isCaretBlock(node) || !$to.parent.canReplaceWith($to.index(), $to.index(), paragraph)) return false
    tr.insert($to.pos, paragraph.create())
  }
  tr.setSelection(Selection.near(tr.doc.resolve($to.pos)))
  return true
}
