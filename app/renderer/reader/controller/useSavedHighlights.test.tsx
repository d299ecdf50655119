/*
 * Checks that useSavedHighlights passes on the positions of one book's excerpts. The reader is
 * mounted first and the wiki index is set afterwards, so the hook has to respond to a change of
 * the store.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, expect, test, vi } from 'vitest'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useSavedHighlights } from './useSavedHighlights.ts'

const marked: string[] = []
const addHighlight = (position: string) => void marked.push(position)

function Reader() {
  useSavedHighlights('walden', { ready: true, addHighlight })
  return null
}

afterEach(() => vi.unstubAllGlobals())

test('the passages that were excerpted from a book are marked in it, also when the wiki is read after the book', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // The loader does nothing here, so the marks can only come from the wiki index.
  useTranslationStore.setState({ loadBookTranslations: async () => {} })
  // Only the first target names walden and also has a position; its %2F is decoded to a slash,
  // which gives epubcfi(/6/4).
  const linkTargets = ['book:walden?pos=epubcfi(%2F6%2F4)', 'book:lakes?pos=epubcfi(%2F6%2F8)', 'book:walden', 'Ice']
  const root = createRoot(document.createElement('div'))
  act(() => root.render(<Reader />))
  const excerpts = testEntry('excerpts/Walden.md', { bookId: 'walden', linkTargets })
  act(() => useWikiIndexStore.setState({ index: testIndex(excerpts) }))
  expect(marked).toEqual(['epubcfi(/6/4)'])
  act(() => root.unmount())
})
