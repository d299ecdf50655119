// Single top-level blocks between markdown and the editor's nodes, through the framework's markdown manager.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { Extension } from '@tiptap/core'
import { MarkdownManager } from '@tiptap/markdown'
import { hasTooManyMarks } from '../../widgets/tooManyMarks.ts'
import { placeBlockIds } from './blockIdAttribute.ts'
import { WIKI_EDITOR_EXTENSIONS, wikiEditorSchema } from './extensions.ts'
import { rawBlockNode } from './nodes/blocks.ts'
import { createPageParser } from './syntax/lexer.ts'

export interface ReadBlock {
  /** The node with every attribute, as the editor itself would give it. */
  node: EditorNode
  /** The offset of the block's first line. The block reaches to the next one. */
  start: number
}

const SourceBlock = Extension.create({
  name: 'sourceBlock',
  parseMarkdown: ({ start, tokens = [] }, helpers) => ({
    type: 'sourceBlock',
    attrs: { start },
    content: helpers.parseChildren(tokens),
  }),
})

let manager: MarkdownManager | undefined

function markdownManager(): MarkdownManager {
  manager ??= new MarkdownManager({ marked: createPageParser(), extensions: [...WIKI_EDITOR_EXTENSIONS, SourceBlock] })
  return manager
}

/**
 * Reads the blocks of a text with "\n" line ends. Whatever gives no valid node becomes a raw block, so no line is
 * lost.
 */
export function readBlocks(text: string): ReadBlock[] {
  const parsed = parseOrNull(text)
  if (!parsed) return [{ node: rawBlockNode(text), start: 0 }]
  return parsed.map(({ attrs, content = [] }, index) => {
    const start = Number(attrs?.start)
    const end = Number(parsed[index + 1]?.attrs?.start ?? text.length)
    const [only, ...more] = content
    return { node: (only && more.length === 0 && validNode(only)) || rawBlockNode(text.slice(start, end)), start }
  })
}

/** Returns the node in the writer's own spelling; an empty text for an empty paragraph. */
export function writeBlock(node: EditorNode): string {
  return markdownManager().renderNodeToMarkdown(node)
}

/**
 * Returns whether the node is a lone "&nbsp;", which is how a page keeps an empty paragraph where empty lines would not
 * do.
 */
export function isNbspParagraph({ type, content = [] }: EditorNode): boolean {
  const isPlain = (child: EditorNode) =>
    (child.type === 'text' && !child.marks?.length) || child.type === 'wikiRawInline'
  if (type !== 'paragraph' || !content.every(isPlain)) return false
  return /^[ \t\r\n]*(?:&nbsp;|\u00a0)[ \t\r\n]*$/.test(content.map((child) => child.text ?? child.attrs?.raw).join(''))
}

function parseOrNull(text: string): EditorNode[] | null {
  if (hasTooManyMarks(text)) return null
  try {
    return (markdownManager().parse(text).content ?? []) as EditorNode[]
  } catch {
    return null // thousands of nested quotes overflow the parser's stack
  }
}

function validNode(parsed: EditorNode): EditorNode | null {
  const placed = placeBlockIds(parsed)
  try {
    const node = wikiEditorSchema().nodeFromJSON(isNbspParagraph(placed) ? { ...placed, content: [] } : placed)
    node.check()
    return node.toJSON()
  } catch {
    return null // the caller keeps the source instead
  }
}
