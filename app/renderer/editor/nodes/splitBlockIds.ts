// Lets one half of a split paragraph keep the block id that other pages cite. Enter gives both halves the paragraph's
// attributes, and a citation would show the wrong words.

import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, type Transaction } from '@tiptap/pm/state'

export const splitBlockIds = Extension.create({
  name: 'splitBlockIds',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _before, { doc, tr }) {
        const range = changedRange(transactions.filter((done) => done.getMeta('addToHistory') !== false))
        if (!range) return null
        const holders: Array<{ node: Node; position: number }> = []
        doc.nodesBetween(Math.max(range.from - 1, 0), Math.min(range.to + 1, doc.content.size), (node, position) => {
          if (node.attrs.blockId) holders.push({ node, position })
        })
        for (const halves of Map.groupBy(holders, ({ node }) => node.attrs.blockId).values()) {
          const keeper = halves.find(({ node }) => hasWords(node)) ?? halves[0]
          for (const half of halves) if (half !== keeper) tr.setNodeAttribute(half.position, 'blockId', null)
        }
        return tr.docChanged ? tr : null
      },
    }),
  ],
})

/** Returns the range from the first to the last change, in the document as it is now. */
function changedRange(transactions: readonly Transaction[]): { from: number; to: number } | null {
  let range: { from: number; to: number } | null = null
  for (const map of transactions.flatMap(({ mapping }) => mapping.maps)) {
    if (range) range = { from: map.map(range.from, -1), to: map.map(range.to, 1) }
    map.forEach((_oldFrom, _oldTo, from, to) => {
      range = { from: Math.min(range?.from ?? from, from), to: Math.max(range?.to ?? to, to) }
    })
  }
  return range
}

function hasWords({ textContent, children }: Node): boolean {
  return textContent.trim() !== '' || children.some(({ isText }) => !isText)
}
