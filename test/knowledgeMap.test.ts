// The knowledge map under a real pointer, wheel and keyboard.

import { expect, test } from 'vitest'
import { button, fullMap, node, page, shareWindow, wiki } from './sharedWindow.ts'
import { lakesFolder, pageOfTopic, topicFile } from './topicFolder.ts'
import { showTopicsHome } from './wikiWindow.ts'

const MUD = 'page:输出/Mud.md'
const TURNOVER = 'page:concepts/Turnover.md'
const LAKES = 'page:questions/Lakes.md'

shareWindow({ width: 1400, height: 900 }, () => {
  const { files, rows } = lakesFolder()
  // Draft cites the block of Mud that ends in `^kept`, and Blank cites nothing; the last test
  // depends on both.
  const more = {
    ...topicFile('Tides'),
    'concepts/Ebb.md': pageOfTopic('Tides', 'The water leaves.'),
    '输出/Mud.md': pageOfTopic('Lakes', 'Mud remembers.\n\nIt keeps the phosphorus. ^kept'),
    '输出/Draft.md': 'As [[Mud#^kept]] says.\n',
    '输出/Blank.md': 'Nothing is cited yet.\n',
  }
  return { files: { ...files, ...more }, rows }
})

const surface = () => page.getByRole('group', { name: 'Knowledge map canvas' })
const details = () => page.getByRole('region', { name: 'Node details' })
const expectTier = (tier: string) => expect.poll(() => surface().getAttribute('data-tier')).toBe(tier)
const opacityOf = (id: string) => node(id).evaluate((element) => getComputedStyle(element).opacity)
const focusedName = () => page.evaluate(() => document.activeElement?.ariaLabel)
/**
 * A precision of -0.7 allows a difference below 10^0.7 / 2, which is about 2.5 px on each axis.
 */
const near = ({ x, y }: { x: number; y: number }) => ({ x: expect.closeTo(x, -0.7), y: expect.closeTo(y, -0.7) })

/**
 * Measures the drawn symbol alone, since the box of the whole node may also take in its label,
 * which would shift the centre.
 */
async function glyphOf(id: string): Promise<{ x: number; y: number }> {
  const box = await node(id).locator('svg').boundingBox()
  if (!box) throw new Error(`${id} is not drawn`)
  return { x: box.x + box.width / 2, y: box.y + box.height / 2 }
}

/**
 * Ends with the map switched on in either case. A map that is already shown is first switched off,
 * so that the second click opens it anew; one that is off needs a single click. Waiting for Mud
 * makes sure that nodes are drawn before a test measures them.
 */
async function showWholeMap(): Promise<void> {
  const toggle = button('Map', await showTopicsHome(page))
  if ((await toggle.getAttribute('aria-pressed')) === 'true') await toggle.click()
  await toggle.click()
  await node(MUD).waitFor()
}

async function drag(from: { x: number; y: number }, dx: number, dy: number): Promise<void> {
  await page.mouse.move(from.x, from.y)
  await page.mouse.down()
  // The way is split into four moves, so the map sees a pointer that travels and not one single
  // jump.
  await page.mouse.move(from.x + dx, from.y + dy, { steps: 4 })
  await page.mouse.up()
}

test('the wheel and a pinch zoom the map at the pointer, not the page, and a click on a far card zooms in again', async () => {
  await showWholeMap()
  const pointer = await glyphOf(MUD)
  const widthOf = async () => (await node(MUD).boundingBox())?.width ?? 0
  const width = await widthOf()
  await page.mouse.move(pointer.x, pointer.y)
  await page.mouse.wheel(0, -100)
  // Browsers report a pinch on a touchpad as a wheel event with Control held, so this stands for
  // the pinch.
  await page.keyboard.down('Control')
  await page.mouse.wheel(0, -10)
  await page.keyboard.up('Control')
  // The plain wheel step of 100 adds 0.2 to the exponent and the pinch step of 10 adds 0.1.
  // Together they scale by e^0.3, about 1.35, so a node 100 px wide grows to 135 px. Precision 0
  // allows less than half a pixel of difference.
  await expect.poll(widthOf).toBeCloseTo(width * Math.exp(0.2 + 0.1), 0)
  // The glyph has to stay under the pointer that zoomed it. The inner width would change if the
  // browser had zoomed the page instead.
  expect([await glyphOf(MUD), await page.evaluate(() => innerWidth)]).toEqual([near(pointer), 1400])

  await page.mouse.wheel(0, 700)
  await expectTier('far')
  // In the far tier no single node is in the document, only cards for topics, so the way back in
  // goes through a card.
  expect(await page.locator('[data-node-id]').count()).toBe(0)
  await button('Topic: Tides').click()
  await expectTier('near')
  await page.getByRole('navigation', { name: 'Map location' }).getByText('Tides').waitFor()
})

