// The text of a page as tools show it: without its header and its block ids.

import { bookIdOfTarget } from '../../wiki/bookLinks.ts'
import { splitPage } from '../../wiki/headerLines.ts'
import { extractLinkTargets } from '../../wiki/pageLinks.ts'
import { BLOCK_ID_TAIL } from '../../wikiMarkup.ts'

const BLOCK_ID_TAILS = new RegExp(BLOCK_ID_TAIL.source, 'gm')

export function wikiBody(markdown: string): string {
  return splitPage(markdown).body.trim()
}

export function stripBlockIds(body: string): string {
  return body.replace(BLOCK_ID_TAILS, '')
}

/** Returns the ids of the sources that a body cites, each once. */
export function bookLinkIds(body: string): string[] {
  return [...new Set(extractLinkTargets(body).flatMap((target) => bookIdOfTarget(target) ?? []))]
}
