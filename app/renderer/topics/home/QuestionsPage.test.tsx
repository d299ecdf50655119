/*
 * Checks that the state of the home survives the moment when the wiki folder becomes known, but
 * not a change to another folder. The test renders the real page against the real wiki store, and
 * reads the outcome from the pressed state of the "Map" button.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { QuestionsPage } from './QuestionsPage.tsx'

// The map itself draws nothing here, since the test only needs the button.
vi.mock('./HomeMap.tsx', () => ({ HomeMap: () => null }))

let root: Root

beforeEach(async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // A real `EventTarget` lets components add and remove their listeners on the media query.
  vi.stubGlobal('matchMedia', () => Object.assign(new EventTarget(), { matches: true }))
  await i18n.changeLanguage('en')
  await resetWiki()
  root = createRoot(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  act(() => root.unmount())
  document.body.replaceChildren()
})

const mapButton = () => document.querySelector<HTMLElement>('[aria-pressed]')

test('a click on "Map" counts before the wiki folder is known, and until another one is chosen', async () => {
  const folder = useWikiStore.getState().root
  // Puts the store back to the time before the folder is known, after `resetWiki` has set it.
  useWikiStore.setState({ root: null, isRootKnown: false })
  act(() => root.render(<QuestionsPage onOpenPage={vi.fn()} onOpenBook={vi.fn()} onOpenWorkbenchHome={vi.fn()} />))
  act(() => mapButton()?.click())
  expect(useWikiStore.getState().root).toBe(null)
  await act(() => vi.waitUntil(() => useWikiStore.getState().root === folder))
  expect(mapButton()?.ariaPressed).toBe('true')

  // A different root changes the key in `QuestionsPage`, so a new `Home` starts with the map off.
  await act(async () => useWikiStore.setState({ root: '/another' }))
  expect(mapButton()?.ariaPressed).toBe('false')
})
