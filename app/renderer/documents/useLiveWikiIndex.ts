// The index with one open page's unsaved text folded in. It is the same object for as long as that text changes
// nothing that listings and the map show, so typing a sentence draws none of them again.

import { useMemo } from 'react'
import { inputFromText, updateIndexPage } from '../wiki/scan/scanWiki.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'

export function useLiveWikiIndex(index: WikiIndex, rel: string, text: string | null): WikiIndex {
  const relations = useMemo(() => (text === null ? null : relationsIn(rel, text)), [rel, text])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `relations` stands for all of the text that matters
  return useMemo(
    () => (text === null ? index : updateIndexPage(index, rel, text, index.byRel.get(rel)?.mtimeMs ?? null)),
    [index, rel, relations],
  )
}

function relationsIn(rel: string, text: string): string {
  const entry = inputFromText(rel, text, null)
  if ('failed' in entry) return ''
  const { bookIds, linkNames, topic, referenceBooks, noResearchNote } = entry
  return JSON.stringify([bookIds, linkNames, topic, [...referenceBooks], noResearchNote])
}
