// Gives pasted paragraphs the citations of what they were copied from.

import { bookCitationNode, bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { wikiLinkNode } from '@quillmere/core/wiki/wikiLinks.ts'
import { canHaveBlockId } from '../../wiki/format/blockIdAttribute.ts'
import { linkableName } from '../../wiki/links.ts'
import type { BookClipboardRef, PageClipboardRef } from './clipboardRef.ts'

/** Returns whether any of the nodes can get a citation: tables, code and quotes have no place for one. */
export function isCitable(nodes: readonly EditorNode[]): boolean {
  return nodes.flatMap(leavesOf).some(({ type }) => canHaveBlockId(type))
}

/**
 * Returns the nodes with the citation of its block at the end of each paragraph or heading. The nodes themselves stay
 * as they are.
 */
export function attachBookCitations(nodes: readonly EditorNode[], ref: BookClipboardRef): EditorNode[] {
  return attach(nodes, ref.blocks, ({ position }) => bookCitationNode(ref.bookId, position))
}

export function attachPageCitations(nodes: readonly EditorNode[], ref: PageClipboardRef): EditorNode[] {
  return attach(nodes, ref.blocks, ({ blockId }) => (blockId ? pageCitationLink(ref.title, blockId) : null))
}

export function pageCitationLink(pageName: string, blockId: string): EditorNode {
  return wikiLinkNode(`[[${linkableName(pageName)}#^${blockId}]]`)
}

/**
 * Returns the node without the bare links to sources that an earlier paste has left. Links with words of their own
 * stay.
 */
export function stripBookCitations(node: EditorNode): EditorNode {
  if (!node.content) return node
  const content = node.content.filter((child) => !isBareBookLink(child)).map(stripBookCitations)
  const isSame = content.length === node.content.length && content.every((child, i) => child === node.content?.[i])
  return isSame ? node : { ...node, content }
}

function isBareBookLink({ type, attrs }: EditorNode): boolean {
  if (type !== 'wikiLink' || (attrs?.alias ?? null) !== null || attrs?.blockId) return false
  return typeof attrs?.target === 'string' && bookIdOfTarget(attrs.target) !== null
}

function attach<Block>(
  pasted: readonly EditorNode[],
  blocks: readonly Block[],
  cite: (block: Block) => EditorNode | null,
): EditorNode[] {
  const nodes = pasted.map(stripBookCitations)
  const [firstBlock] = blocks
  if (firstBlock === undefined) return nodes

  const leaves = nodes.flatMap(leavesOf)
  const lastText = leaves.findLast(({ type }) => canHaveBlockId(type))
  const blockOf = new Map(
    leaves.length === blocks.length ? leaves.map((leaf, i) => [leaf, blocks[i]]) : [[lastText, firstBlock]],
  )
  const withCitation = (node: EditorNode): EditorNode => {
    if (isListNodeType(node.type)) return node.content ? { ...node, content: node.content.map(withCitation) } : node
    const block = canHaveBlockId(node.type) ? blockOf.get(node) : undefined
    const citation = block === undefined ? null : cite(block)
    return citation ? { ...node, content: [...(node.content ?? []), citation] } : node
  }
  return nodes.map(withCitation)
}

/** Returns the copied blocks. Lists only arrange them; everything else counts as one block. */
function leavesOf(node: EditorNode): EditorNode[] {
  return isListNodeType(node.type) ? (node.content ?? []).flatMap(leavesOf) : [node]
}
