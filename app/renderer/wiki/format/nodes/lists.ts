// Lists are read by the parser's own rules. The framework's tokenizers take "A. Smith" for a list, shift the code
// inside items, and split the whole rest of the page into lines at every block.

import type {
  JSONContent,
  MarkdownParseHelpers,
  MarkdownRendererHelpers,
  MarkdownToken,
  NodeConfig,
} from '@tiptap/core'
import { ListItem, TaskItem, TaskList } from '@tiptap/extension-list'
import { parseBlocks, TASK_BOX, writeChildren } from '../syntax/blockTokens.ts'
import { keepTextInTables } from './textInTables.ts'

/** Blocks that would take a directly following line for their own. */
const OPEN_ENDED = new Set(['blockquote', 'table', 'wikiRawBlock'])
/** Blocks whose first line would be read as more of the text above. */
const NO_CLEAR_START = new Set(['paragraph', 'horizontalRule', 'wikiRawBlock', 'table'])

export const BULLET_LIST_MARKDOWN: Partial<NodeConfig> = {
  markdownTokenName: 'bulletList',
  parseMarkdown: (token, helpers) => ({ type: 'bulletList', content: parseItems(token, helpers) }),
  renderMarkdown: writeItems,
}

export const ORDERED_LIST_MARKDOWN: Partial<NodeConfig> = {
  markdownTokenName: 'orderedList',
  markdownTokenizer: null as never, // `undefined` would inherit the framework's tokenizer
  parseMarkdown: (token, helpers) => ({
    type: 'orderedList',
    attrs: { start: token.start || 1 },
    content: parseItems(token, helpers),
  }),
  renderMarkdown: writeItems,
  // The framework's one plug-in is left out: it makes a list of a pasted "A. Smith".
  addProseMirrorPlugins: () => [],
}

export const WikiListItem = ListItem.extend({
  renderMarkdown(node, helpers, { parentType, meta, index }) {
    // The marker is always a number, since markdown has no lists of letters.
    const marker = parentType === 'orderedList' ? `${(meta?.parentAttrs?.start || 1) + index}. ` : '- '
    return writeItem(marker, '', node, helpers)
  },
})

export const WikiTaskList = TaskList.extend({
  markdownTokenizer: null as never,
  parseMarkdown: (token, helpers) => ({
    type: 'taskList',
    content: (token.items ?? []).map((item) => parseTask(item, helpers)),
  }),
  renderMarkdown: writeItems,
})

export const WikiTaskItem = keepTextInTables(
  TaskItem.extend({
    renderMarkdown: (node, helpers) => writeItem('- ', node.attrs?.checked ? '[x] ' : '[ ] ', node, helpers),
  }).configure({ nested: true }),
)

function parseItems(list: MarkdownToken, helpers: MarkdownParseHelpers): JSONContent[] {
  return (list.items ?? []).map((item) => {
    const blocks = parseBlocks(item.tokens, helpers)
    // An item begins with a paragraph, as the schema wants it, also where code or a heading comes first.
    return { type: 'listItem', content: blocks[0]?.type === 'paragraph' ? blocks : [{ type: 'paragraph' }, ...blocks] }
  })
}

function parseTask({ tokens: [first, ...rest] = [] }: MarkdownToken, helpers: MarkdownParseHelpers): JSONContent {
  const text = first?.text ?? ''
  const words = { type: 'paragraph', raw: '', tokens: helpers.tokenizeInline?.(text.replace(TASK_BOX, '').trimStart()) }
  const checked = TASK_BOX.exec(text)?.[1] !== ' '
  return { type: 'taskItem', attrs: { checked }, content: parseBlocks([words, ...rest], helpers) }
}

function writeItems(list: JSONContent, helpers: MarkdownRendererHelpers): string {
  return (list.content ?? []).map((item, index) => helpers.renderChild?.(item, index)).join('\n')
}

function writeItem(marker: string, box: string, item: JSONContent, helpers: MarkdownRendererHelpers): string {
  let text = box
  let above: JSONContent | undefined
  const blocks = writeChildren(item, helpers)
  for (const [index, child] of (item.content ?? []).entries()) {
    const block = blocks[index] ?? ''
    // After a task's box, an empty first paragraph still fills the line.
    if (block === '' && !(index === 0 && box)) continue
    if (above) text += needsEmptyLine(above, child, block) ? '\n\n' : '\n'
    // "- ---" is a rule, not an item that holds one.
    text += !above && child.type === 'horizontalRule' ? '***' : block
    above = child
  }
  // "- - -" alone is a rule, not three empty items.
  const below = marker === '- ' && /^- -(?:\n|$)/.test(text) ? `\n${text}` : text
  // Not every parser takes a marker that only a blank follows for an empty item.
  const start = /^(?:\n|$)/.test(below) ? marker.trimEnd() : marker
  return start + below.replace(/\n(?!\n)/g, `\n${' '.repeat(marker.length)}`)
}

function needsEmptyLine(above: JSONContent, below: JSONContent, belowText: string): boolean {
  if (OPEN_ENDED.has(above.type ?? '') || NO_CLEAR_START.has(below.type ?? '')) return true
  // Directly under text, a "-" alone underlines a heading, and only a number 1 begins a list.
  return above.type === 'paragraph' && /^(?:(?:-|1\.)(?:\n|$)|(?!1\.)\d+\.(?: |\n|$))/.test(belowText)
}
