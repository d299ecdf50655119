// Typing the other kind of list marker at the start of a list item switches that item between bulleted and numbered.

import { Extension, InputRule } from '@tiptap/core'
import type { Attrs } from '@tiptap/pm/model'
import { canJoin } from '@tiptap/pm/transform'

type ListName = 'bulletList' | 'orderedList'

export const listTypeInputRules = Extension.create({
  name: 'listTypeInputRules',
  // These rules come before the lists' own, which would begin a list inside the item.
  priority: 200,
  addInputRules: () => [
    switchRule(/^\s*[-+*] $/, 'orderedList', 'bulletList', () => null),
    switchRule(/^(\d+)\. $/, 'bulletList', 'orderedList', (match) => ({ start: Number(match[1]) })),
  ],
})

function switchRule(find: RegExp, from: ListName, to: ListName, attrsOf: (match: string[]) => Attrs | null): InputRule {
  return new InputRule({
    find,
    handler({ state: { tr, schema }, range, match }) {
      const $marker = tr.doc.resolve(range.from)
      const opensItem = $marker.depth >= 3 && $marker.parentOffset === 0 && $marker.index(-1) === 0
      if (!opensItem || $marker.parent.type.name !== 'paragraph' || $marker.node(-2).type.name !== from) return null

      tr.delete(range.from, range.to)
      const $item = tr.doc.resolve($marker.before(-1))
      const itemSize = $item.nodeAfter?.nodeSize ?? 0
      const isFirst = $item.index() === 0
      if ($item.index() < $item.parent.childCount - 1) tr.split($item.pos + itemSize)
      if (!isFirst) tr.split($item.pos)

      // The item now stands in a list of its own.
      const listStart = isFirst ? $item.before() : $item.pos + 1
      tr.setNodeMarkup(listStart, schema.nodes[to], attrsOf(match) ?? {})
      for (const edge of [listStart + itemSize + 2, listStart]) {
        const { nodeBefore, nodeAfter } = tr.doc.resolve(edge)
        if (nodeBefore?.type === nodeAfter?.type && canJoin(tr.doc, edge)) tr.join(edge)
      }
    },
  })
}
