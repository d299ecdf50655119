/*
 * Renders one mounted component with changing texts and compares the index objects it gets, by
 * identity where nothing relevant changed and by content where a link or source did.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { updateIndexPage } from '../wiki/scan/scanWiki.ts'
import { emptyWikiIndex, type WikiIndex } from '../wiki/wikiIndex.ts'
import { useLiveWikiIndex } from './useLiveWikiIndex.ts'

const LAKES = 'questions/Lakes.md'
/**
 * `Ice.md` has to be in the index for `[[Ice]]` to resolve, and the 7 must survive the folding in
 * of unsaved text.
 */
const stored = updateIndexPage(updateIndexPage(emptyWikiIndex(), 'concepts/Ice.md', '', 1), LAKES, 'Deep.', 7)
let live = stored

function View({ text }: { text: string | null }) {
  live = useLiveWikiIndex(stored, LAKES, text)
  return null
}

test('plain typing keeps the very same index; a new link or source gives a new one', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const root = createRoot(document.createElement('div'))
  function indexFor(text: string | null): WikiIndex {
    act(() => root.render(<View text={text} />))
    return live
  }

  expect(indexFor('Deep and')).toBe(indexFor('Deep and cold.'))
  expect(indexFor('Under [[Ice]].').byRel.get(LAKES)).toMatchObject({ outLinks: ['concepts/Ice.md'], mtimeMs: 7 })
  expect(indexFor('---\nbook_ids: [walden]\n---\nUnder [[Ice]].').byRel.get(LAKES)?.bookIds).toEqual(['walden'])
  // Without text the hook passes on the index it was given, not a copy.
  expect(indexFor(null)).toBe(stored)
  act(() => root.unmount())
})
