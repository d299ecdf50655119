// The nodes that the editor shows as one piece and writes back as they were typed: wiki links, formulas, escapes,
// inline HTML. And pictures.

import { matchInlineMath, matchMathBlock } from '@quillmere/core/wiki/math.ts'
import { parseWikiLinkInner, wikiLinkNode } from '@quillmere/core/wiki/wikiLinks.ts'
import { WIKI_LINK_INNER } from '@quillmere/core/wikiMarkup.ts'
import { type MarkdownTokenizer, Node, type NodeConfig } from '@tiptap/core'
import { blockTokenizer } from '../syntax/blockTokens.ts'
import { writeAltText, writeDestination } from '../syntax/inlineWriter.ts'

const WIKI_LINK = new RegExp(`^\\[\\[${WIKI_LINK_INNER}\\]\\]`)
const ESCAPE_OR_REFERENCE = /^(?:\\[!-/:-@[-`{-~]|&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);)/i

const rawOf = (element: HTMLElement) => element.getAttribute('data-raw') ?? element.textContent
const rawAttribute = { default: '', rendered: false, parseHTML: rawOf }

export const WikiImage = Node.create({
  name: 'image',
  group: 'inline',
  inline: true,
  atom: true,
  draggable: true,
  addAttributes: () => ({
    src: { default: '', parseHTML: (element) => element.getAttribute('src') },
    alt: { default: null, parseHTML: (element) => element.getAttribute('alt') },
    title: { default: null, parseHTML: (element) => element.getAttribute('title') },
  }),
  parseHTML: () => [{ tag: 'img[src]' }],
  renderHTML: ({ HTMLAttributes }) => ['img', HTMLAttributes],
  parseMarkdown: ({ href, text, title }) => ({ type: 'image', attrs: { src: href, alt: text, title: title || null } }),
  renderMarkdown: ({ attrs }) =>
    `![${writeAltText(attrs?.alt ?? '')}](${writeDestination(attrs?.src ?? '', attrs?.title)})`,
})

export const WikiRawInline = Node.create({
  ...rawAtom('wikiRawInline', 'span', 'data-wiki-raw-inline'),
  markdownTokenizer: inlineTokenizer('wikiRawInline', (text) => ESCAPE_OR_REFERENCE.exec(text)?.[0], '&'),
})

export const MathBlock = Node.create({
  ...rawAtom('mathBlock', 'div', 'data-wiki-math-block'),
  draggable: true,
  markdownTokenizer: blockTokenizer({ name: 'mathBlock', opening: '$$', match: matchMathBlock }),
})

export const MathInline = Node.create({
  ...rawAtom('mathInline', 'span', 'data-wiki-math-inline'),
  markdownTokenizer: inlineTokenizer('mathInline', formulaMatcher(), '$'),
})

export const WikiLink = Node.create({
  ...rawAtom('wikiLink', 'span', 'data-wiki-link'),
  addAttributes() {
    const part = (name: 'target' | 'alias' | 'blockId', fallback: string | null) => ({
      default: fallback,
      rendered: false,
      parseHTML: (element: HTMLElement) => parseWikiLinkInner(rawOf(element).slice(2, -2))[name],
    })
    return {
      raw: rawAttribute,
      target: part('target', ''),
      alias: part('alias', null),
      bookId: { default: null, rendered: false, parseHTML: () => null },
      blockId: part('blockId', null),
    }
  },
  markdownTokenizer: inlineTokenizer('wikiLink', (text) => WIKI_LINK.exec(text)?.[0]),
  parseMarkdown: ({ raw = '' }) => wikiLinkNode(raw),
})

/**
 * "$$x$$" within a line is text, as it is while it is typed, and not a formula between two dollar signs. The parser asks
 * at each "$" in turn, so it is enough to remember the last: reading the text so far would take longer at every sign.
 */
function formulaMatcher(): (text: string) => string | null {
  let lengthBehindSign = -1
  return (text) => {
    const isBehindSign = text.length === lengthBehindSign
    lengthBehindSign = text.startsWith('$$') ? text.length - 1 : -1
    return isBehindSign ? null : matchInlineMath(text)
  }
}

function rawAtom(name: string, tag: 'span' | 'div', marker: string): Partial<NodeConfig> {
  return {
    name,
    group: tag === 'span' ? 'inline' : 'block',
    inline: tag === 'span',
    atom: true,
    selectable: true,
    addAttributes: () => ({ raw: rawAttribute }),
    parseHTML: () => [{ tag: `${tag}[${marker}]` }],
    renderHTML: ({ node }) => [tag, { [marker]: '', 'data-raw': node.attrs.raw }, node.attrs.raw],
    renderText: ({ node }) => node.attrs.raw,
    parseMarkdown: ({ text }) => ({ type: name, attrs: { raw: text } }),
    renderMarkdown: ({ attrs }) => attrs?.raw ?? '',
  }
}

/** `opening` is needed only for a character at which the parser does not end plain text by itself. */
function inlineTokenizer(
  name: string,
  match: (text: string) => string | null | undefined,
  opening?: string,
): MarkdownTokenizer {
  return {
    name,
    level: 'inline',
    start: opening ?? (() => -1),
    tokenize(text) {
      const raw = match(text)
      return raw ? { type: name, raw, text: raw } : undefined
    },
  }
}
