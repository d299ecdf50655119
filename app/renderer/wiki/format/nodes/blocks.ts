// The dialect's own blocks: containers, interactive modules, and raw text for all that the editor does not model.

import { isWikiContainerName, matchColonBlock, parseContainer } from '@quillmere/core/wiki/containers.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { matchModuleFence, serializeModuleFence } from '@quillmere/core/wikiModuleFence.ts'
import { type ModuleAttrs, moduleAttrIssue } from '@quillmere/core/wikiModuleSpec.ts'
import { Node } from '@tiptap/core'
import { moduleAttrsFromFence } from '../moduleAttrs.ts'
import { blockTokenizer, parseBlocks } from '../syntax/blockTokens.ts'
import { plainTextOf, writeBlocks } from './starterSet.ts'

/**
 * The schema reads its attribute names and defaults from these keys, and the writer fills gaps
 * from them, so a key added here becomes a node attribute and reaches the fence serializer.
 */
const MODULE_DEFAULTS: ModuleAttrs = {
  version: 1,
  title: '自定义模块',
  html: '',
  format: 'html',
  code: '',
  state: {},
  texts: {},
  layout: 'block',
  width: 100,
}

export function rawBlockNode(source: string): EditorNode {
  // The lookbehind lets a match begin only at the first line end of a run, so a long run inside
  // the text is not tried again from each of its line ends. Empty content stands for empty text,
  // since the schema allows no empty text node.
  const text = source.replace(/(?<!\n)\n+$/, '')
  return { type: 'wikiRawBlock', content: text ? [{ type: 'text', text }] : [] }
}

export const WikiRawBlock = Node.create({
  name: 'wikiRawBlock',
  group: 'block',
  content: 'text*',
  marks: '',
  code: true,
  isolating: true,
  defining: true,
  // Without "full", line ends and indentation of the source would collapse when the HTML is read
  // back.
  parseHTML: () => [{ tag: 'div[data-wiki-raw-block]', preserveWhitespace: 'full' }],
  renderHTML: () => ['div', { 'data-wiki-raw-block': '' }, 0],
  parseMarkdown: ({ text = '' }) => rawBlockNode(text),
  renderMarkdown: plainTextOf,
})

export const WikiContainer = Node.create({
  name: 'wikiContainer',
  group: 'block',
  content: 'block+',
  defining: true,
  addAttributes: () => ({
    name: unrendered('card'),
    attrsRaw: unrendered(''),
    fence: unrendered(':::'),
    raw: unrendered(null),
  }),
  parseHTML: () => [
    {
      tag: 'div[data-wiki-block]',
      getAttrs({ dataset: { wikiBlock = '', attrs = '', fence = ':::' } }) {
        // Builds an empty container such as ":::card\n:::" and parses it, so HTML has to meet the
        // same syntax as markdown. `false` makes the rule pass over the element.
        const parts = isWikiContainerName(wikiBlock) && parseContainer(`${fence}${wikiBlock}${attrs}\n${fence}`)
        return parts ? { name: parts.name, attrsRaw: parts.attrsRaw, fence: parts.fence } : false
      },
    },
  ],
  // `raw` is left out, so a container read back from HTML has none and is written anew.
  renderHTML: ({ node: { attrs } }) => [
    'div',
    { 'data-wiki-block': attrs.name, 'data-attrs': attrs.attrsRaw, 'data-fence': attrs.fence },
    0,
  ],
  markdownTokenizer: blockTokenizer({
    name: 'wikiContainer',
    opening: ':::',
    match: matchColonBlock,
    inner: (block) => parseContainer(block)?.inner,
  }),
  parseMarkdown({ text: raw = '', tokens }, helpers) {
    const parts = parseContainer(raw)
    // Text that does not parse stays in the page as a raw block instead of being dropped.
    if (!parts) return rawBlockNode(raw)
    const { name, attrsRaw, fence } = parts
    return { type: 'wikiContainer', attrs: { name, attrsRaw, fence, raw }, content: parseBlocks(tokens, helpers) }
  },
  renderMarkdown(node, helpers) {
    const { name = 'card', attrsRaw = '', fence = ':::', raw } = node.attrs ?? {}
    const text = `${fence}${name}${attrsRaw}\n${writeBlocks(node, helpers)}\n${fence}`
    // The source wins when only spacing differs: ":::card\n\nText\n\n:::" is kept although the
    // writer gives ":::card\nText\n:::". An edit inside makes the two differ, and the new text is
    // written.
    return typeof raw === 'string' && withoutSpacing(raw) === withoutSpacing(text) ? raw : text
  },
})

export const InteractiveModule = Node.create({
  name: 'interactiveModule',
  group: 'block',
  atom: true,
  isolating: true,
  draggable: true,
  addAttributes: () =>
    Object.fromEntries(Object.entries(MODULE_DEFAULTS).map(([name, value]) => [name, unrendered(value)])),
  parseHTML: () => [
    { tag: 'div[data-interactive-module]', getAttrs: ({ dataset }) => moduleAttrsOfJson(dataset.interactiveModule) },
  ],
  renderHTML: ({ node }) => ['div', { 'data-interactive-module': JSON.stringify(node.attrs) }, node.attrs.title],
  markdownTokenizer: blockTokenizer({ name: 'interactiveModule', opening: '```', match: matchModuleFence }),
  parseMarkdown({ text = '' }) {
    const attrs = moduleAttrsFromFence(text)
    return attrs ? { type: 'interactiveModule', attrs } : rawBlockNode(text)
  },
  renderMarkdown: ({ attrs }) => serializeModuleFence({ ...MODULE_DEFAULTS, ...attrs }),
})

/** An attribute that only the node's own HTML rules write and read. An HTML attribute of its name does not count. */
function unrendered(value: unknown) {
  // The null leaves standing what the parse rule's `getAttrs` found.
  return { default: value, rendered: false, parseHTML: () => null }
}

/**
 * Returns the container without the empty lines inside its fences and the blanks after them. Elsewhere blanks can be a
 * line break.
 */
function withoutSpacing(container: string): string {
  const [opening = '', ...lines] = container.split('\n')
  const closing = lines.pop() ?? ''
  // Two or more blanks after words become exactly two, the spelling of a line break; a single one
  // goes, and a line of blanks becomes empty.
  const inner = lines.map((line) => (/\S {2,}$/.test(line) ? `${line.trimEnd()}  ` : line.trimEnd())).join('\n')
  return [opening.trimEnd(), inner.replace(/^\n+/, '').trimEnd(), closing.trimEnd()].join('\n')
}

function moduleAttrsOfJson(json = ''): Record<string, unknown> | false {
  try {
    const attrs = JSON.parse(json)
    // `typeof null` is "object" too, hence the check of `attrs` itself.
    return typeof attrs === 'object' && attrs && !Array.isArray(attrs) && !moduleAttrIssue(attrs) ? attrs : false
  } catch {
    // A missing attribute also ends here, as the empty default is not valid JSON.
    return false // pasted HTML can hold anything
  }
}
