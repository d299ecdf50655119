// Merges the two versions of a page that arise when somebody else writes it while the user types. Lines that only one
// side changed go in as they are. In lines that both changed, so do the words that only one side changed. Nothing that
// was written can be lost like this. Where both changed the same words, or the result would not read as the page that
// both had in mind, the user chooses a version.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../../wiki/format/topicDocSchema.ts'
import { wordTokens } from '../../wiki/review/wordTokens.ts'
import { mergeTexts, type Versions } from './mergeTexts.ts'
import { isNativePage, pageTextToBlocks } from './pageTextBlocks.ts'

/** The user made `typed` out of `base`, somebody else `rewritten`. Returns null when the user has to choose. */
export function mergeRewrittenText(base: string, typed: string, rewritten: string, rel: string): string | null {
  const isNative = isNativePage(rewritten, rel)
  const writtenOut = (text: string) => (isNative ? serializeNativeTopicDoc(toNativeTopicDoc(text)) : text)
  // The lines of JSON are so alike that they could be taken for each other, so a block counts as one line.
  const lineStart = isNative ? /(?<=\n)(?= {6}\{\n)/ : /(?<=\n)/
  try {
    const texts = { base: writtenOut(base), ours: writtenOut(typed), theirs: writtenOut(rewritten) }
    const merged = mergeTexts(texts, (text) => text.split(lineStart), mergeChangedLines)
    if (merged === null || !readsAsMerged(merged, texts, rel)) return null
    // If both sides wrote the same field, reading the JSON drops one of the two.
    return writtenOut(merged) === merged ? merged : null
  } catch {
    // A text that the editor cannot read cannot be merged.
    return null
  }
}

function mergeChangedLines(texts: Versions): string | null {
  // Lines that both sides added in the same place follow each other.
  return texts.base === '' ? texts.ours + texts.theirs : mergeTexts(texts, wordTokens, () => null)
}

/**
 * Changes that are sound by themselves can mean something else together, such as a new row in a table that has lost a
 * column. Then a block or a cell is missing, or there is one that nobody wrote.
 */
function readsAsMerged(merged: string, { base, ours, theirs }: Versions, rel: string): boolean {
  const placesIn = (...texts: string[]) => texts.flatMap((text) => placesOf(pageTextToBlocks(text, rel))).sort()
  return placesIn(merged, base).join() === placesIn(ours, theirs).join()
}

/** Returns the type of each node, behind the types of the nodes around it. */
function placesOf(nodes: readonly EditorNode[], parents = ''): string[] {
  return nodes.flatMap(({ type, content = [] }) => [parents + type, ...placesOf(content, `${parents}${type}/`)])
}
