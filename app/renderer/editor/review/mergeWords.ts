// Merges a paragraph that both sides changed, each in a place of its own. Where the places touch, no merge can know
// what the sentence should say.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Versions } from '../../wiki/review/mergeLists.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { sharedEnds } from './sharedEnds.ts'

type Words = readonly EditorNode[]

/** A paragraph that shares less with its old version may be another paragraph. */
const MIN_KEPT_SHARE = 0.5

/** Returns null unless at least one word that neither side changed lies between the two changes. */
export function mergeWords({ base, ours, theirs }: Versions<EditorNode>): EditorNode[] | null {
  const words = wordsOf(base)
  const edits = [ours, theirs].map((changed) => changeBetween(words, wordsOf(changed)))
  const [first, second] = edits.sort((a, b) => a.from - b.from)
  if (!first || !second || first.to >= second.from) return null
  const [start, between, end] = [words.slice(0, first.from), words.slice(first.to, second.from), words.slice(second.to)]
  if (letterCount([...start, ...between, ...end]) < MIN_KEPT_SHARE * letterCount(words)) return null
  return joined([...start, ...first.words, ...between, ...second.words, ...end])
}

/** Returns one change, from the first difference to the last: a rewritten sentence is not many changed words. */
function changeBetween(old: Words, now: Words): { from: number; to: number; words: Words } {
  const isSame = (word?: EditorNode, other?: EditorNode) => JSON.stringify(word) === JSON.stringify(other)
  const { start: from, end } = sharedEnds(old, now, isSame)
  return { from, to: old.length - end, words: now.slice(from, now.length - end) }
}

function wordsOf({ content = [] }: EditorNode): Words {
  return content.flatMap((node) =>
    node.text === undefined ? [node] : wordTokens(node.text).map((text) => ({ ...node, text })),
  )
}

function letterCount(words: Words): number {
  return words.reduce((sum, { text }) => sum + (text === undefined ? 1 : text.replace(/[^\p{L}\p{N}]/gu, '').length), 0)
}

function joined(words: Words): EditorNode[] {
  const nodes: EditorNode[] = []
  for (const word of words) {
    const last = nodes.at(-1)
    const continues = last?.text !== undefined && word.text !== undefined
    if (continues && JSON.stringify(last.marks) === JSON.stringify(word.marks)) {
      nodes[nodes.length - 1] = { ...last, text: `${last.text}${word.text}` }
    } else nodes.push(word)
  }
  return nodes
}
