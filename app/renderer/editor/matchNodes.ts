// Finds out which block of one version of a page became which block of another.

import type { Node } from '@tiptap/pm/model'
import { SOURCE_ATTRIBUTES } from '../wiki/review/blockChanges.ts'
import { diffRuns } from '../wiki/review/sequenceDiff.ts'
import { sharedEnds } from './review/sharedEnds.ts'

/** The least share of the longer text that two blocks have in common at their beginnings and ends if they are alike. */
const MIN_SHARED = 0.5

/**
 * Returns for each old node the index of its new version, ascending; undefined for one that was removed. The old node
 * at `newLine` is empty, and nothing that has words is its new version.
 */
export function matchNodes(
  nodes: readonly Node[],
  newNodes: readonly Node[],
  newLine: number,
): Array<number | undefined> {
  let head = 0
  while (head < nodes.length && newNodes[head] && nodes[head]?.eq(newNodes[head] as Node)) head++
  const became: Array<number | undefined> = nodes.slice(0, head).map((_node, index) => index)
  let shift = 0
  for (const run of diffRuns(nodes.slice(head).map(storedKey), newNodes.slice(head).map(storedKey))) {
    const [from, to, bFrom, bTo] = [run.from + head, run.to + head, run.bFrom + head, run.bTo + head]
    while (became.length < from) became.push(became.length + shift)
    const changed = nodes.slice(from, to).map((node, index) => (from + index === newLine ? null : node))
    for (const found of matchChanged(changed, newNodes.slice(bFrom, bTo))) {
      became.push(found === undefined ? undefined : bFrom + found)
    }
    shift = bTo - to
  }
  while (became.length < nodes.length) became.push(became.length + shift)
  return became
}

/** First matches the nodes that are alike. Of the remaining ones, those in the same place count as rewritten. */
function matchChanged(nodes: ReadonlyArray<Node | null>, newNodes: readonly Node[]): Array<number | undefined> {
  let next = 0
  const found = nodes.map((node) => {
    const index = newNodes.findIndex((newNode, at) => at >= next && node !== null && areAlike(node, newNode))
    if (index < 0) return undefined
    next = index + 1
    return index
  })
  next = 0
  return found.map((known, place) => {
    const limit = known ?? found.find((index, at) => at > place && index !== undefined) ?? newNodes.length
    const [node, newNode] = [nodes[place], newNodes[next]]
    if (known === undefined && !(next < limit && node && newNode && canBecome(node, newNode))) return undefined
    const index = known ?? next
    next = index + 1
    return index
  })
}

function areAlike(a: Node, b: Node): boolean {
  if (!canBecome(a, b)) return false
  const [old, now] = [a, b].map((node) => node.textContent.trim() || JSON.stringify(node.attrs)) as [string, string]
  const { start, end } = sharedEnds(old, now)
  return start + end >= Math.max(old.length, now.length) * MIN_SHARED
}

/** Returns whether the old node can become the wanted one by a change of its content and attributes. */
function canBecome(old: Node, wanted: Node): boolean {
  return old.type === wanted.type || [old, wanted].every((node) => node.isTextblock && !node.type.spec.code)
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
