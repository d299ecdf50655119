/*
 * Runs the tabs hook in a mounted React root under fake timers, inside a component that copies the
 * hook's latest result into `tabs`. Layouts are written and compared as short strings, where `*`
 * follows the active tab of a pane and `+` precedes a pinned one. `show` stores such a layout and
 * then mounts the hook, `line` reads the state on screen and `storedLine` what was saved. Changes
 * of width go through the shared `screenWidth`, and time passes only through `settle`, so a save
 * that is still waiting can be told from a finished one.
 */
import { act } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { finishWork } from '../../platform/ending.ts'
import { appContextTabSets } from '../../tools/appContext.ts'
import { confirmAction } from '../../widgets/confirmAction.ts'
import { registerPageWriter } from '../../wiki/pageWriteHolds.ts'
import type { PageTabsAction } from '../../wiki/tabs/pageTabsReducer.ts'
import { loadTabsState, saveTabsState } from '../../wiki/tabs/storedTabs.ts'
import { findTabByRel, type PageTabsState } from '../../wiki/tabs/tabsState.ts'
import { lineOf, tabsFrom } from '../../wiki/testing/tabLayouts.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { type PageTabs, type PageTabsOptions, TABS_PERSIST_DELAY_MS, usePageTabs } from './usePageTabs.ts'

// Vitest lifts this call above the imports, so the hook's modules already get the mock, and no
// question waits for a real answer.
vi.mock('../../widgets/confirmAction.ts')

let root: Root
let tabs: PageTabs

const KEY = 'pageTabs:M'
/**
 * One object is both the query result and the event source, so a test can change the width under a
 * mounted hook.
 */
const screenWidth = Object.assign(new EventTarget(), { matches: true })
const settle = () => act(() => vi.advanceTimersByTimeAsync(TABS_PERSIST_DELAY_MS))
const line = () => lineOf(tabs.state)
/**
 * Every page counts as existing here, so the line shows what was stored and not what a filter left
 * of it.
 */
const storedLine = () => lineOf(loadTabsState(KEY, 'M', () => true) as PageTabsState)

async function setWide(isWide: boolean): Promise<void> {
  // `matches` changes before the event goes out, so that whoever reads it in response finds the
  // new width.
  screenWidth.matches = isWide
  await act(async () => screenWidth.dispatchEvent(new Event('change')))
  await settle()
}

function Workspace(options: PageTabsOptions) {
  tabs = usePageTabs('M', { storageKey: KEY, ...options })
  return null
}

function show(stored: string, options: PageTabsOptions = {}): void {
  // The layout must be in storage before the first render, because the hook looks for it in a
  // layout effect on mounting.
  saveTabsState(KEY, tabsFrom(stored))
  act(() => root.render(<Workspace {...options} />))
}

function press(target: Element, key: KeyboardEventInit): Promise<unknown> {
  return act(async () => target.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true })))
}

/** Returns an open view of the page, whose text cannot be saved until `mend` is called. */
function unsavable(rel: string) {
  let canSave = false
  const stop = registerPageWriter({ root: '/wiki', rel, save: async () => canSave, onHoldChange() {} })
  // With `using`, the writer is unregistered at the end of the test even if an expectation fails.
  return { [Symbol.dispose]: stop, mend: () => (canSave = true) }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  root = createRoot(document.createElement('div'))
  vi.stubGlobal('matchMedia', () => screenWidth)
  vi.mocked(confirmAction).mockReset()
  // The object outlives a test, so the width that an earlier one left has to be put back.
  screenWidth.matches = true
  // Without a root the hook would give up its tabs at once on a narrow window, without trying to
  // save.
  useWikiStore.setState({ root: '/wiki' })
})
afterEach(() => act(() => root.unmount()))

test('the stored layout is neither restored nor overwritten before the index knows the main page', async () => {
  show('M a*', { pageExists: () => false })
  await settle()
  expect([line(), tabs.restored, storedLine()]).toEqual(['M*', false, 'M a*'])

  // The new `pageExists` runs the restoring effect again: `M a*` comes back first, and `b` is then
  // added to it.
  act(() => root.render(<Workspace pageExists={() => true} />))
  act(() => tabs.openPeek('b'))
  await settle()
  expect(storedLine()).toBe('M a b*')
  expect(appContextTabSets()).toMatchObject([{ mainRel: 'M', focusedRel: 'b' }])
  act(() => root.render(null))
  expect(appContextTabSets()).toEqual([])
})

