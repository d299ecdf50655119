// The empty line that the caret gets where another writer has removed its paragraph. Nobody wrote that line, so it goes
// again when the user writes somewhere else.

import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'

/** Where the line begins; null without one, and once it has words. */
const caretLineKey = new PluginKey<number | null>('caretLine')

/** Tells that the caret stands in a line that was made for it. */
export function noteCaretLine(tr: Transaction): void {
  const { $head } = tr.selection
  const isItem = $head.node(-1).type.name.endsWith('Item')
  tr.setMeta(caretLineKey, $head.before(isItem ? -1 : undefined))
}

export const caretLine = Extension.create({
  name: 'caretLine',
  addProseMirrorPlugins: () => [
    new Plugin<number | null>({
      key: caretLineKey,
      state: {
        init: () => null,
        apply(tr, position) {
          const noted: number | undefined = tr.getMeta(caretLineKey)
          if (noted !== undefined) return noted
          if (position === null || !tr.docChanged) return position
          const { pos, deletedAfter } = tr.mapping.mapResult(position)
          return !deletedAfter && isEmptyLine(tr.doc.nodeAt(pos)) ? pos : null
        },
      },
      appendTransaction: (transactions, _before, state) =>
        transactions.some(({ docChanged }) => docChanged) && !isCaretInLine(state) ? withoutCaretLine(state) : null,
    }),
  ],
})

/** Takes the line away even from under the caret: the review would count it as the user's edit. */
export function dropCaretLine({ state, view }: Editor): void {
  const tr = withoutCaretLine(state)
  if (tr) view.dispatch(tr)
}

function withoutCaretLine(state: EditorState): Transaction | null {
  const line = lineIn(state)
  if (!line || state.doc.resolve(line.from).parent.childCount === 1) return null
  return state.tr.delete(line.from, line.to).setMeta('addToHistory', false)
}

function isCaretInLine(state: EditorState): boolean {
  const line = lineIn(state)
  const { head } = state.selection
  return line !== null && line.from < head && head < line.to
}

function lineIn(state: EditorState): { from: number; to: number } | null {
  const from = caretLineKey.getState(state) ?? null
  const node = from === null ? null : state.doc.nodeAt(from)
  return from === null || !node ? null : { from, to: from + node.nodeSize }
}

function isEmptyLine(node: Node | null): boolean {
  const text = node?.isTextblock ? node : node?.childCount === 1 ? node.firstChild : null
  return text?.isTextblock === true && text.content.size === 0
}
