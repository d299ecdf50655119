// What a summary cites, for the knowledge map beside it.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { parseWikiLinkInner } from '@quillmere/core/wiki/wikiLinks.ts'
import { wikiLinkRegExp } from '@quillmere/core/wikiMarkup.ts'
import { resolveWikiLink, type TitleIndex } from '../wiki/links.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'

export function outputCitedRels(index: WikiIndex, rel: string): string[] {
  return [...new Set(index.byRel.get(rel)?.outLinks)].filter((cited) => cited !== rel && index.byRel.has(cited))
}

/** From the path of a cited page to the ids of its cited blocks, in the order of the text. */
export function outputCitedBlocks(text: string, names: TitleIndex): Map<string, string[]> {
  const blocks = new Map<string, string[]>()
  for (const [, inner = ''] of text.matchAll(wikiLinkRegExp())) {
    const { target, blockId } = parseWikiLinkInner(inner)
    const page = blockId !== null && !bookIdOfTarget(target) && resolveWikiLink(names, target, 'output')
    if (page) blocks.set(page.rel, [...new Set(blocks.get(page.rel)).add(blockId)])
  }
  return blocks
}
