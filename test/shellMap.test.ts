// The knowledge map beside a page in the running application: in a topic, as a local graph, and over the whole window.

import { mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import {
  button,
  chooseInTabMenu,
  forgetTabs,
  fullMap,
  node,
  page,
  shareWindow,
  shownText,
  tab,
  wiki,
} from './sharedWindow.ts'
import { lakesFolder, pageOfTopic, topicFile } from './topicFolder.ts'

/**
 * Drives the knowledge map in one application window that all tests here share. The stored tabs
 * are deleted before each test, but the wiki folder is not reset, so a test that damages a file
 * has to restore it. The opening helpers build on each other: the draft is reached through
 * Turnover, and Turnover through its topic. Each of them waits for a visible result, so that the
 * test can go on at once.
 */
const DRAFT = '输出/Draft.md'

shareWindow({ width: 1400, height: 900 }, () => {
  const { files, rows } = lakesFolder()
  // The links in Turnover are what the tests click later: Weeds for the second pane, Draft for the
  // summary.
  const more = {
    ...topicFile('Tides'),
    'concepts/Turnover.md': pageOfTopic('Lakes', 'Twice a year. See [[Weeds]], [[Mud]] and [[Draft]].'),
    [DRAFT]: 'Begin with [[Mud]].\n\nThen more.\n',
  }
  return { files: { ...files, ...more }, rows }
})
// Leftover tabs would spoil the tab counts below. The hook needs `page`, which shareWindow sets
// before the first test.
beforeEach(forgetTabs)

const embedded = () => page.locator('[data-knowledge-map="embedded"]')
const drawer = () => page.locator('[data-map-drawer]')
/**
 * Both conditions must hold for one element: it has this id, and it is marked as current.
 */
const expectCentre = (id: string) => node(id).and(page.locator('[aria-current]')).waitFor()

async function openInTopic(title: string): Promise<void> {
  await wiki.open('Lakes')
  await page.getByRole('region', { name: 'This topic · Lakes' }).getByText(title, { exact: true }).click()
  await tab(title).waitFor()
}

async function openTurnover(): Promise<void> {
  await openInTopic('Turnover')
  await chooseInTabMenu('Turnover', 'Open in this page')
  await page.getByRole('region', { name: 'Local graph' }).waitFor()
}

/**
 * Ends when the map is centred on the draft, not merely when its tab is there.
 */
async function openDraft(): Promise<void> {
  await openTurnover()
  await page.locator('.page-link').getByText('Draft').click()
  await chooseInTabMenu('Draft', 'Open in this page')
  await expectCentre(`page:${DRAFT}`)
}

/**
 * Takes the first hit, so the title has to be one that the search ranks first.
 */
async function findInFullMap(title: string): Promise<void> {
  await fullMap().getByRole('combobox').fill(title)
  await page.getByRole('option').first().click()
}

test('a topic shows its map once it has a member, and the map opens over the window and comes back', async () => {
  await wiki.open('Tides')
  await shownText('Nothing here yet').waitFor()
  // A count does not wait. The text above shows that the topic is drawn, so zero means that it has
  // no map.
  expect(await embedded().count()).toBe(0)

  wiki.write('concepts/Ebb.md', pageOfTopic('Tides', 'The water leaves.'))
  await page.getByRole('button', { name: 'Topics', exact: true }).first().click()
  await wiki.open('Tides')
  await node('page:concepts/Ebb.md').waitFor()
  await button('View in full knowledge map').click()
  await fullMap().waitFor()
  // The embedded map gives way while the full one is open, and is back after closing.
  expect(await embedded().count()).toBe(0)
  await button('Close knowledge map').click()
  await embedded().locator(node('page:concepts/Ebb.md')).waitFor()
})

test('the drawer follows the focused tab, and only an Escape inside closes it', async () => {
  await openInTopic('Weeds')
  await button('Map').click()
  await expectCentre('page:输出/Weeds.md')
  await drawer().getByRole('region', { name: 'This topic · Lakes' }).getByText('On Ice', { exact: true }).click()
  await expectCentre('book:ice')
  await tab('Weeds').click()
  await expectCentre('page:输出/Weeds.md')

  // This click moves the focus out of the drawer, so the first Escape must leave it open. The
  // click on the canvas then fails if the drawer is gone, and brings the focus inside for the
  // second Escape.
  await shownText('Weeds keep the water clear.').click()
  await page.keyboard.press('Escape')
  await drawer()
    .getByRole('group', { name: 'Knowledge map canvas' })
    .click({ position: { x: 6, y: 6 } })
  // Counted before the Escape, to show that it closes the drawer and no tab.
  const tabs = await page.getByRole('tab').count()
  await page.keyboard.press('Escape')
  await drawer().waitFor({ state: 'detached' })
  expect([await page.getByRole('tab').count(), await embedded().count()]).toEqual([tabs, 0])
})

test('the local graph is a popover beside two panes, and stays open when the full map opens a page', async () => {
  await openTurnover()
  await page.locator('.page-link').getByText('Weeds').click()
  await page.getByRole('complementary').getByText('Related concepts').waitFor()
  // With a second pane the map leaves the page, and is then reached through the "Local graph"
  // button.
  await chooseInTabMenu('Weeds', 'Open in split view')
  await embedded().waitFor({ state: 'detached' })

  await button('Local graph').click()
  await button('Enlarge knowledge map').click()
  // This Escape may close the full map but not the popover under it, whose enlarge button is
  // clicked again below.
  await page.keyboard.press('Escape')
  await fullMap().waitFor({ state: 'detached' })
  await button('Enlarge knowledge map').click()
  await findInFullMap('Phosphorus')
  await button('Open', fullMap()).click()
  await tab('Phosphorus').waitFor()
  await embedded().waitFor()

  // An Escape in the assistant's panel closes only the panel.
  await page.locator('[data-assistant-disc]').press('Enter')
  await page.locator('[data-assistant-panel] textarea').press('Escape')
  await page.locator('[data-assistant-panel]').waitFor({ state: 'detached' })
  await embedded().waitFor()

  await page.keyboard.press('Escape')
  await embedded().waitFor({ state: 'detached' })
  // Turnover, Weeds and Phosphorus: the Escape closed no tab.
  expect(await page.getByRole('tab').count()).toBe(3)
  await button('Local graph').click()
  await embedded().waitFor()
  // A click outside closes the popover as well.
  await page.mouse.click(100, 600)
  await embedded().waitFor({ state: 'detached' })

  // In a narrower window the map is back inside the tab panel, although the split was made before.
  await page.setViewportSize({ width: 900, height: 900 })
  await page.getByRole('tabpanel').locator(node('page:concepts/Turnover.md')).waitFor()
})

test('the shortcuts of the tabs do nothing while the map covers them', async () => {
  await openInTopic('Weeds')
  await button('Map').click()
  await button('View in full knowledge map').click()
  await fullMap().waitFor()
  // The first two keys must do nothing, and the Escape closes the map. Control+w is pressed again
  // afterwards, to show that it does close the tab once nothing covers it.
  for (const keys of ['Control+w', 'Control+1', 'Escape']) await page.keyboard.press(keys)
  await fullMap().waitFor({ state: 'detached' })
  expect(await tab('Weeds').getAttribute('aria-selected')).toBe('true')
  await page.keyboard.press('Control+w')
  await tab('Weeds').waitFor({ state: 'detached' })
})

test('a summary cites a page from the full map at its caret, and is saved before that map opens', async () => {
  await openDraft()
  await shownText('Then more.').click()
  await page.keyboard.press('End')
  await page.keyboard.type(' See ')
  await button('Enlarge knowledge map').click()
  await fullMap().waitFor()
  // Read once, without polling: the text must be on disk by the time the map is visible.
  expect(wiki.read(DRAFT)).toContain('Then more. See')
  await findInFullMap('Weeds')
  await button('Cite in body').click()
  await page.getByText('Inserted into the body').waitFor()
  // Typed without a click, so the caret must be back in the body, right behind the new link.
  await page.keyboard.type('too.')
  await expect.poll(() => wiki.read(DRAFT)).toMatch(/Then more\. See \[\[Weeds\]\] ?too\./)
  expect(await fullMap().count()).toBe(0)

  const saved = wiki.read(DRAFT)
  // A folder in place of the file makes the next save fail. The map must then stay closed, because
  // it would open over text that is not stored.
  rmSync(join(wiki.root, DRAFT))
  mkdirSync(join(wiki.root, DRAFT))
  await page.keyboard.type(' Unsaved.')
  await button('Enlarge knowledge map').click()
  await page.getByText("Couldn't save the body. Try again, then open the map.").waitFor()
  expect(await fullMap().count()).toBe(0)
  rmSync(join(wiki.root, DRAFT), { recursive: true })
  wiki.write(DRAFT, saved)
})