test('a hover dims all but the neighbours; a line ends short of its nodes, and its tooltip explains it', async () => {
  await showWholeMap()
  await node(MUD).hover()
  // The dimming is polled because it need not be there at once. When it has arrived, the neighbour
  // can be read without waiting.
  await expect.poll(() => opacityOf('book:ice')).toBe('0.25')
  expect(await opacityOf(TURNOVER)).toBe('1')

  // Drags the node to a free place, where no other label can lie across the line.
  const start = await glyphOf(TURNOVER)
  await drag(start, -250, 0)
  const [from, to] = [await glyphOf(TURNOVER), await glyphOf(MUD)]
  // Gives the point that lies `px` pixels from Turnover on the way to Mud. From (0, 0) to (200,
  // 150) the length is 250, so `along(50)` takes the part 0.2 and returns (40, 30).
  const along = (px: number) => {
    const part = px / Math.hypot(to.x - from.x, to.y - from.y)
    return { x: from.x + (to.x - from.x) * part, y: from.y + (to.y - from.y) * part }
  }
  const hasInk = (point: { x: number; y: number }) =>
    page.locator('[data-tier] canvas').evaluate((canvas: HTMLCanvasElement, { x, y }) => {
      // Turns the window position into one on the canvas and reads the 3 by 3 pixels around it.
      // Untouched pixels are zero in all four channels, so a single other value counts as ink.
      // This needs one canvas pixel for each CSS pixel.
      const box = canvas.getBoundingClientRect()
      return canvas
        .getContext('2d')
        ?.getImageData(x - box.x - 1, y - box.y - 1, 3, 3)
        .data.some(Boolean)
    }, point)
  expect([await hasInk(along(4)), await hasInk(along(70))]).toEqual([false, true])
  await page.mouse.move(along(70).x, along(70).y)
  await expect.poll(() => surface().getAttribute('title')).toBe('"Turnover" links to "Mud" in its body')
  // Moved nodes keep their places and the window is shared, so Turnover goes back for the tests
  // that follow.
  await drag(from, 250, 0)
})

test('dragging moves the map even beyond its canvas; moved nodes and regions stay where they were left', async () => {
  await showWholeMap()
  const [mud, ice] = [await glyphOf(MUD), await glyphOf('book:ice')]
  const box = (await surface().boundingBox()) ?? { x: 0, y: 0 }
  // Starts 10 px inside the left edge and ends 30 px outside it, so the map must go on following a
  // pointer that has left the canvas.
  await drag({ x: box.x + 10, y: box.y + 10 }, -40, 30)
  expect(await glyphOf(MUD)).toEqual(near({ x: mud.x - 40, y: mud.y + 30 }))

  await drag(await glyphOf(MUD), 25, -15)
  // The two drags add up: -40 + 25 = -15 across and 30 - 15 = 15 down. The zero says that letting
  // go of a dragged node does not count as a click, which would show the details.
  expect([await glyphOf(MUD), await details().count()]).toEqual([near({ x: mud.x - 15, y: mud.y + 15 }), 0])
  const title = (await page.locator(`[data-region-title="${LAKES}"]`).boundingBox()) ?? box
  await drag({ x: title.x + 5, y: title.y + 5 }, 40, 0)
  // Ice moved 40 px to the left with the map and 40 px back with its region, so only the 30 px
  // downwards remain.
  expect(await glyphOf('book:ice')).toEqual(near({ x: ice.x, y: ice.y + 30 }))

  const places = () =>
    page.locator('[data-node-id]').evaluateAll((nodes) => nodes.map(({ style }) => style.left + style.top))
  const left = await places()
  // Closes the map and opens it again, so the places compared next have outlived the drawing they
  // were made in.
  await showWholeMap()
  expect(await places()).toEqual(left)
})

