// One application on a filled wiki folder for all tests of a file, and the ways to its tabs and its map.

import type { Locator, Page, ViewportSize } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect } from 'vitest'
import { showTopicsHome, startWithWiki, type WikiOptions, type WikiWindow } from './wikiWindow.ts'

/** `wiki` and `page` are set before the first test runs. Every test file has its own copy of this module. */
export let wiki: WikiWindow
export let page: Page

/**
 * Starts the application for the tests of the file. Call this at its top. Each test begins at this size, and fails when
 * the page throws an error.
 */
export function shareWindow(size: ViewportSize, options: () => WikiOptions): void {
  const errors: string[] = []
  beforeAll(async () => {
    wiki = await startWithWiki(options())
    page = wiki.app.page
    page.setDefaultTimeout(20_000)
    page.on('pageerror', ({ message }) => errors.push(message))
  })
  beforeEach(async () => {
    await page.setViewportSize(size)
    return () => expect(errors.splice(0)).toEqual([])
  })
  afterAll(() => wiki?.app.stop())
}

/** Deletes the stored tabs. An open page stores its tabs when it is left, so it is left first. */
export async function forgetTabs(): Promise<void> {
  await showTopicsHome(page)
  await page.evaluate(() => {
    for (const key of Object.keys(localStorage)) if (key.startsWith('pageTabs:')) localStorage.removeItem(key)
  })
}

export const button = (name: string | RegExp, within: Page | Locator = page) =>
  within.getByRole('button', { name, exact: true })
export const tab = (name: string) => page.getByRole('tab', { name, exact: true })
export const shownPanel = () => page.locator('[data-tab-panel]:not([data-hidden-panel])')
export const shownText = (words: string) => shownPanel().getByText(words)
export const fullMap = () => page.getByRole('dialog', { name: 'Knowledge map' })
export const node = (id: string) => page.locator(`[data-node-id="${id}"]`)

export async function chooseInTabMenu(title: string, entry: string): Promise<void> {
  await tab(title).click({ button: 'right' })
  await page.getByRole('menuitem', { name: entry, exact: true }).click()
  await page.getByRole('menu').first().waitFor({ state: 'detached' })
}
