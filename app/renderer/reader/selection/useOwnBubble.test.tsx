/*
 * Renders small readers into one element and checks by their text which of them sees the selection
 * held in the shared store.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { useOwnBubble } from './useOwnBubble.ts'

function Reader({ bookId }: { bookId: string }) {
  return `${bookId}: ${useOwnBubble(bookId).selectedText};`
}

test('a selection is shown only in its own reader, and closing that reader ends it', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  const element = document.createElement('div')
  const root = createRoot(element)
  function show(...ids: string[]): string {
    act(() => root.render(ids.map((id) => <Reader key={id} bookId={id} />)))
    return element.textContent
  }
  useTranslationStore.getState().setBubble({ bookId: 'article', selectedText: 'Ice', showActionBar: true })
  // The four calls run in order on one root. Removing "talk" leaves the selection alone, but
  // removing "article" closes it, so the last call finds no text.
  expect([show('article', 'talk'), show('article'), show('talk'), show('article')]).toEqual([
    'article: Ice;talk: ;',
    'article: Ice;',
    'talk: ;',
    'article: ;',
  ])
})
