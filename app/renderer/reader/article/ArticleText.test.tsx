/*
 * Renders an article into the document, clicks the word inside each link, and checks that the page
 * stays where it is and which addresses reach the platform's `openUrl`.
 */
import { act, createRef } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { DEFAULT_READER_SETTINGS } from '../../library/readerSettings.ts'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform } from '../../platform/index.ts'
import { ArticleText } from './ArticleText.tsx'

test('links lead from the page of the article into the system browser', () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  vi.stubGlobal('velto', {})
  const opened: string[] = []
  setPlatform({ ...browserPlatform, openUrl: async (url) => void opened.push(url) })
  // Against the source address, `/next` replaces the whole path and `#note` is added to it. The
  // last anchor has no address, so four clicks open three pages.
  const links = ['href="https://b.org/"', 'href="/next"', 'href="#note"', 'name="top"']
  const html = links.map((attribute) => `<a ${attribute}><b>x</b></a>`).join('')
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  act(() =>
    root.render(
      <ArticleText ref={createRef()} html={html} sourceUrl="https://a.org/ice/1" settings={DEFAULT_READER_SETTINGS} />,
    ),
  )
  // `dispatchEvent` returns false when the default was prevented. The click lands on the inner
  // `b`, so the link must be found from there.
  const leavesThePage = [...document.querySelectorAll('b')].map((word) =>
    word.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true })),
  )
  expect(leavesThePage).toEqual([false, false, false, false])
  expect(opened).toEqual(['https://b.org/', 'https://a.org/next', 'https://a.org/ice/1#note'])
  act(() => root.unmount())
})