test('a click shows the details, and a double click opens the page, even if the details then cover the pointer', async () => {
  await showWholeMap()
  await node(MUD).click()
  await details().getByText('Summary · Lakes').waitFor()
  // A click near the corner, away from the nodes, takes the selection back.
  await surface().click({ position: { x: 5, y: 5 } })
  await details().waitFor({ state: 'detached' })

  const { x, y } = await glyphOf(MUD)
  // Both clicks go to one fixed point beside the glyph. After the first one the details may lie
  // there, and the second must still count for the node.
  await page.mouse.dblclick(x + 28, y + 10)
  await page.getByRole('tab', { name: 'Mud', exact: true }).waitFor()
})

test('the map says when its filter hides everything, and the search also finds hidden nodes', async () => {
  await showWholeMap()
  await button('Type: All').click()
  // `all` does not wait for elements, so without this the loop could run over an empty menu and
  // switch nothing off.
  await page.getByRole('menuitemcheckbox').first().waitFor()
  for (const type of await page.getByRole('menuitemcheckbox').all()) await type.click()
  await page.keyboard.press('Escape')
  await page.getByText('No results for the current type filter').waitFor()

  await page.getByRole('combobox').pressSequentially('U')
  // The arrow keys move through the suggestions while the text stays in the field. The next
  // letters therefore complete "Urv", which is found inside "Survey" without regard to case.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowDown']) await page.keyboard.press(key)
  await page.keyboard.type('rv')
  expect(await page.getByRole('option').allTextContents()).toEqual(['Source · Survey'])
  await page.keyboard.press('Enter')
  await details().getByText('Survey').waitFor()
  // Nodes are drawn again although the filter had hidden them all before the choice.
  expect(await page.locator('[data-node-id]').count()).toBe(4)
})

test('the enlarged map keeps the focus inside, closes step by step with Escape, and gives the focus back', async () => {
  await wiki.open('Draft')
  await button('Enlarge knowledge map').click()
  await expect.poll(focusedName).toBe('Search pages or sources')
  // Two steps back from the search lead to the button for the page, and one step forward from
  // there reaches the close button. The focus never leaves the enlarged map.
  for (const _ of [1, 2]) await page.keyboard.press('Shift+Tab')
  expect(await focusedName()).toBe('Back to this page')
  await page.keyboard.press('Tab')
  expect(await focusedName()).toBe('Close knowledge map')

  await button('Topic: All').click()
  await page.getByRole('menuitemradio', { name: 'Tides' }).click()
  await button('Type: All').click()
  await page.getByRole('menuitemcheckbox').first().waitFor()
  await page.keyboard.press('Escape')
  // The menu must be gone before the search is filled, or the first Escape of the loop could go to
  // it and shift the count of steps.
  await page.getByRole('menu').first().waitFor({ state: 'detached' })
  await fullMap().getByRole('combobox').fill('mu')
  const shown = () =>
    Promise.all([page.getByRole('listbox'), fullMap().getByRole('navigation'), fullMap()].map((part) => part.count()))
  // The columns count the suggestions, the map location and the enlarged map. The first Escape
  // takes away the suggestions and the second the chosen topic; the third closes the map, which
  // shows in the focus check after the loop.
  for (const expected of [
    [1, 1, 1],
    [0, 1, 1],
    [0, 0, 1],
  ]) {
    await expect.poll(shown).toEqual(expected)
    await page.keyboard.press('Escape')
  }
  await expect.poll(focusedName).toBe('Enlarge knowledge map')

  await button('Go to: Draft').click()
  await button('Go to: Draft').waitFor({ state: 'detached' })
})

test("a summary's map quotes the cited passages, and shows a hint when the summary cites nothing", async () => {
  await wiki.open('Draft')
  await button('Enlarge knowledge map').click()
  await node(MUD).press('Enter')
  await details().getByText('Cited in this doc', { exact: true }).waitFor()
  // Only the cited block is quoted: neither the paragraph before it nor the marker `^kept`
  // appears.
  expect(await details().getByLabel('Cited source excerpt').textContent()).toBe('It keeps the phosphorus.')
  await button('Close knowledge map').click()

  await wiki.open('Blank')
  // The panel must be there first, or a count of zero would only mean that nothing has been drawn
  // yet.
  await button('Browse wiki').waitFor()
  expect(await page.locator('[data-node-id]').count()).toBe(0)
})
