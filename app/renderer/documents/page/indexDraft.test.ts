/*
 * Types five drafts into an open page under fake timers and counts how often the index is given
 * the text.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { createIndexDraft } from './indexDraft.ts'
import { createOpenPage } from './openPage.ts'
import { draftOfText } from './pageDraft.ts'

const REL = 'concepts/Lake.md'

test.each([
  ['a short page after each key', 'Short. ', 5],
  ['a long page only in a pause', 'Long. '.repeat(5000), 1],
])('at a human pace the index reads %s', (_name, text, readings) => {
  vi.useFakeTimers()
  const applyDraft = vi.spyOn(useWikiIndexStore.getState(), 'applyDraft').mockImplementation(() => {})
  const page = createOpenPage('/wiki', REL)
  const stop = createIndexDraft(page).start()
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
    vi.restoreAllMocks()
  })
  // Keys come 200 ms apart. The short page's 100 ms delay runs out between them, giving five
  // calls; the long one has over 30,000 characters, so each key restarts its 1000 ms.
  for (const typed of ['g', 'gr', 'gre', 'gree', 'green']) {
    page.store.setState({ draft: draftOfText(REL, text + typed) })
    vi.advanceTimersByTime(200)
  }
  vi.advanceTimersByTime(2000)
  expect(applyDraft).toHaveBeenCalledTimes(readings)
  expect(applyDraft).toHaveBeenLastCalledWith(REL, `${text}green`)
})
