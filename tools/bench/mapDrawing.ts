// How quickly the knowledge map opens, follows drags and zooms, and answers a hover and a key in its search, in wikis
// of three sizes.

import type { Page } from 'playwright-core'
import { sampleWiki } from '../../app/renderer/wiki/testing/sampleWiki.ts'
import { findOnMap, showTopicsHome, startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { makeFilesOld } from './oldFiles.ts'
import { bridgeFallsQuiet } from './typing.ts'

/**
 * `openLimit` applies twice for each size: to the local graph of a page and to the whole map.
 */
const SIZES = [
  { nodes: 1000, openLimit: 200 },
  { nodes: 5000, openLimit: 300 },
  { nodes: 15_500, openLimit: 600 },
]
const RUNS = 3
const FRAME_LIMIT_MS = 20
const ANSWER_LIMIT_MS = 50
/**
 * Bounds the driver's waits only. It is far above the limits, so a slow map yields a figure over
 * its limit instead of a timeout.
 */
const PATIENCE_MS = 120_000
/** The scale just before cards replace the nodes, at which the most nodes are in sight. */
const LEAST_SCALE = 0.505
/**
 * The keys go into the page as gestures, and the values name the figures. The order here is also
 * the order in which the gestures are made.
 */
const GESTURES = { pan: 'pan', zoom: 'zoom', node: 'drag of a node', region: 'drag of a region' }

type Gesture = keyof typeof GESTURES

export async function mapDrawingSpeed(): Promise<Measurement[]> {
  const measurements: Measurement[] = []
  for (const size of SIZES) measurements.push(...(await measureSize(size)))
  return measurements
}

/**
 * Runs all steps in one window, each building on the state that the last one left: local graph,
 * opening the map, panning its cards, then the gestures, hover and search at the small scale.
 */
async function measureSize({ nodes, openLimit }: (typeof SIZES)[number]): Promise<Measurement[]> {
  const { files, books, pages } = sampleWiki(nodes)
  const { app, root } = await startWithWiki({ files, rows: { books } })
  const { page } = app
  page.setDefaultTimeout(PATIENCE_MS)
  makeFilesOld(root, Object.keys(files))
  const measurements: Measurement[] = []
  function note(what: string, milliseconds: number, limit: number): void {
    measurements.push({ name: `map of ${nodes.toLocaleString('en')} nodes: ${what}`, milliseconds, limit })
  }

  // The last concept has the highest number in its title, so the search finds nothing else.
  const concept = pages.findLast(({ rel, text }) => rel.startsWith('concepts/') && text.includes('topic:'))?.title ?? ''
  const openedLocal: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const open = await findOnMap(page, concept)
    await page.evaluate(bridgeFallsQuiet)
    openedLocal.push(await open.evaluate(timeUntilDrawn, '[aria-label="Local graph"] [data-node-id]'))
  }
  note('page with local graph opened', median(openedLocal), openLimit)

  const toggle = (await showTopicsHome(page)).getByRole('button', { name: 'Map', exact: true })
  await page.evaluate(bridgeFallsQuiet)
  const opened: number[] = []
  for (let run = 0; run < RUNS; run++) {
    opened.push(await toggle.evaluate(timeUntilDrawn, '[data-card]'))
    // The same button closes the map again. If cards were still there in the next run,
    // `timeUntilDrawn` would find its selector at once and measure nothing but a frame. The last
    // run also ends closed, which is why the map is opened once more below.
    await toggle.click()
    await page.waitForTimeout(500)
  }
  note('opened', median(opened), openLimit)

  await toggle.click()
  await page.locator('[data-card]').first().waitFor()
  const surface = page.locator('[data-tier]')
  // Measured before `zoomTo`, while cards are drawn, because the gestures below run at a scale
  // where nodes have taken their place.
  note('pan of the cards, mean frame', await surface.evaluate(meanFrame, 'pan' as const), FRAME_LIMIT_MS)

  await findOnMap(page, concept)
  await surface.dispatchEvent('click')
  await zoomTo(page, LEAST_SCALE)
  for (const [gesture, what] of Object.entries(GESTURES)) {
    note(`${what}, mean frame`, await surface.evaluate(meanFrame, gesture as Gesture), FRAME_LIMIT_MS)
    await page.waitForTimeout(1000)
  }
  note('a hover', median(await surface.evaluate(hoverTimes)), ANSWER_LIMIT_MS)
  // `searchTimes` inserts at the caret, so text left in the field would become part of each
  // search.
  await page.getByRole('combobox').fill('')
  note('a key in the search', median(await page.getByRole('combobox').evaluate(searchTimes)), ANSWER_LIMIT_MS)
  await app.stop()
  return measurements
}

/**
 * Reads the current scale from the sheet's transform and turns the wanted change into one wheel
 * step. The formula fits a map that multiplies its scale by e^(-0.002 × delta): from 1 to 0.505,
 * ln(1 / 0.505) is about 0.683, which gives a delta of about 342.
 */
