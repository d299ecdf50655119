// Follows the paragraph in which the user types when another writer moves it into a list or a quote, or out of one. The
// blocks around it are new then, so comparing them level by level does not find it.

import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { blockPartners, countsOf, wordsOfNode } from '../wiki/review/blockPartners.ts'

interface Paragraph {
  node: Node
  position: number
}

/** Returns the paragraphs, headings and code blocks at any depth, in the order of the page. */
export function paragraphsIn(doc: Node): Paragraph[] {
  const found: Paragraph[] = []
  doc.descendants((node, position) => {
    if (node.isTextblock) found.push({ node, position })
    return !node.isTextblock
  })
  return found
}

/** Returns which of the paragraphs in `wanted` is the one that holds the caret; undefined if that was removed. */
export function newPlaceOfParagraph(caret: ResolvedPos, wanted: Node): number | undefined {
  const paragraphs = paragraphsIn(caret.doc)
  const nodes = paragraphs.map(({ node }) => node)
  const newNodes = paragraphsIn(wanted).map(({ node }) => node)
  const wordsOf = (node: Node) => wordsOfNode(node.toJSON())
  const partners = blockPartners(nodes, newNodes, { textOf: wordsOf, wordsOf, canBecome: shareWord })
  const place = partners[paragraphs.findIndex(({ position }) => position === caret.before())]
  const [old, now] = [caret.parent, newNodes[place ?? -1]]
  return now && shareWord(old, now) ? place : undefined
}

function shareWord(old: Node, now: Node): boolean {
  if (old.type.spec.code || now.type.spec.code) return false
  const words = countsOf(now.textContent)
  return countsOf(old.textContent)
    .keys()
    .some((word) => words.has(word))
}
