// The framework's starter set as the wiki needs it: block ids, no level-1 headings, and markdown that loses nothing.

import { longestBacktickRun } from '@quillmere/core/wikiModuleFence.ts'
import {
  InputRule,
  type JSONContent,
  type MarkConfig,
  type MarkdownParseHelpers,
  type MarkdownRendererHelpers,
  type MarkdownToken,
  type MarkdownTokenizer,
  type Node,
  type NodeConfig,
} from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'
import { parseBlocks, writeChildren } from '../syntax/blockTokens.ts'
import { EMPHASIS_SPELLINGS, type EmphasisName, needsTag } from '../syntax/emphasis.ts'
import { closeEscape, writeInline } from '../syntax/inlineWriter.ts'
import { emphasisRules } from './emphasisRules.ts'
import { BULLET_LIST_MARKDOWN, ORDERED_LIST_MARKDOWN } from './lists.ts'
import { keepTextInTables } from './textInTables.ts'

const blockId = {
  default: null,
  keepOnSplit: false,
  // Pasted text must not claim the id of the block that it was copied from.
  parseHTML: () => null,
  renderHTML: (attrs: Record<string, unknown>) => (attrs.blockId ? { 'data-block-id': attrs.blockId } : {}),
}

const paragraph: Partial<NodeConfig> = {
  addAttributes: () => ({ blockId }),
  parseMarkdown: (token, helpers) => ({ type: 'paragraph', content: helpers.parseInline(token.tokens ?? []) }),
  renderMarkdown(node, helpers) {
    const text = writeInline(node.content, helpers)
      .replace(/^[ \t]+(?!\n)/, '') // the indentation would make code of the paragraph
      .replace(/(?<![ \t\n])[ \t\n]+$/, '')
      .replace(/^[ \t]*\n/gm, '\\\n') // an empty line would end it
    return withBlockId(text, node)
  },
}

