// Reads what other programs have copied: pasted text keeps its form, and pasted HTML loses the look of its page.

import { Fragment, type ResolvedPos, Slice } from '@tiptap/pm/model'
import { isInTable } from '@tiptap/pm/tables'
import type { EditorProps } from '@tiptap/pm/view'
import { markdownToDoc } from '../wiki/format/markdown.ts'
import { withPlainLineEnds } from '../wiki/format/pageSource.ts'
import { isCaretBlock } from './tables/blockCaret.ts'

const FENCE = /^(?:```|~~~)/m
/** The line below a table's header, or a list inside a list: below a number it is indented by three blanks at least. */
const TABLE_OR_NESTED_LIST =
  /^(?:\|[ \t]*:?-[-:| \t]*$|([ \t]*)(?:[-*+][ \t].*\n\1|\d+[.)][ \t].*\n\1(?= {3}|\t))[ \t]+(?:[-*+]|\d+[.)])[ \t])/m
/** The start of a line at the edge that belongs to no list or table, right below another line. */
const OWN_LINE = /(?<=.\n)(?![ \t\n|]|[-*+] |\d+[.)] |$)/g
/** A line that opens a block in a programming language. "todo:" and "for the trip:" open notes. */
const OPENS_BLOCK =
  /[[{]$|\w\($|; ?(?:then|do)$|^(?:(?:async |class |def |elif |if |while |with |for .* in ).*|else|try|except.*):$|^<.*>$/
/** A line at the edge that ends as a sentence does, and is no comment. */
const PROSE = /^(?![\s#/*'"%;-]).*(?:[\p{L}\d)”’"][.!?]|[。！？，：；])$/mu

export const pastedForm: EditorProps = {
  transformPastedHTML: withoutPageLook,
  clipboardTextParser: (text, $context, isPlain, { state }) =>
    // A table's cells hold only lines of text. The type lacks null, which leaves the text to the editor.
    (isPlain || isInTable(state) ? null : readLaidOutText(withPlainLineEnds(text), $context)) as Slice,
}

function readLaidOutText(text: string, $context: ResolvedPos): Slice | null {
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
  // The user writes on below a last table, formula or code, not in the text that follows.
  if (isCaretBlock(blocks.at(-1))) blocks.push(schema.node('paragraph'))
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
  return text.split('\n').some(opensBlock) && !PROSE.test(text) ? `\`\`\`\`\n${text.trimEnd()}\n\`\`\`\`` : null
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
  return template.innerHTML
}
