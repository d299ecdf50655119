// Merges a range of blocks that both sides changed. In doubt both versions of a block stay: a word too many is the most
// harmless mistake.

import { type EditorNode, isListNodeType } from '@quillmere/core/wiki/editorNode.ts'
import {
  blockPartners,
  countsOf,
  haveCommonWords,
  type Partners,
  wordsOfNode,
} from '../../wiki/review/blockPartners.ts'
import { citableBlocksIn } from '../../wiki/review/carryBlockIds.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { diffRuns, equalItems } from '../../wiki/review/sequenceDiff.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { textOf } from './blockTexts.ts'
import { withBothEdits } from './carryLeafEdits.ts'
import { countsIn, missingWords, totalOf } from './lostBlocks.ts'
import { canMergeContainers, isContainer, type MergeContent, mergeContainer } from './mergeContainers.ts'
import { mergeModule } from './mergeModule.ts'

type Blocks = readonly EditorNode[]

/** What is merged with the user's version: a text that was written meanwhile, or the snapshot of a review. */
export type MergeKind = 'rewrite' | 'review'

/** A block of one side, in a range that both sides changed. */
interface SideBlock {
  block: EditorNode
  /** The index of the base block that it was made from. */
  from?: number
  isChanged: boolean
  /** The block's place among the base blocks. A block that was put in between two of them has a half, such as 1.5. */
  place: number
}

interface Side {
  blocks: readonly SideBlock[]
  /** The index of this side's version of each base block. */
  versions: Partners
}

/**
 * Pairs the blocks that both sides wrote alike, and those that were made from the same one. The others stand between
 * them in their places.
 */
export function mergeConflict(
  range: Versions<Blocks>,
  kind: MergeKind,
  mergeContent: MergeContent,
  mustStay: ReadonlySet<EditorNode>,
): EditorNode[] {
  const { base, ours, theirs } = range
  // The review's cards ask what became of the snapshot's blocks, and both have to pair the same ones.
  const versionsIn = (blocks: Blocks) =>
    kind === 'review' ? inverse(partnersOf(blocks, base), base.length) : partnersOf(base, blocks)
  const [our, their] = [sideOf(base, ours, versionsIn(ours)), sideOf(base, theirs, versionsIn(theirs))]
  const pairs = pairsOf(base, our, their).filter(([, place]) => !mustStay.has(theirs[place] as EditorNode))
  const isOurBlockLeft = ({ from, isChanged }: SideBlock) => isChanged || versionIn(their, from)?.isChanged === false
  function isTheirBlockLeft({ block, from, isChanged }: SideBlock): boolean {
    if (mustStay.has(block)) return true
    const [old, version] = [base[from ?? -1], versionIn(our, from)]
    if (kind === 'rewrite' || !old || version?.isChanged === false) return isChanged
    return isChanged && hasOwnWords(block, old, version?.block)
  }

  /** `cut` holds the lists of which only what the user wrote in them stays. */
  function mergeWith(accepted: ReadonlySet<SideBlock>, cut: ReadonlyMap<SideBlock, EditorNode[]>): EditorNode[] {
    const merged: EditorNode[] = []
    let [next, theirNext] = [0, 0]
    for (const [place, theirPlace] of [...pairs, [ours.length, theirs.length] as const]) {
      const ourOwn = our.blocks
        .slice(next, place)
        .filter((block) => accepted.has(block) || isOurBlockLeft(block))
        .flatMap((side) => cut.get(side)?.map((block) => ({ ...side, block })) ?? side)
      const theirOwn = their.blocks.slice(theirNext, theirPlace).filter(isTheirBlockLeft)
      merged.push(...inOrder(ourOwn, theirOwn))
      const [ourBlock, theirBlock] = [our.blocks[place], their.blocks[theirPlace]]
      if (ourBlock && theirBlock) {
        const versions = {
          base: base[ourBlock.from ?? -1] ?? ourBlock.block,
          ours: ourBlock.block,
          theirs: theirBlock.block,
        }
        merged.push(...(accepted.has(ourBlock) ? [ourBlock.block] : mergePair(versions, kind, mergeContent)))
      }
      next = place + 1
      theirNext = theirPlace + 1
    }
    return merged
  }

  const parts = kind === 'review' ? editedParts(our, their, pairs) : new Set<SideBlock>()
  const cut = kind === 'review' ? cutOffLists(range, our, their) : new Map<SideBlock, EditorNode[]>()
  const merged = mergeWith(parts, cut)
  return parts.size + cut.size === 0 || holdsAllWords(merged, range) ? merged : mergeWith(new Set(), new Map())
}

