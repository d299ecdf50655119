// Converts the parser's block tokens into the editor's nodes: one token for each node, and tokenizers that are cheap
// where they do not match.

import type {
  JSONContent,
  MarkdownParseHelpers,
  MarkdownRendererHelpers,
  MarkdownToken,
  MarkdownTokenizer,
} from '@tiptap/core'
import type { Token, Tokens } from 'marked'
import { escapeUnclosedBlocks } from './unclosedBlocks.ts'

export const TASK_BOX = /^\[([ xX])\](?:[ \t]+|(?=\n|$))/

/**
 * Returns one token for each node. The text of a tight list item becomes a paragraph. A list becomes one token for each
 * run of tasks and of plain items, since the editor has a node type for each. The `raw` texts together keep their
 * length.
 */
export function asBlockTokens(tokens: readonly Token[]): Token[] {
  return tokens.flatMap((token) => {
    if (token.type === 'text') return [{ ...token, type: 'paragraph' }]
    return token.type === 'list' ? listRuns(token as Tokens.List) : [token]
  })
}

/** Returns the tokens as nodes, at least one, as every parent in the schema demands. */
export function parseBlocks(tokens: readonly MarkdownToken[] = [], helpers: MarkdownParseHelpers) {
  const blocks = helpers.parseChildren(asBlockTokens(tokens as Token[]))
  return blocks.length > 0 ? blocks : [{ type: 'paragraph' }]
}

/** Returns one text for each block in a quote, container or list item. */
export function writeChildren({ content = [] }: JSONContent, helpers: MarkdownRendererHelpers): string[] {
  return escapeUnclosedBlocks(
    content.map((child, index) => ({
      text: helpers.renderChild?.(child, index) ?? '',
      isParagraph: child.type === 'paragraph',
    })),
  )
}

interface BlockSyntax {
  name: string
  /** The characters with which the block's first line begins. */
  opening: string
  /** Returns the block at the very start of the text. */
  match(text: string): string | null
  /** Returns the text of the blocks inside the block, if it holds any. */
  inner?(block: string): string | undefined
}

/** Returns a tokenizer, whose tokens have the block, without the line end after it, as their `text`. */
export function blockTokenizer({ name, opening, match, inner }: BlockSyntax): MarkdownTokenizer {
  // The search goes no further than the paragraph's end: the parser asks at every paragraph where such a block could
  // interrupt it.
  const nextStop = new RegExp(`\\n(?:(?=${opening.replace(/\W/g, '\\$&')})|[ \\t]*\\n|#{1,6} )`, 'g')
  return {
    name,
    level: 'block',
    start(text) {
      nextStop.lastIndex = 0
      while (nextStop.exec(text)?.[0] === '\n') {
        if (match(text.slice(nextStop.lastIndex))) return nextStop.lastIndex
      }
      return -1
    },
    tokenize(text, _tokens, lexer) {
      const block = text.startsWith(opening) ? match(text) : null
      if (!block) return undefined
      const lineEnd = /^[ \t]*\n?/.exec(text.slice(block.length))?.[0] ?? ''
      const content = inner?.(block)
      return { type: name, raw: block + lineEnd, text: block, tokens: content ? lexer.blockTokens(content) : [] }
    },
  }
}

function listRuns(list: Tokens.List): Token[] {
  if (list.ordered) return [{ ...list, type: 'orderedList' }]
  const runs: Array<{ type: string; raw: string; items: Tokens.ListItem[] }> = []
  for (const item of list.items) {
    const type = isTask(item) ? 'taskList' : 'bulletList'
    const run = runs.at(-1)
    if (run?.type === type) {
      run.items.push(item)
      run.raw += item.raw
    } else runs.push({ type, raw: item.raw, items: [item] })
  }
  // The line end after the list is part of the list's text, but of no item's.
  const last = runs.at(-1)
  if (last) last.raw = list.raw.slice(runs.slice(0, -1).reduce((length, run) => length + run.raw.length, 0))
  return runs
}

function isTask({ tokens: [first] }: Tokens.ListItem): boolean {
  return (first?.type === 'text' || first?.type === 'paragraph') && TASK_BOX.test(first.raw)
}
