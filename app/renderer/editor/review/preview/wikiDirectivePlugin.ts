// The renderer's directive syntax is wider than the wiki's: only ":::" containers mean something here. A colon before
// a word, as in "note:this", is text.

import { gridColumnCount, isWikiContainerName } from '@quillmere/core/wiki/containers.ts'

/** The part of the renderer's syntax tree that is needed here. */
interface SyntaxNode {
  type: string
  name?: string
  value?: string
  attributes?: Record<string, string | null | undefined> | null
  position?: { start: { offset?: number }; end: { offset?: number } }
  data?: object
  children?: SyntaxNode[]
}

export function wikiDirectivePlugin() {
  return (tree: SyntaxNode, file: { toString(): string }) => rewriteChildren(tree, String(file))
}

function rewriteChildren(parent: SyntaxNode, source: string): void {
  if (!parent.children) return
  parent.children = parent.children.map((node) => {
    if (node.type === 'textDirective') return asWritten(node, source)
    if (node.type === 'leafDirective') return { type: 'paragraph', children: [asWritten(node, source)] }
    if (node.type === 'containerDirective') node.data = { hName: 'div', hProperties: containerProperties(node) }
    rewriteChildren(node, source)
    return node
  })
}

function containerProperties({ name = '', attributes }: SyntaxNode): Record<string, string> {
  if (!isWikiContainerName(name)) return {}
  return { 'data-wiki-block': name, ...(name === 'grid' && { 'data-cols': String(gridColumnCount(attributes?.cols)) }) }
}

function asWritten({ name, position }: SyntaxNode, source: string): SyntaxNode {
  const [start, end] = [position?.start.offset, position?.end.offset]
  return { type: 'text', value: start === undefined || end === undefined ? `:${name}` : source.slice(start, end) }
}
