// The rules of a summary's own page: what it may be called, and what it cites, for the knowledge map beside it.

import { bookIdOfTarget } from '@quillmere/core/wiki/bookLinks.ts'
import { replaceLinks } from '@quillmere/core/wiki/markdownLinks.ts'
import { ILLEGAL_TITLE_CHARS } from '@quillmere/core/wiki/titleRules.ts'
import { parseWikiLinkInner } from '@quillmere/core/wiki/wikiLinks.ts'
import { i18n } from '../i18n/index.ts'
import { resolveWikiLink, type TitleIndex } from '../wiki/links.ts'
import { titleOfRel } from '../wiki/paths.ts'
import { caseOnlyRenameMessage, renameOutput, validateKnowledgeName } from '../wiki/rename/renamePage.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'

/** Returns what is wrong with a trimmed title, or null. */
export function validateOutputTitle(title: string): string | null {
  if (title === '') return i18n.t('topics:errors.titleEmpty')
  if (ILLEGAL_TITLE_CHARS.test(title)) return i18n.t('topics:errors.titleIllegalChars')
  return title.startsWith('.') ? i18n.t('topics:errors.titleLeadingDot') : null
}

/**
 * Renames the summary, and returns its path afterwards. Fails with a message for the user, also when its text cannot be
 * saved.
 */
export async function renameOutputDoc(rel: string, typed: string): Promise<string> {
  const { root, tree } = useWikiStore.getState()
  const input = typed.trim()
  if (root === null || input === titleOfRel(rel)) return rel
  const problem = validateOutputTitle(input)
  if (problem !== null) throw new Error(problem)
  const verdict = validateKnowledgeName({ index: useWikiIndexStore.getState().index, tree, rel, input })
  switch (verdict.kind) {
    case 'same':
      return rel
    case 'case':
      throw new Error(caseOnlyRenameMessage())
    case 'invalid':
      throw new Error(verdict.message)
    case 'taken':
      throw new Error(i18n.t('topics:errors.pageNameTaken', { title: verdict.title }))
    case 'rename':
      return renameOutput(root, rel, verdict.title)
  }
}

export function outputCitedRels(index: WikiIndex, rel: string): string[] {
  return [...new Set(index.byRel.get(rel)?.outLinks)].filter((cited) => cited !== rel && index.byRel.has(cited))
}

/** Returns the ids of the cited blocks, in the order of the text, by the path of their page. */
export function outputCitedBlocks(text: string, names: TitleIndex): Map<string, string[]> {
  const blocks = new Map<string, string[]>()
  function note(inner: string): null {
    const { target, blockId } = parseWikiLinkInner(inner)
    const page = blockId !== null && !bookIdOfTarget(target) && resolveWikiLink(names, target, 'output')
    if (page) blocks.set(page.rel, [...new Set(blocks.get(page.rel)).add(blockId)])
    return null
  }
  replaceLinks(text, { wikiLink: note, destination: () => null })
  return blocks
}
