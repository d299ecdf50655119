// Tells what became of each block of a page in another version of it. The cards of the review and the merges ask
// here, so that they never take the same block for two different ones.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { diffRuns, equalItems } from './sequenceDiff.ts'
import { wordTokens } from './wordTokens.ts'

/** The index of the new block for each old one. Undefined for a block that was removed or written anew. */
export type Partners = Array<number | undefined>

export interface BlockReader<Block> {
  /** Returns the text by which two blocks are equal. */
  textOf(block: Block): string
  /** Returns the block's words, which tell how much it has in common with another block. */
  wordsOf(block: Block): string
}

interface Words {
  firstLine: string
  counts: ReadonlyMap<string, number>
  letters: number
  isEmpty: boolean
}

/** How many letters two blocks share in common words, and what part that is of both. */
interface Likeness {
  common: number
  share: number
}

interface Pair extends Likeness {
  index: number
  place: number
}

/** Two blocks are alike that share at least this much of the shorter one. */
const LEAST_SHARED = 0.3
/** About the most pairs compared in a run of changed blocks. In a longer run, only blocks near the same place are. */
const MOST_COMPARED = 10_000

const knownWords = new WeakMap<object, Words>()

/**
 * Pairs equal blocks first, in the order of the page, and then the most alike of those between them. A block that
 * resembles no other has no partner, except where a single block gave way to a single other. Nor has one that has moved
 * past others.
 */
export function blockPartners<Block extends object>(
  old: readonly Block[],
  now: readonly Block[],
  { textOf, wordsOf }: BlockReader<Block>,
): Partners {
  const isEmpty = (block: Block) => countedWords(block, wordsOf).isEmpty
  const [oldTexts, nowTexts] = [old.map(textOf), now.map(textOf)]
  const runs = diffRuns(oldTexts, nowTexts)
  const partners: Partners = equalItems(runs, old.length)
  const gone = new Set(runs.flatMap(({ from, to }) => oldTexts.slice(from, to)))
  const moved = gone.intersection(new Set(runs.flatMap(({ bFrom, bTo }) => nowTexts.slice(bFrom, bTo))))

  for (const { from, to, bFrom, bTo } of runs) {
    const left = range(from, to).filter((index) => !moved.has(oldTexts[index] ?? ''))
    const free = range(bFrom, bTo).filter((place) => !moved.has(nowTexts[place] ?? ''))
    for (const [index, place] of changedPartners(left, free, (index, place) => {
      const [block, other] = [old[index], now[place]]
      return block && other && !isEmpty(block) && !isEmpty(other) ? likenessOf(block, other, wordsOf) : null
    })) {
      partners[index] = place
    }
  }
  return partners
}

/** `likenessAt` returns null for two blocks that cannot be partners. */
function changedPartners(
  old: readonly number[],
  now: readonly number[],
  likenessAt: (index: number, place: number) => Likeness | null,
): Array<readonly [number, number]> {
  if (old.length === 0 || now.length === 0) return []
  const reach = Math.max(1, MOST_COMPARED / old.length / 2)
  const pairs: Pair[] = []
  for (const [index, block] of old.entries()) {
    if (old.length * now.length === 1) break
    const middle = (index * now.length) / old.length
    for (let place = Math.max(0, Math.floor(middle - reach)); place < Math.min(now.length, middle + reach); place++) {
      const likeness = likenessAt(block, now[place] ?? -1)
      if (likeness && likeness.common > 0) pairs.push({ index, place, ...likeness })
    }
  }

  const chosen: Pair[] = []
  for (const pair of pairs.sort((a, b) => b.common - a.common || b.share - a.share)) {
    if (chosen.every(({ index, place }) => (pair.index - index) * (pair.place - place) > 0)) chosen.push(pair)
  }
  chosen.sort((a, b) => a.index - b.index)

  const found: Array<readonly [number, number]> = []
  let [next, nextPlace] = [0, 0]
  for (const { index, place } of [...chosen, { index: old.length, place: now.length }]) {
    const [block, other] = [old[next], now[nextPlace]]
    const gaveWay = index - next === 1 && place - nextPlace === 1
    if (gaveWay && block !== undefined && other !== undefined && likenessAt(block, other) !== null) {
      found.push([block, other])
    }
    const [partner, newPartner] = [old[index], now[place]]
    if (partner !== undefined && newPartner !== undefined) found.push([partner, newPartner])
    ;[next, nextPlace] = [index + 1, place + 1]
  }
  return found
}

/** Two blocks that have too little in common share nothing. */
function likenessOf<Block extends object>(a: Block, b: Block, wordsOf: (block: Block) => string): Likeness {
  const [words, otherWords] = [countedWords(a, wordsOf), countedWords(b, wordsOf)]
  // A list or a table is the same one while its first line is, whatever became of the lines below.
  let common = words.firstLine === otherWords.firstLine ? words.letters + otherWords.letters : 0
  for (const [word, count] of words.counts) {
    common += word.length * Math.min(count, otherWords.counts.get(word) ?? 0)
  }
  if (common < LEAST_SHARED * Math.min(words.letters, otherWords.letters)) return { common: 0, share: 0 }
  return { common, share: common / (words.letters + otherWords.letters || 1) }
}

function countedWords<Block extends object>(block: Block, wordsOf: (block: Block) => string): Words {
  const known = knownWords.get(block)
  if (known) return known
  const text = wordsOf(block)
  const [firstLine = ''] = text.trim().split('\n', 1)
  const words = { firstLine, counts: countsOf(text), letters: 0, isEmpty: firstLine === '' }
  for (const [word, count] of words.counts) words.letters += word.length * count
  knownWords.set(block, words)
  return words
}

/** Returns the node's text, and what its links, pictures and formulas are made of. */
export function wordsOfNode({ text, attrs, content }: EditorNode): string {
  if (text !== undefined) return text
  if (content) return content.map(wordsOfNode).join(content.some((child) => child.text !== undefined) ? '' : '\n')
  return ` ${Object.values(attrs ?? {})
    .filter((value) => typeof value === 'string')
    .join(' ')} `
}

/** Returns how often each word stands in the text. Blanks and signs are no words, and capitals make no difference. */
function countsOf(text: string): Map<string, number> {
  const counts = new Map<string, number>()
  for (const token of wordTokens(text.toLowerCase())) {
    if (/[\p{L}\p{N}]/u.test(token)) counts.set(token, (counts.get(token) ?? 0) + 1)
  }
  return counts
}

function range(from: number, to: number): number[] {
  return Array.from({ length: to - from }, (_, index) => from + index)
}
