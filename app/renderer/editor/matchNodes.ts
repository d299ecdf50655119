// Finds out which block of one version of a page became which block of another.

import type { Node } from '@tiptap/pm/model'
import { SOURCE_ATTRIBUTES } from '../wiki/review/blockChanges.ts'
import { blockPartners, type Partners, wordsOfNode } from '../wiki/review/blockPartners.ts'

/**
 * Returns for each old node the index of its new version, ascending; undefined for one that was removed. The old node
 * at `newLine` is empty, and nothing that has words is its new version.
 */
export function matchNodes(nodes: readonly Node[], newNodes: readonly Node[], newLine: number): Partners {
  // Most nodes are the same, and comparing those needs no text.
  let head = 0
  while (head < nodes.length && newNodes[head] && nodes[head]?.eq(newNodes[head] as Node)) head++
  const partners = blockPartners(nodes.slice(head), newNodes.slice(head), {
    textOf: storedKey,
    wordsOf: (node) => wordsOfNode(node.toJSON()),
    canBecome: (old, now) => old !== nodes[newLine] && canBecome(old, now),
  })
  return [...nodes.slice(0, head).keys(), ...partners.map((place) => (place === undefined ? place : place + head))]
}

/** Returns whether the old node can become the new one by a change of its content and attributes. */
function canBecome(old: Node, now: Node): boolean {
  return old.type === now.type || [old, now].every((node) => node.isTextblock && !node.type.spec.code)
}

/** Returns a key that is the same for two nodes which a file holds as the same text with the same block ids. */
export function storedKey(node: Node): string {
  const { [SOURCE_ATTRIBUTES[node.type.name] ?? '']: _source, ...attrs } = node.attrs
  const own = JSON.stringify([node.type.name, attrs, node.marks])
  if (node.isLeaf) return own + (node.text ?? '')
  const content = node.isTextblock ? node.content.cut(0, node.content.size - blanksAtEnd(node)) : node.content
  return `${own}<${content.content.map(storedKey).join('')}>`
}

/** Returns how many blanks end the node. A file does not hold them, except in code. */
export function blanksAtEnd({ lastChild, type }: Node): number {
  return lastChild?.text === undefined || type.spec.code ? 0 : lastChild.text.length - lastChild.text.trimEnd().length
}
