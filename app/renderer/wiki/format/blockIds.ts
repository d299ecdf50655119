// Block ids make a paragraph or heading citable: " ^k3x9aa" at the end of its last line, or the attribute `blockId`
// in a native document. Here they are made and found. A markdown page numbers its runs of non-blank lines, a
// native document its top-level nodes; both count from 1.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { splitMarkdownPage } from '@quillmere/core/wiki/headerLines.ts'
import { isBlockId } from '@quillmere/core/wiki/wikiLinks.ts'
import { BLOCK_ID_TAIL, LIST_MARKER } from '@quillmere/core/wikiMarkup.ts'
import { Marked, type Token } from 'marked'
import { canHaveBlockId } from './blockIdAttribute.ts'
import { parseNativeTopicDoc } from './nativeTopicDoc.ts'
import { type Run, runsOf } from './runs.ts'

export const BLOCK_ID_ALPHABET = 'abcdefghijklmnopqrstuvwxyz0123456789'

const HEADING_MARKER = /^[ \t]*#{1,6}[ \t]+/
const TASK_BOX = /^\[[ xX]\] /

/** A parser without the wiki's constructs, which the editor adds to its own. */
const plainMarkdown = new Marked()

export function newBlockId(): string {
  return Array.from({ length: 6 }, () => BLOCK_ID_ALPHABET[Math.floor(Math.random() * BLOCK_ID_ALPHABET.length)]).join(
    '',
  )
}

export function stripBlockId(line: string): string {
  return line.replace(BLOCK_ID_TAIL, '')
}

/** Returns false for indented code, for the start of a list item and for a line of a quote. */
export function isParagraphLine(line: string): boolean {
  return !/^(?: {4}|\t|[ \t]*>)/.test(line) && !LIST_MARKER.test(line)
}

export function nodeText(node: EditorNode): string {
  const attr = (name: string) => String(node.attrs?.[name] ?? '')
  switch (node.type) {
    case 'hardBreak':
      return '\n'
    case 'wikiLink':
      return attr('raw') || `[[${attr('target')}]]`
    case 'mathInline':
    case 'wikiRawInline':
      return attr('raw')
    case 'image':
      return `![${attr('alt')}](${attr('src')})`
    default:
      return node.text ?? (node.content ?? []).map(nodeText).join('')
  }
}

/**
 * Finds the node with this id. Searches through lists only: inside quotes, containers and tables an id is mere text.
 */
export function findBlockNode(node: EditorNode, id: string): EditorNode | null {
  if (canHaveBlockId(node.type)) return node.attrs?.blockId === id ? node : null
  return isListNodeType(node.type) ? findAmong(node.content ?? [], id) : null
}

/** Returns the texts of list items with a block id, by that id. */
export function blockIdTexts(text: string): Map<string, string> {
  const texts = new Map<string, string>()
  if (!/\^[a-z0-9]{4}/.test(text)) return texts
  function walk(tokens: readonly Token[], isInList: boolean): void {
    for (const token of tokens) {
      if (token.type === 'list') for (const item of token.items) walk(item.tokens, true)
      else if (isInList && (token.type === 'text' || token.type === 'paragraph' || token.type === 'heading')) {
        const id = blockIdOfLine(token.text)
        if (id) texts.set(id, stripBlockId(token.text).replace(TASK_BOX, '').trim())
      }
    }
  }
  // The lexer reads blocks only: inline markup is not needed, and is most of the work.
  const lexer = new plainMarkdown.Lexer(plainMarkdown.defaults)
  walk(lexer.blockTokens(splitMarkdownPage(text).body.replace(/\r\n?/g, '\n')), false)
  return texts
}

export function blockNumberOf(text: string, id: string): number | null {
  if (!isBlockId(id)) return null
  const native = parseNativeTopicDoc(text)
  if (native) return native.doc.content.findIndex((node) => findBlockNode(node, id)) + 1 || null
  const carriesId = (line: string) =>
    blockIdOfLine(line) === id && (isParagraphLine(line) || blockIdTexts(text).has(id))
  const run = runsOfPage(text).find(({ lines }) => lines.some((line) => !line.isVerbatim && carriesId(line.content)))
  return run?.number ?? null
}

export function blockTextOf(text: string, id: string): string | null {
  if (!isBlockId(id)) return null
  const native = parseNativeTopicDoc(text)
  if (native) {
    const node = findAmong(native.doc.content, id)
    return node && nodeText(node).trim()
  }
  return blockIdTexts(text).get(id) ?? paragraphTextOf(runsOfPage(text), id)
}

function blockIdOfLine(line: string): string | null {
  return BLOCK_ID_TAIL.exec(line)?.[1] ?? null
}

function findAmong(nodes: readonly EditorNode[], id: string): EditorNode | null {
  for (const node of nodes) {
    const found = findBlockNode(node, id)
    if (found) return found
  }
  return null
}

function runsOfPage(text: string): Run[] {
  return runsOf(splitMarkdownPage(text).body)
}

function paragraphTextOf(runs: readonly Run[], id: string): string | null {
  for (const { lines } of runs) {
    let paragraph: string[] = []
    for (const { content, isVerbatim } of lines) {
      const isProse = !isVerbatim && isParagraphLine(content)
      const isHeading = HEADING_MARKER.test(content)
      if (isProse && blockIdOfLine(content) === id) {
        const own = stripBlockId(content)
        return (isHeading ? own.replace(HEADING_MARKER, '') : [...paragraph, own].join('\n')).trim()
      }
      if (isProse && !isHeading) paragraph.push(content)
      else paragraph = []
    }
  }
  return null
}
