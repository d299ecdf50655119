// Reads what other programs have copied: pasted text keeps its form, and pasted HTML loses the look of its page.

import { Extension } from '@tiptap/core'
import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { Plugin, Selection, type Transaction } from '@tiptap/pm/state'
import { handlePaste, isInTable } from '@tiptap/pm/tables'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import { markdownToDoc } from '../wiki/format/markdown.ts'
import { withPlainLineEnds } from '../wiki/format/pageSource.ts'
import { isCodeLines, isProse } from './codeOrProse.ts'
import { isCaretBlock } from './tables/blockCaret.ts'
import { isTable } from './tables/tableSelection.ts'

const FENCE = /^(?:```|~~~)/m
/** The line below a table's header, or a list inside a list: below a number it is indented by three blanks at least. */
const TABLE_OR_NESTED_LIST =
  /^(?:\|[ \t]*:?-[-:| \t]*$|([ \t]*)(?:[-*+][ \t].*\n\1|\d+[.)][ \t].*\n\1(?= {3}|\t))[ \t]+(?:[-*+]|\d+[.)])[ \t])/m
/** The start of a line at the edge that belongs to no list or table, right below another line. */
const OWN_LINE = /(?<=.\n)(?![ \t\n|]|[-*+] |\d+[.)] |$)/g
/** A line that opens a block in a programming language. "todo:" and "for the trip:" open notes. */
const OPENS_BLOCK =
  /[[{]$|\w\($|; ?(?:then|do)$|^(?:(?:async |class |def |elif |if |while |with |for .* in ).*|else|try|except.*):$|^<.*>$/

export const pastedForm: EditorProps = {
  transformPastedHTML: withoutPageLook,
  clipboardTextParser: (text, $context, isPlain, { state }) => {
    // Text that is dropped does not replace the selection.
    const $end = $context.pos === state.selection.from ? state.selection.$to : $context
    // A table's cells hold only lines of text. The type lacks null, which leaves the text to the editor.
    return (isPlain || isInTable(state) ? null : readLaidOutText(withPlainLineEnds(text), $context, $end)) as Slice
  },
}

function readLaidOutText(text: string, $context: ResolvedPos, $end: ResolvedPos): Slice | null {
  const markdown = markdownOf(text)
  if (markdown === null) return null
  const { schema } = $context.doc.type
  const blocks = [...Fragment.fromJSON(schema, markdownToDoc(markdown).content ?? []).content]
  const [first] = blocks
  // Code would flow into the text at the caret and be code no more, and a list lose its first point to the words there.
  const needsLine = first?.type.spec.code
    ? $context.pos > $context.start(1)
    : !first?.isTextblock && $context.parentOffset > 0
  if (needsLine) blocks.unshift(schema.node('paragraph'))
  // Whole lines stay apart from the text behind them. In a list, the line would take away that text's bullet.
  const isWhole =
    text.endsWith('\n') && $end.depth === 1 && $end.parent.type.name === 'paragraph' && hasTextBehind($end)
  // The user writes on below a last table, formula or code, not in the text that follows.
  if (isWhole || isCaretBlock(blocks.at(-1))) blocks.push(schema.node('paragraph'))
  return new Slice(Fragment.from(blocks), 0, 0)
}

/** Returns null for a text whose lines are paragraphs, such as a letter, an address or a chat. */
function markdownOf(text: string): string | null {
  if (FENCE.test(text)) return text
  // Without a line between them, a list would take in the sentence below it, and the "-- " of an e-mail make a heading.
  if (TABLE_OR_NESTED_LIST.test(text)) return text.replace(OWN_LINE, '\n')
  // Outside a fence, code would lose the signs of "# note" and "__init__".
  const indentOf = (line = '') => line.search(/\S|$/)
  const opensBlock = (line: string, index: number, lines: string[]) =>
    OPENS_BLOCK.test(line.trim()) && indentOf(lines[index + 1]) > indentOf(line)
  return text.split('\n').some(opensBlock) && !isProse(text) ? `\`\`\`\`\n${text.trimEnd()}\n\`\`\`\`` : null
}