function sideOf(base: Blocks, blocks: Blocks, versions: Partners): Side {
  const side: SideBlock[] = []
  let first = 0
  for (const [index, version] of [...versions, blocks.length].entries()) {
    if (version === undefined) continue
    // Where several blocks gave way to others, the first new one stands in the place of the first old one, and so on.
    for (const block of blocks.slice(side.length, version)) {
      side.push({ block, isChanged: true, place: Math.min(first++, index - 0.5) })
    }
    const [block, old] = [blocks[version], base[index]]
    if (block && old) side.push({ block, from: index, isChanged: textOf(block) !== textOf(old), place: index })
    first = index + 1
  }
  return { blocks: side, versions }
}

function versionIn({ blocks, versions }: Side, from: number | undefined): SideBlock | undefined {
  return blocks[versions[from ?? -1] ?? -1]
}

function partnersOf(old: Blocks, now: Blocks): Partners {
  return blockPartners(old, now, { textOf, wordsOf: wordsOfNode })
}

function inverse(partners: Partners, count: number): Partners {
  const found: Partners = Array.from({ length: count })
  for (const [index, partner] of partners.entries()) if (partner !== undefined) found[partner] = index
  return found
}

function pairsOf(base: Blocks, ours: Side, theirs: Side): Array<readonly [number, number]> {
  /** Returns the places of the side's blocks that have no unchanged version on the other side. */
  const ownPlaces = (side: Side, other: Side) =>
    [...side.blocks.keys()].filter((place) => {
      const { block, from, isChanged } = side.blocks[place] as SideBlock
      const isThere = versionIn(other, from)?.isChanged === false
      // While its present version still stands there, an old block has not been put back.
      return !isThere || (isChanged && !haveCommonWords(block, base[from ?? -1] as EditorNode))
    })
  const [written, theirWritten] = [ownPlaces(ours, theirs), ownPlaces(theirs, ours)]
  const textsAt = ({ blocks }: Side, some: readonly number[]) =>
    some.map((place) => textOf((blocks[place] as SideBlock).block))
  const runs = diffRuns(textsAt(ours, written), textsAt(theirs, theirWritten))
  const equal = equalItems(runs, written.length).flatMap((index, place) =>
    index === undefined ? [] : [[written[place] ?? 0, theirWritten[index] ?? 0] as const],
  )
  const sameOrigin = ours.versions.flatMap((place, from) => {
    const theirPlace = theirs.versions[from]
    if (place === undefined || theirPlace === undefined) return []
    const isInOrder = equal.every(([other, theirOther]) => (other - place) * (theirOther - theirPlace) > 0)
    return isInOrder ? [[place, theirPlace] as const] : []
  })
  return [...equal, ...sameOrigin].sort(([a], [b]) => a - b)
}

/**
 * Returns the parts of each paragraph that the assistant has split, if the user has edited one of them. Beside that part
 * the old paragraph would double its words, so where the parts hold all of these, they are accepted together.
 */
function editedParts(
  ours: Side,
  theirs: Side,
  pairs: ReadonlyArray<readonly [number, number]>,
): ReadonlySet<SideBlock> {
  const edited = new Set<SideBlock>()
  for (const [index, [place, theirPlace]] of pairs.entries()) {
    const [first, old] = [ours.blocks[place], theirs.blocks[theirPlace]]
    if (!first || !old?.isChanged || isContainer(old.block)) continue
    const missingIn = (parts: readonly SideBlock[]) =>
      totalOf(missingWords(countsIn([old.block]), countsIn(parts.map(({ block }) => block))))
    let parts = [first]
    const [start, end] = [(pairs[index - 1]?.[0] ?? -1) + 1, pairs[index + 1]?.[0]]
    for (const next of ours.blocks.slice(start, end)) {
      const isFree = next !== first && !versionIn(theirs, next.from)
      if (isFree && missingIn([...parts, next]) < missingIn(parts)) parts = [...parts, next]
    }
    const isSplit = parts.length > 1 && missingIn(parts) === 0
    if (isSplit && parts.some(({ isChanged }) => isChanged)) for (const part of parts) edited.add(part)
  }
  return edited
}

/**
 * Returns each list that the assistant has cut off an old one, if the user has edited it, with what the user wrote there:
 * its other items come back in the old list.
 */
function cutOffLists({ base, theirs }: Versions<Blocks>, ours: Side, other: Side): Map<SideBlock, EditorNode[]> {
  const cut = new Map<SideBlock, EditorNode[]>()
  const wordsBack = countsIn(theirs)
  for (const side of ours.blocks) {
    const old = base[side.from ?? -1]
    if (!old || !side.isChanged || !isContainer(old) || versionIn(other, side.from)) continue
    if (missingWords(countsIn([old]), wordsBack).size === 0) cut.set(side, ownParts(side.block, old))
  }
  return cut
}

