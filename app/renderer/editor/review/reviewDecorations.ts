// How the assistant's changes are drawn in an editor: inserted words are marked where they stand; deleted words and
// removed blocks, which the document no longer holds, are put in as widgets.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { resolveLocalHref } from '@quillmere/core/wiki/localHref.ts'
import { wikiLinkNode } from '@quillmere/core/wiki/wikiLinks.ts'
import { Extension } from '@tiptap/core'
import { DOMSerializer, type Node, type Schema } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { pictureMayLoad } from '../../wiki/pictureSites.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { atomLabel, reviewPlainText } from './changeGist.ts'
import { tokenDiff } from './wordDiff.ts'
import './review.css'

/** How the one block of a read-only fragment is marked; `old` is its document before the change. */
export type ReviewMark = { mode: 'insert' | 'delete' } | { mode: 'rewrite'; old: EditorNode }

export interface PositionedToken {
  text: string
  from: number
  to: number
}

/** A private-use character, so that an atom never equals a word. */
const ATOM = '\uE000'
const BLOCK_END = '\n'

export const reviewMarks = Extension.create<{ mark: ReviewMark | null }>({
  name: 'reviewMarks',
  addOptions: () => ({ mark: null }),
  addProseMirrorPlugins() {
    const { mark } = this.options
    if (!mark) return []
    const plugin: Plugin<DecorationSet> = new Plugin({
      state: {
        init: (_config, state) => DecorationSet.create(state.doc, markDecorations(mark, state)),
        apply: (tr, decorations) => decorations.map(tr.mapping, tr.doc),
      },
      props: { decorations: (state) => plugin.getState(state) },
    })
    return [plugin]
  },
})

/** `pos` is where the node starts: -1 for a whole document. */
export function positionedTokens(node: Node, pos: number): PositionedToken[] {
  const tokens: PositionedToken[] = []
  function addTextblock(block: Node, start: number): void {
    let from = start + 1
    function add(text: string, size: number): void {
      tokens.push({ text, from, to: from + size })
      from += size
    }
    for (const child of block.children) {
      if (child.text === undefined) add(ATOM + atomLabel(child.attrs), child.nodeSize)
      else for (const word of wordTokens(child.text)) add(word, word.length)
    }
    add(BLOCK_END, 0)
  }

  if (node.isTextblock) addTextblock(node, pos)
  else {
    node.descendants((descendant, offset) => {
      if (descendant.isTextblock) addTextblock(descendant, pos + 1 + offset)
      return !descendant.isTextblock
    })
  }
  return tokens
}

/** Without an old side, all of the node counts as inserted. `suffix` is added to every class. */
export function inlineReviewDecorations(
  node: Node,
  pos: number,
  schema: Schema,
  old: EditorNode | null,
  changeId: string,
  suffix: string,
): Decoration[] {
  const tokens = positionedTokens(node, pos)
  const inserted = (some: readonly PositionedToken[]) => inlineMarkDecorations(some, `review-ins${suffix}`)
  function deleted(text: string, beforeToken: number, key: string): Decoration[] {
    if (text.trim() === '') return []
    const at = tokens[beforeToken]?.from ?? tokens.at(-1)?.to ?? pos + 1
    const draw = () => uneditable('span', `review-del${suffix}`, text)
    return [Decoration.widget(at, draw, { side: -1, ignoreSelection: true, key: `${changeId}-${key}${suffix}` })]
  }

  if (!old) return inserted(tokens)
  const oldNode = rebuilt(old, schema)
  if (!oldNode) return [...deleted(reviewPlainText(old).replace(/\s+/g, ' ').trim(), 0, 'all'), ...inserted(tokens)]

  const oldTexts = positionedTokens(oldNode, 0).map(({ text }) => text)
  const newTexts = tokens.map(({ text }) => text)
  let next = 0
  return tokenDiff(oldTexts, newTexts).flatMap((segment, index) => {
    if (segment.kind === 'delete') {
      const text = deletedText(oldTexts.slice(...segment.a))
      return deleted(text, next, `${index}-${text.length}`)
    }
    next = segment.b[1]
    return segment.kind === 'insert' ? inserted(tokens.slice(...segment.b)) : []
  })
}

export function removedBlockWidget(
  pos: number,
  old: EditorNode,
  schema: Schema,
  changeId: string,
  suffix: string,
): Decoration {
  function draw(): HTMLElement {
    const node = rebuilt(old, schema)
    const shown = node ? drawn(node, schema) : uneditable('p', '', reviewPlainText(old))
    const block = uneditable('div', `review-del-block${suffix}`, shown)
    block.dataset.reviewId = changeId
    for (const box of block.querySelectorAll('input')) box.disabled = true
    // Without their views, links would show as their source, and a citation as an item's whole id.
    for (const link of block.querySelectorAll('[data-wiki-link]')) {
      link.textContent = atomLabel(wikiLinkNode(link.textContent).attrs)
    }
    return block
  }
  const key = `removed-${changeId}${suffix}`
  return Decoration.widget(pos, draw, { side: -1, ignoreSelection: true, key, stopEvent: () => true })
}

/** A picture would load as soon as it has its address in the page, so it loses an address that may not load. */
function drawn(node: Node, schema: Schema): globalThis.Node {
  const inert = document.implementation.createHTMLDocument()
  const shown = DOMSerializer.fromSchema(schema).serializeNode(node, { document: inert })
  for (const picture of shown instanceof Element ? shown.querySelectorAll('img') : []) {
    const address = picture.getAttribute('src') ?? ''
    const isFromWeb = resolveLocalHref(address, '').kind === 'external'
    if (!isFromWeb || !pictureMayLoad(address)) picture.removeAttribute('src')
  }
  return shown
}

function markDecorations(mark: ReviewMark, { doc, schema }: EditorState): Decoration[] {
  if (mark.mode === 'rewrite') return inlineReviewDecorations(doc, -1, schema, mark.old, 'del', '')
  return inlineMarkDecorations(positionedTokens(doc, -1), mark.mode === 'insert' ? 'review-ins' : 'review-del')
}

/** Makes one decoration for each stretch of tokens that touch. */
function inlineMarkDecorations(tokens: readonly PositionedToken[], className: string): Decoration[] {
  const ranges: Array<{ from: number; to: number }> = []
  for (const { from, to } of tokens) {
    const last = ranges.at(-1)
    if (last?.to === from) last.to = to
    else if (from < to) ranges.push({ from, to })
  }
  return ranges.map(({ from, to }) => Decoration.inline(from, to, { class: className }))
}

function deletedText(tokens: readonly string[]): string {
  const isWord = (token: string) => token !== BLOCK_END
  return tokens
    .slice(tokens.findIndex(isWord), tokens.findLastIndex(isWord) + 1)
    .map((token) => (isWord(token) ? token.replace(ATOM, '') : ' '))
    .join('')
}

/** Returns null for a node that the schema does not know. */
function rebuilt(node: EditorNode, schema: Schema): Node | null {
  try {
    return schema.nodeFromJSON(node)
  } catch {
    return null
  }
}

function uneditable(tag: string, className: string, content: string | globalThis.Node): HTMLElement {
  const element = Object.assign(document.createElement(tag), { className, contentEditable: 'false' })
  element.append(content)
  return element
}