const heading: Partial<NodeConfig> = {
  addAttributes() {
    return { ...this.parent?.(), blockId }
  },
  addInputRules() {
    const handler: InputRule['handler'] = ({ state, range, match: [, hashes = ''] }) => {
      const start = state.doc.resolve(range.from)
      if (!start.node(-1).canReplaceWith(start.index(-1), start.indexAfter(-1), this.type)) return null
      // Level 1 is the page's title, which is its file name.
      const attributes = { level: Math.max(hashes.length, 2), blockId: start.parent.attrs.blockId }
      state.tr.delete(range.from, range.to).setBlockType(range.from, range.from, this.type, attributes)
    }
    return [new InputRule({ find: /^(#{1,6})\s$/, handler })]
  },
  parseMarkdown: ({ depth, tokens = [] }, helpers) => ({
    type: 'heading',
    attrs: { level: depth },
    content: withLineBreaks(helpers.parseInline(tokens)),
  }),
  renderMarkdown(node, helpers) {
    const text = writeInline(node.content, helpers)
      .trim()
      .replace(/(?<! {2})\n/g, ' ')
    return `${'#'.repeat(node.attrs?.level ?? 1)} ${withBlockId(oneLine(text), node)}`.trimEnd()
  },
}

const blockquote: Partial<NodeConfig> = {
  parseMarkdown: (token, helpers) => ({ type: 'blockquote', content: parseBlocks(token.tokens, helpers) }),
  renderMarkdown: (node, helpers) =>
    writeBlocks(node, helpers)
      .split('\n')
      .map((line) => (line === '' ? '>' : `> ${line}`))
      .join('\n'),
}

const codeBlock: Partial<NodeConfig> = {
  parseMarkdown: ({ lang, text }) => ({
    type: 'codeBlock',
    attrs: { language: lang || null },
    content: text ? [{ type: 'text', text }] : [],
  }),
  renderMarkdown(node) {
    const code = plainTextOf(node)
    const language = String(node.attrs?.language ?? '')
    const fence = language.includes('`')
      ? '~'.repeat((code.match(/~+/g) ?? []).reduce((longest, run) => Math.max(longest, run.length + 1), 3))
      : '`'.repeat(Math.max(longestBacktickRun(code) + 1, 3))
    return `${fence}${language}\n${code}\n${fence}`
  },
}

const link: Partial<MarkConfig> = {
  parseMarkdown(token, helpers) {
    const nodes = marked({ type: 'link', attrs: { href: token.href, title: token.title || null } }, token, helpers)
    // A link without words has nothing to carry its address.
    return nodes.length > 0 ? nodes : [{ type: 'wikiRawInline', attrs: { raw: token.raw } }]
  },
}

const CHANGES: Record<string, Partial<NodeConfig> | Partial<MarkConfig>> = {
  paragraph,
  heading,
  blockquote,
  codeBlock,
  bulletList: BULLET_LIST_MARKDOWN,
  orderedList: ORDERED_LIST_MARKDOWN,
  bold: emphasis('bold'),
  italic: emphasis('italic'),
  strike: emphasis('strike'),
  underline: { parseMarkdown: (token, helpers) => marked({ type: 'underline' }, token, helpers) },
  link,
  // Code excludes no other mark: it may be a link's words, or bold.
  code: { excludes: '' },
}

export const WikiStarterSet = StarterKit.extend({
  addExtensions() {
    return (this.parent?.() ?? []).map((extension) => {
      const change = CHANGES[extension.name]
      const changed = change ? (extension as Node).extend(change as Partial<NodeConfig>) : extension
      return extension.type === 'node' ? keepTextInTables(changed as Node) : changed
    })
  },
}).configure({
  trailingNode: false,
  listItem: false,
  codeBlock: { enableTabIndentation: true },
  link: {
    openOnClick: false,
    autolink: false,
    HTMLAttributes: { target: '_blank', rel: 'noopener noreferrer nofollow' },
  },
})

/** Writes the children of a quote or container. Empty paragraphs have no spelling there. */
export function writeBlocks(parent: JSONContent, helpers: MarkdownRendererHelpers): string {
  return writeChildren(parent, helpers).filter(Boolean).join('\n\n')
}

export function plainTextOf(node: JSONContent): string {
  return (node.content ?? []).map((child) => child.text ?? '').join('')
}

/** Writes line breaks as "<br>" where the text has to stand on one line. */
export function oneLine(text: string): string {
  const lines = text.split('\n').map((line) => line.trim())
  const last = lines.pop() ?? ''
  return [...lines.map(closeEscape), last].join('<br>')
}

/** "<br>" is a line break again wherever a line break would be written as exactly that. */
export function withLineBreaks(nodes: JSONContent[]): JSONContent[] {
  const isTag = (node: JSONContent) => node.type === 'wikiRawInline' && node.attrs?.raw === '<br>'
  const lastWords = nodes.findLastIndex((node) => !isTag(node))
  return nodes.map((node, index) => {
    const touchesSpace = /\s$/.test(nodes[index - 1]?.text ?? '') || /^\s/.test(nodes[index + 1]?.text ?? '')
    return isTag(node) && index < lastWords && !touchesSpace ? { type: 'hardBreak', marks: node.marks } : node
  })
}

function withBlockId(text: string, node: JSONContent): string {
  return text && node.attrs?.blockId ? `${text} ^${node.attrs.blockId}` : text
}

/** Adds the mark to the content of a token, also to atoms, which the markdown manager leaves out. */
function marked(mark: { type: string; attrs?: object }, token: MarkdownToken, helpers: MarkdownParseHelpers) {
  return helpers.parseInline(token.tokens ?? []).map((node) => {
    const marks = node.marks ?? []
    return marks.some(({ type }) => type === mark.type) ? node : { ...node, marks: [...marks, mark] }
  })
}

function emphasis(name: EmphasisName): Partial<MarkConfig> {
  const { tag } = EMPHASIS_SPELLINGS[name]
  const tagged = new RegExp(`^<${tag}>(\\S|\\S.*?\\S)</${tag}>`, 's')
  const markdownTokenizer: MarkdownTokenizer = {
    name: tag,
    start: () => -1, // plain text ends at every "<" anyway
    tokenize(text, before, lexer) {
      const [raw, inner] = tagged.exec(text) ?? []
      if (!raw || !inner || !needsTag(name, before.at(-1)?.raw ?? '', inner, text.slice(raw.length))) return undefined
      return { type: tag, raw, tokens: lexer.inlineTokens(inner) }
    },
  }
  return {
    ...emphasisRules(name),
    markdownTokenizer,
    parseMarkdown: (token, helpers) => marked({ type: name }, token, helpers),
  }
}