/**
 * Returns whether `merged` has each word of the snapshot and each that the user has typed since, except what the user
 * deleted.
 */
function holdsAllWords(merged: Blocks, { base, ours, theirs }: Versions<Blocks>): boolean {
  const [old, now, wanted] = [countsIn(base), countsIn(ours), countsIn(theirs)]
  for (const word of new Set([...old.keys(), ...now.keys()])) {
    wanted.set(word, (wanted.get(word) ?? 0) + (now.get(word) ?? 0) - (old.get(word) ?? 0))
  }
  return missingWords(wanted, countsIn(merged)).size === 0
}

/** Sorts by place. In the same place the user's block comes first, unless the user put it in between two blocks. */
function inOrder(ours: readonly SideBlock[], theirs: readonly SideBlock[]): EditorNode[] {
  const merged: EditorNode[] = []
  let next = 0
  for (const { block, place } of ours) {
    const isBetween = !Number.isInteger(place)
    for (let their = theirs[next]; their && (their.place < place || (isBetween && their.place === place)); ) {
      merged.push(their.block)
      their = theirs[++next]
    }
    merged.push(block)
  }
  return [...merged, ...theirs.slice(next).map(({ block }) => block)]
}

function mergePair(versions: Versions<EditorNode>, kind: MergeKind, mergeContent: MergeContent): EditorNode[] {
  const { base, ours, theirs } = versions
  const [text, ourText, theirText] = [base, ours, theirs].map(textOf)
  if (theirText === text || theirText === ourText) return [ours]
  if (ourText === text) return [theirs]
  if (canMergeContainers(versions)) return mergeContainer(versions, mergeContent)
  if (kind === 'review' && !hasOwnWords(theirs, base, ours)) return [ours]
  const isModule = [base, ours, theirs].every(({ type }) => type === 'interactiveModule')
  const block = isModule ? mergeModule(versions, kind === 'review') : withBothEdits(versions)
  if (block) return [block]
  // The other side has only taken words out, right where the user types on. Its version would say the rest twice.
  if (['paragraph', 'heading'].includes(theirs.type) && !hasOwnWords(theirs, base, ours)) return [ours]
  const ourIds = new Set(citableBlocksIn(ours).flatMap(({ attrs }) => attrs?.blockId ?? []))
  const others = withoutBlockIds(theirs, ourIds)
  // A review shows what was removed before what took its place, and brings it back there.
  return kind === 'review' ? [others, ours] : [...ownParts(ours, base), others]
}

/** Returns only what the user wrote in a list or a quote, since the other side has made something else of the rest. */
function ownParts(block: EditorNode, old: EditorNode): EditorNode[] {
  if (!isContainer(block) || !canMergeContainers({ base: old, ours: block, theirs: block }) || block.type === 'table') {
    return [block]
  }
  const [parts, oldParts] = [block.content ?? [], old.content ?? []]
  const inOld = equalItems(diffRuns(parts.map(textOf), oldParts.map(textOf)), parts.length)
  const content = parts.filter((_part, index) => inOld[index] === undefined)
  return content.length > 0 ? [{ ...block, content }] : []
}

/**
 * Returns whether words would be lost without `block`: it has some that its old version lacks, and the user has not put
 * it back in `ours`.
 */
function hasOwnWords(block: EditorNode, old: EditorNode, ours: EditorNode | undefined): boolean {
  const [counts, oldCounts] = [countsOf(wordsOfNode(block)), countsOf(wordsOfNode(old))]
  if (counts.entries().every(([word, count]) => count <= (oldCounts.get(word) ?? 0))) return false
  return !ours || !isMostOf(wordTokens(wordsOfNode(block)), wordTokens(wordsOfNode(ours)))
}

/** Returns whether all of the words stand in the others, in their order, and make at least half of them. */
function isMostOf(words: readonly string[], others: readonly string[]): boolean {
  let next = 0
  for (const word of others) if (word === words[next]) next++
  return next === words.length && 2 * words.length >= others.length
}

/** Takes these ids off the node: where both versions of a block stay, a citation can lead to only one of them. */
function withoutBlockIds(node: EditorNode, ids: ReadonlySet<unknown>): EditorNode {
  if (ids.size === 0) return node
  if (ids.has(node.attrs?.blockId)) return { ...node, attrs: { ...node.attrs, blockId: null } }
  return isListNodeType(node.type) ? { ...node, content: node.content?.map((c) => withoutBlockIds(c, ids)) } : node
}
