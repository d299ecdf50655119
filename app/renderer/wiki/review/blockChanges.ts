// Turns the difference between two lists of blocks into changes that can be kept or undone one by one.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import { canHaveBlockId } from '../format/blockIdAttribute.ts'
import { blockPartners, type Partners, wordsOfNode } from './blockPartners.ts'
import { nodeOfBlock, type PageBlock } from './pageBlocks.ts'

export type ChangeKind = 'rewritten' | 'removed' | 'added'

export interface ReviewChange {
  /** The same difference at the same place in the list of changes always has the same id. */
  id: string
  kind: ChangeKind
  oldText?: string
  newText?: string
  /** The block's index in the current page; for a removed block, where it would go back. */
  anchorIndex: number
  /** The block's index in the snapshot; for an added block, where it would go in. */
  snapshotIndex: number
  isFrontmatter: boolean
  isNode?: boolean
}

/** Attributes that only remember how a node was spelt in its file. */
export const SOURCE_ATTRIBUTES: Record<string, string> = { table: 'wikiRaw', wikiContainer: 'raw' }

/** Nobody needs to review an empty line. */
const EMPTY_LINE = canonicalNodeJson({ type: 'paragraph' })

/** Returns the changes in the order of the page. Where blocks gave way to others, the removed ones come first. */
export function groupChanges(snapshot: readonly PageBlock[], current: readonly PageBlock[]): ReviewChange[] {
  const changes: ReviewChange[] = []
  function add(kind: ChangeKind, snapshotIndex: number, anchorIndex: number): void {
    const oldBlock = kind === 'added' ? undefined : snapshot[snapshotIndex]
    const newBlock = kind === 'removed' ? undefined : current[anchorIndex]
    if ((oldBlock ?? newBlock)?.text === EMPTY_LINE && kind !== 'rewritten') return
    const kinds = [oldBlock?.kind, newBlock?.kind]
    changes.push({
      id: `${kind}-${hashOf(`${oldBlock?.text ?? ''}\0${newBlock?.text ?? ''}`)}-${changes.length}`,
      kind,
      ...(oldBlock && { oldText: oldBlock.text }),
      ...(newBlock && { newText: newBlock.text }),
      anchorIndex,
      snapshotIndex,
      isFrontmatter: kinds.includes('frontmatter'),
      ...(kinds.includes('node') && { isNode: true }),
    })
  }

  const partners = partnersBesideHeader(snapshot, current)
  let next = 0
  for (const [index, block] of snapshot.entries()) {
    const place = partners[index]
    if (place === undefined) {
      add('removed', index, next)
      continue
    }
    while (next < place) add('added', index, next++)
    if (current[next]?.text !== block.text) add('rewritten', index, next)
    next++
  }
  while (next < current.length) add('added', snapshot.length, next++)
  return changes
}

/** Changes of the header are not offered for review, so a block of the body must never be paired with it. */
function partnersBesideHeader(snapshot: readonly PageBlock[], current: readonly PageBlock[]): Partners {
  const [header, newHeader] = [snapshot, current].map((blocks) => (blocks[0]?.kind === 'frontmatter' ? 1 : 0)) as [
    number,
    number,
  ]
  const partners = blockPartners(snapshot.slice(header), current.slice(newHeader), {
    textOf: ({ text }) => text,
    wordsOf: (block) => (block.kind === 'node' ? wordsOfNode(nodeOfBlock(block)) : block.text),
  })
  const inBody = partners.map((place) => (place === undefined ? undefined : place + newHeader))
  return header === 0 ? inBody : [newHeader === 0 ? undefined : 0, ...inBody]
}

/** Returns a change's id without its place in the list, which stays the same while other changes come and go. */
export function differenceOf(changeId: string): string {
  return changeId.slice(0, changeId.lastIndexOf('-'))
}

/**
 * Returns the text by which nodes are compared: block ids, remembered source texts and the order of keys do not count.
 */
export function canonicalNodeJson(node: EditorNode): string {
  return JSON.stringify(comparedNode(node, true), (_key, value: unknown) =>
    value && typeof value === 'object' && !Array.isArray(value)
      ? Object.fromEntries(Object.entries(value).sort(([a], [b]) => (a < b ? -1 : 1)))
      : value,
  )
}

/** Only blocks at the top level and in lists can be cited: anywhere else, a block id counts as a difference. */
function comparedNode({ attrs, content, ...node }: EditorNode, isCitable: boolean): EditorNode {
  const ignored = isCitable && canHaveBlockId(node.type) ? 'blockId' : SOURCE_ATTRIBUTES[node.type]
  const keptAttrs = Object.entries(attrs ?? {}).filter(([key]) => key !== ignored)
  const keptContent = withoutBlanksAtEnd(node.type, content ?? [])
  return {
    ...node,
    ...(keptAttrs.length > 0 && { attrs: Object.fromEntries(keptAttrs) }),
    ...(keptContent.length > 0 && {
      content: keptContent.map((child) => comparedNode(child, isCitable && isListNodeType(node.type))),
    }),
  }
}

/** A blank that the user has typed behind a paragraph is no change: it does not reach the file. */
function withoutBlanksAtEnd(type: string, content: EditorNode[]): EditorNode[] {
  const last = content.at(-1)
  if (type === 'codeBlock' || !last?.text || !/\s$/.test(last.text)) return content
  const text = last.text.trimEnd()
  return [...content.slice(0, -1), ...(text ? [{ ...last, text }] : [])]
}

/** Returns the 32-bit FNV-1a hash of the text. */
function hashOf(text: string): string {
  let hash = 2166136261
  for (let index = 0; index < text.length; index++) hash = Math.imul(hash ^ text.charCodeAt(index), 16777619)
  return (hash >>> 0).toString(36)
}