// Each ending comes while the save of `b` is still waiting for its delay, so it passes only if
// that save is flushed.
test.each([
  ['the user leaves its page', () => act(() => root.render(null))],
  ['the application ends', finishWork],
  ['the window becomes narrow', () => setWide(false)],
])('a tab is remembered although %s right after it was opened', async (_what, happen) => {
  show('M a*')
  act(() => tabs.openPeek('b'))
  await happen()
  expect(storedLine()).toBe('M a b*')
})

test('a narrow window shows the main page alone, and a wide one brings the tabs back', async () => {
  show('M a* |> b*')
  await setWide(false)
  expect([line(), tabs.enabled, appContextTabSets()]).toEqual(['M*', false, []])
  await setWide(true)
  expect(line()).toBe('M a* |> b*')
})

test('a narrow window keeps its tabs while one of them cannot be saved', async () => {
  using page = unsavable('a')
  show('M a* b')
  await setWide(false)
  expect([line(), tabs.enabled]).toEqual(['M a* b', true])

  // Mending alone starts no new attempt: the hook saves again when its state changes, which
  // choosing `b` brings about.
  page.mend()
  act(() => tabs.openPeek('b'))
  await settle()
  expect(line()).toBe('M*')
  expect(confirmAction).not.toHaveBeenCalled()
})

test.each<[string, (tabId: string, pane: string) => PageTabsAction, string]>([
  ['closing it', (tabId) => ({ type: 'close', tabId }), 'M* |> b*'],
  ['following a link in it', (tabId) => ({ type: 'navigate', tabId, rel: 'c' }), 'M* |> c* b'],
  ['closing its pane', (_tabId, pane) => ({ type: 'closePane', pane }), 'M*'],
])('a tab that cannot be saved asks once before %s', async (_name, actionFor, left) => {
  using _page = unsavable('a')
  show('M* |> a* b')
  const found = findTabByRel(tabs.state, 'a')
  const leave = () => tabs.dispatch(actionFor(found?.tab.id ?? '', found?.pane.id ?? ''))

  vi.mocked(confirmAction).mockResolvedValueOnce(false).mockResolvedValueOnce(true)
  // Both calls start before either is answered. The first marks `a` as leaving, so the second
  // returns false without using up the queued yes.
  await act(() => Promise.all([leave(), leave()]))
  expect([line(), vi.mocked(confirmAction).mock.calls.length]).toEqual(['M* |> a* b', 1])
  await act(leave)
  expect(line()).toBe(left)
})

test.each<[KeyboardEventInit, string, string]>([
  [{ key: 'Escape' }, 'div', 'M +p b*'],
  [{ key: 'Escape' }, 'input', 'M +p a* b'],
  [{ key: 'Escape', repeat: true }, 'div', 'M +p a* b'],
  [{ key: 'w', ctrlKey: true }, 'input', 'M +p b*'],
  [{ key: 'W', metaKey: true, shiftKey: true }, 'div', 'M +p a* b'],
  [{ key: '1', metaKey: true }, 'input', 'M* +p a b'],
  [{ key: '8', ctrlKey: true }, 'div', 'M +p a* b'],
  [{ key: '9', ctrlKey: true }, 'div', 'M +p a b*'],
])('the key %o in a %s leaves the tabs %s', async (key, tag, expected) => {
  show('M +p a* b')
  // The element has to be in the document, or the key would not bubble up to the listener on the
  // window.
  await press(document.body.appendChild(document.createElement(tag)), key)
  expect(line()).toBe(expected)
})

test('no key closes a pinned tab', async () => {
  show('M +p*')
  await press(document.body, { key: 'Escape' })
  await press(document.body, { key: 'w', ctrlKey: true })
  expect(line()).toBe('M +p*')
})