async function zoomTo(page: Page, wanted: number): Promise<void> {
  const scale = await page.locator('.map-sheet').evaluate((sheet) => new DOMMatrix(sheet.style.transform).a)
  // Wheel events go to whatever lies under the pointer, so it must be over the map first.
  // Afterwards it moves to the corner, away from the middle, where the gestures take place.
  await page.locator('[data-tier]').hover()
  await page.mouse.wheel(0, Math.log(scale / wanted) / 0.002)
  await page.mouse.move(2, 2)
  await page.waitForTimeout(500)
}

/**
 * Runs inside the page, so no round trip of the driver is counted. For the same reason it can use
 * nothing from this module except its arguments.
 */
async function timeUntilDrawn(button: HTMLElement | SVGElement, selector: string): Promise<number> {
  const start = performance.now()
  button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
  while (!document.querySelector(selector)) await new Promise((resolve) => setTimeout(resolve, 4))
  // The callback of `requestAnimationFrame` runs before the paint, and the timeout set in it runs
  // after, so the time includes drawing the frame.
  await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
  return performance.now() - start
}

/**
 * Returns the mean time of a frame during a gesture: one event for each frame, there and back, as fast as a brisk hand.
 */
async function meanFrame(surface: HTMLElement | SVGElement, gesture: Gesture): Promise<number> {
  const frames = 120
  // `requestAnimationFrame` itself serves as the promise's executor, so the promise resolves when
  // the next frame begins.
  const nextFrame = () => new Promise(requestAnimationFrame)
  const box = surface.getBoundingClientRect()
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  function nearest(selector: string): Element | undefined {
    const away = (element: Element) =>
      Math.hypot(element.getBoundingClientRect().x - x, element.getBoundingClientRect().y - y)
    // Distance is taken from an element's upper left corner to the middle of the surface. Without
    // a match this is undefined, and the gesture falls back to the surface.
    return [...surface.querySelectorAll(selector)].sort((a, b) => away(a) - away(b))[0]
  }
  // Undefined for `pan` and `zoom`, which hold no element. Below, this also selects the step: 4
  // pixels a frame with something held, 12 without.
  const held = { node: '[data-type="output"]', region: '[data-region]' }[gesture as string]
  const target = (held && nearest(held)) || surface
  // The press goes to the held element and bubbles up, while moves and release go to the surface.
  // `by` shifts the pointer left by that much and up by half of it.
  const send = (type: string, by: number) =>
    (type === 'pointerdown' ? target : surface).dispatchEvent(
      new PointerEvent(type, { bubbles: true, buttons: 1, clientX: x - by, clientY: y - by / 2 }),
    )

  if (gesture !== 'zoom') send('pointerdown', 0)
  await nextFrame()
  // The clock starts at a frame's beginning, after the press has been handled, so 120 whole frames
  // are counted.
  const start = performance.now()
  for (let frame = 1; frame <= frames; frame++) {
    // Frame 60 gives 60 steps, frame 61 gives 59 and frame 120 gives 0. A pan thus reaches 720
    // pixels and returns to its start. The wheel deltas, 60 times -6 and 60 times 6, cancel out as
    // well, so the next gesture meets the same view.
    const [steps, deltaY] = frame <= frames / 2 ? [frame, -6] : [frames - frame, 6]
    if (gesture === 'zoom') surface.dispatchEvent(new WheelEvent('wheel', { deltaY, clientX: x, clientY: y }))
    else send('pointermove', steps * (held ? 4 : 12))
    await nextFrame()
  }
  const mean = (performance.now() - start) / frames
  send('pointerup', 0)
  return mean
}

/**
 * Times at most nine nodes. The pauses let one hover end before the next begins, so that each
 * starts from a map without a hover.
 */
async function hoverTimes(surface: HTMLElement | SVGElement): Promise<number[]> {
  const times: number[] = []
  for (const node of [...surface.querySelectorAll('[data-type="output"]')].slice(0, 9)) {
    const start = performance.now()
    node.dispatchEvent(new PointerEvent('pointerover', { bubbles: true }))
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    times.push(performance.now() - start)
    await new Promise((resolve) => setTimeout(resolve, 200))
    // `pointerleave` does not bubble, so it is sent to the surface itself.
    surface.dispatchEvent(new PointerEvent('pointerleave'))
    await new Promise((resolve) => setTimeout(resolve, 200))
  }
  return times
}

async function searchTimes(field: HTMLElement | SVGElement): Promise<number[]> {
  const times: number[] = []
  field.focus()
  // The text grows by one character each time, so the eight times belong to searches for "o", "on"
  // and so on up to the full text.
  for (const key of 'on lakes') {
    const start = performance.now()
    // Fires the input events that typing causes, which assigning the field's value would not do.
    document.execCommand('insertText', false, key)
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)))
    times.push(performance.now() - start)
    await new Promise((resolve) => setTimeout(resolve, 100))
  }
  field.blur()
  return times
}
