// "[[Page]]" and "$x$" are a link and a formula in the page's file. In the editor they turn into one when the last
// character is typed, so that the page looks the same when it is opened again. Backspace turns them back into text.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { INLINE_MATH } from '@quillmere/core/wiki/math.ts'
import { wikiLinkNode } from '@quillmere/core/wiki/wikiLinks.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { Extension, InputRule, PasteRule, type Range } from '@tiptap/core'
import type { Transaction } from '@tiptap/pm/state'

const LINK = String.raw`(?<!\\)${wikiLinkRegExp().source}`
/** A formula, but not after "$$", which begins a block, nor inside a link that is still being typed. */
const FORMULA = String.raw`(?<![\\$]|\[\[[^\]]*)${INLINE_MATH.source}`

export const typedAtoms = Extension.create({
  name: 'typedAtoms',
  addInputRules: () => [
    typingRule(LINK, wikiLinkNode),
    typingRule(FORMULA, (raw) => ({ type: 'mathInline', attrs: { raw } })),
  ],
  // A tab's "Copy page link" puts a link on the clipboard as plain text.
  addPasteRules: () => [
    new PasteRule({
      find: new RegExp(LINK, 'g'),
      handler: ({ state, range, match }) => putAtom(state.tr, range, wikiLinkNode(match[0])),
    }),
  ],
})

function typingRule(pattern: string, atomOf: (raw: string) => EditorNode): InputRule {
  return new InputRule({
    find: new RegExp(`${pattern}$`),
    handler: ({ state, range, match }) => putAtom(state.tr, range, atomOf(match[0])),
  })
}

/**
 * Replaces the typed text by the link or formula. Leaves code alone, also code whose closing backtick is still to come.
 */
function putAtom(tr: Transaction, { from, to }: Range, atom: EditorNode): void {
  const { parent, parentOffset, nodeAfter } = tr.doc.resolve(from)
  // A picture, a line break or an address between the delimiters would be lost.
  if ((nodeAfter?.nodeSize ?? 0) < to - from) return
  const marks = nodeAfter?.marks ?? []
  const backticks = parent.textBetween(0, parentOffset).split('`').length - 1
  if (backticks % 2 === 1 || marks.some(({ type }) => type.spec.code)) return
  tr.replaceWith(from, to, tr.doc.type.schema.nodeFromJSON(atom).mark(marks))
}
