// Lets one half of a split paragraph keep the block id that other pages cite. Enter gives both halves the paragraph's
// attributes, and a citation would show the wrong words.

import { Extension } from '@tiptap/core'
import { Plugin, Selection } from '@tiptap/pm/state'

export const splitBlockIds = Extension.create({
  name: 'splitBlockIds',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { doc, selection, tr }) {
        const { $from } = selection
        const { blockId } = $from.parent.attrs
        if (!blockId || !transactions.some(({ docChanged }) => docChanged)) return null
        // After a split the caret is in the second half.
        const first = Selection.findFrom(doc.resolve($from.before()), -1, true)?.$from
        if (!first || first.parent.attrs.blockId !== blockId) return null
        const half = first.parent.childCount > 0 ? $from : first
        return tr.setNodeAttribute(half.before(), 'blockId', null)
      },
    }),
  ],
})
