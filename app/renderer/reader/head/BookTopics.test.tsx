/*
 * Draws the topics of a source from a small index and compares the row, written as one string,
 * with the expected one. Each case goes through `headOf`, which fills both stores before it
 * renders, since the component takes its topics and the wiki folder from there. Only what the row
 * shows is checked; no button is pressed.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { testEntry, testIndex } from '../../wiki/testing/testIndex.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { BookTopics } from './BookTopics.tsx'

let root: Root

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await i18n.changeLanguage('en')
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

/** Returns the texts of the head, with buttons in brackets and a star after the current topic. */
function headOf(bookId: string, currentRel: string | null, wikiRoot: string | null = '/wiki'): string {
  // A title doubles as the file name, so “Lakes” is found as `Lakes.md`, the form in which a case
  // passes `currentRel`.
  const topic = (title: string, bookIds: string[]) => testEntry(`${title}.md`, { bookIds })
  const index = testIndex(
    topic('Ice', ['b']),
    topic('Lakes', ['b']),
    topic('Trees', ['b']),
    topic('Why lakes turn green', []),
  )
  useWikiIndexStore.setState({ index, refresh: async () => {} })
  useWikiStore.setState({ root: wikiRoot })
  act(() => root.render(<BookTopics lead="EPUB" bookId={bookId} currentRel={currentRel} onOpenTopic={() => {}} />))
  return [...(document.body.firstElementChild?.children ?? [])]
    .map((part) => {
      const text = part.getAttribute('aria-label') ?? part.textContent ?? ''
      // A button that keeps the focus while disabled may carry only `aria-disabled`, so both forms
      // count.
      const isDisabled = part.matches('[disabled], [aria-disabled="true"]')
      const star = part.hasAttribute('aria-current') ? '*' : ''
      return part.tagName === 'BUTTON' ? `[${isDisabled ? 'no ' : ''}${text}${star}]` : text
    })
    .join(' ')
}

// Source `b` is in Ice, Lakes and Trees. Only two chips are shown, so Trees is left to the button
// for all topics; with Lakes as the current topic, Lakes moves before Ice.
test.each<[what: string, args: Parameters<typeof headOf>, head: string]>([
  ['from the second of its three topics', ['b', 'Lakes.md'], "EPUB · In topics [Lakes*] [Ice] [All topics it's in]"],
  ['from the library', ['b', null], "EPUB · In topics [Ice] [Lakes] [All topics it's in] [Add to topic]"],
  ['without any topic', ['new', null], 'EPUB · In topics Unsorted [Add to topic]'],
  ['without a wiki folder', ['new', null, null], 'EPUB · In topics Unsorted [no Add to topic]'],
  ['beside a topic that does not hold it', ['new', 'Why lakes turn green.md'], 'EPUB [Add to “Why lakes tu…”]'],
])('the topics and their buttons are right for a source opened %s', (_what, args, head) => {
  expect(headOf(...args)).toBe(head)
})