/**
 * The user writes on in the last of pasted cells, and below a pasted table or code: neither inside it nor in the heading
 * that follows.
 */
export const caretAfterPaste = Extension.create({
  name: 'caretAfterPaste',
  addProseMirrorPlugins: () =>
    [pasteIntoCells, pasteTable, pasteCode].map((handlePaste) => new Plugin({ props: { handlePaste } })),
  onUpdate({ transaction }) {
    // On an empty page, the browser would still have its caret where that page began.
    const selection = getSelection()
    if (transaction.getMeta('paste') && selection?.isCollapsed)
      selection.collapse(selection.anchorNode, selection.anchorOffset)
  },
})

/** The caret then stands in the last cell: the next letter would replace the pasted cells if they stayed selected. */
function pasteIntoCells({ state, dispatch }: EditorView, event: ClipboardEvent, slice: Slice): boolean {
  // Both are one transaction, or Redo would put the caret below the table.
  const paste = (tr: Transaction) => dispatch(tr.setSelection(Selection.near(tr.selection.$to, -1)).scrollIntoView())
  return handlePaste({ state, dispatch: paste } as EditorView, event, slice)
}

function pasteTable({ state, dispatch }: EditorView, _event: Event, { content, openStart, openEnd }: Slice): boolean {
  if (!isTable(content.lastChild) || openEnd > 0) return false
  if (isInTable(state) || hasTextBehind(state.selection.$to)) return false
  const withLine = new Slice(content.addToEnd(state.schema.node('paragraph')), openStart, 1)
  dispatch(state.tr.replaceSelection(withLine).scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

/** Lines of code would take in the words behind them, or flow into those before them and be code no more. */
function pasteCode({ state, dispatch }: EditorView, _event: Event, { content }: Slice): boolean {
  const { $from } = state.selection
  const [code, ...others] = content.content
  if (!code?.type.spec.code || !isCodeLines(code.textContent) || others.length > 0) return false
  // At the top level there is no text: the whole page is selected, or one block.
  if (($from.depth > 0 && $from.parent.type.name !== 'paragraph') || isInTable(state)) return false
  const line = state.schema.node('paragraph')
  const linesAbove = $from.pos > $from.start(1) ? [line] : []
  const apart = new Slice(Fragment.from([...linesAbove, code, line]), linesAbove.length, 1)
  dispatch(state.tr.replaceSelection(apart).scrollIntoView().setMeta('paste', true).setMeta('uiEvent', 'paste'))
  return true
}

function hasTextBehind({ parent, parentOffset }: ResolvedPos): boolean {
  return parent.isTextblock && parentOffset < parent.content.size
}

/** A browser copies how a page draws its links and headings, which would underline them in the file and make them bold. */
function withoutPageLook(html: string): string {
  if (html.includes('data-pm-slice')) return html // an editor's own copy says what the user made bold
  const template = document.createElement('template') // unlike a document, it also takes the cells of a table alone
  template.innerHTML = html
  for (const { style } of template.content.querySelectorAll<HTMLElement>('a, h1, h2, h3, h4, h5, h6, th')) {
    style.removeProperty('font-weight')
    style.removeProperty('text-decoration')
  }
  // A page has no raised text: 10¹³ would become 1013.
  for (const sup of template.content.querySelectorAll('sup')) {
    const power = sup.textContent
    if (/^[\d+−–-]+$/.test(power) && !sup.querySelector('a'))
      sup.replaceWith(power.replace(/./g, (sign) => '⁰¹²³⁴⁵⁶⁷⁸⁹⁺'['0123456789+'.indexOf(sign)] ?? '⁻'))
  }
  // One cell of a spreadsheet is a value, not a table.
  for (const table of template.content.querySelectorAll('table')) {
    const [cell, ...others] = table.querySelectorAll('td, th, caption')
    if (!cell || others.length > 0) continue
    const value = document.createElement('div') // keeps it apart from text around the table
    value.append(...cell.childNodes)
    table.replaceWith(value)
  }
  return template.innerHTML
}
