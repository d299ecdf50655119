// The places of the popups beside a selection, and the contents of the translation bubble.

import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { type TranslationAnswer, translateSelection } from '../../library/translations.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { TooltipProvider } from '../../ui/index.ts'
import { ABOVE, BELOW, placeActionBar, placePopup } from './placement.ts'
import { TranslationBubble } from './TranslationBubble.tsx'
import { translateInBubble } from './translateInBubble.ts'

// Vitest lifts this call above the imports, so translateInBubble receives the mocked module as
// well. Each test sets the answers it needs.
vi.mock('../../library/translations.ts')

const WORD = { width: 280, maxHeight: 220 }

// The rows use a reader of 1000 by 700. With y at 150 there are 130 pixels above, less than the
// minimum of 136, and 452 below, so the bubble goes below. With y at 160 there are 140 above, just
// enough, and the height shrinks to that. In the last row neither side has room, and the bubble
// ends at 700 - 68 - 4 = 628.
test.each([
  ['above', { x: 500, y: 300, yBottom: 320 }, [500, 288, ABOVE, 220]],
  ['below, where there is little room above', { x: 500, y: 150, yBottom: 170 }, [500, 180, BELOW, 220]],
  ['above still, when there is less below', { x: 500, y: 160, yBottom: 600 }, [500, 148, ABOVE, 140]],
  ['within the left edge', { x: 10, y: 300, yBottom: 320 }, [148, 288, ABOVE, 220]],
  ['within the right edge', { x: 990, y: 300, yBottom: 320 }, [852, 288, ABOVE, 220]],
  ['over the end of a selection that fills the view', { x: 500, y: -50, yBottom: 900 }, [500, 628, ABOVE, 220]],
])('the bubble stands %s', (_name, anchor, expected) => {
  const { clampedX, topPx, transform, maxHeight } = placePopup(anchor, WORD, { width: 1000, height: 700 })
  expect([clampedX, topPx, transform, maxHeight]).toEqual(expected)
})

test('the bubble is only as high as the room below the selection in a low window', () => {
  // Above there are only 40 pixels, below 300 - 80 - 78 = 142. The gap of 10 would put the top at
  // 90, but the bubble must end by 228, so it starts at 86.
  const place = placePopup({ x: 200, y: 60, yBottom: 80 }, WORD, { width: 400, height: 300 })
  expect(place).toEqual({ clampedX: 200, topPx: 86, transform: BELOW, maxHeight: 142 })
})

for (const seed of seedsWith(1)) {
  test(`no bubble leaves the reader, or covers the selection while a side has room, seed ${seed}`, () => {
    const { below: random } = seededRandom(seed)
    for (let round = 0; round < 500; round++) {
      // The bubble of 280 needs 296 with its margins, so even the narrowest reader here can hold
      // it.
      const container = { width: 300 + random(1000), height: 250 + random(800) }
      const y = random(container.height)
      const anchor = { x: random(container.width), y, yBottom: y + random(container.height - y) }
      const size = { width: 280, maxHeight: 150 + random(400) }
      const { clampedX, topPx, transform, maxHeight } = placePopup(anchor, size, container)
      // For a bubble above the selection, topPx is its lower edge. The check takes the full
      // maxHeight as the height, which is the worst case.
      const top = transform === ABOVE ? topPx - maxHeight : topPx
      const bottom = top + maxHeight
      // The numbers repeat the constants of placement.ts: 20 is the gap and margin above, 78 the
      // gap and reserve below, and 136 the least height. They must change together. Without room
      // on either side, the bubble may cover the selection.
      const hasRoom = Math.max(anchor.y - 20, container.height - anchor.yBottom - 78) >= 136
      const stands = {
        inside: clampedX >= 148 && clampedX <= container.width - 140 && top >= 0 && bottom <= container.height,
        free: !hasRoom || bottom < anchor.y || top > anchor.yBottom,
      }
      // The container and the anchor stand on both sides only so that a failure prints the input
      // that caused it.
      expect({ container, anchor, ...stands }).toEqual({ container, anchor, inside: true, free: true })
    }
  })
}

// The first two rows are the two sides of the limit: 68 - 20 = 48 is just enough for the bar, and
// 47 is not. In the third, half of 284 and the margin make 150, so the middle stops at 850.
test.each([
  ['above', { x: 500, y: 68, yBottom: 88 }, [500, 56, ABOVE]],
  ['below a selection right at the top', { x: 500, y: 67, yBottom: 87 }, [500, 97, BELOW]],
  ['within the edges', { x: 990, y: 300, yBottom: 320 }, [850, 288, ABOVE]],
])('the bar stands %s', (_name, anchor, expected) => {
  // The comparison relies on the order in which placeActionBar writes its properties. 284 is the
  // width of a bar with five buttons.
  expect(Object.values(placeActionBar(anchor, 284, 1000))).toEqual(expected)
})

const answer: TranslationAnswer = { translation: '湖', partOfSpeech: 'noun', explanation: '静水' }
const store = useTranslationStore
const text = () => document.querySelector('section')?.textContent
/**
 * Finds a button by its label, or by its text if it has none. A name that no button has presses
 * nothing, so the next expectation has to notice it.
 */
const press = (name: string) =>
  act(async () =>
    [...document.querySelectorAll('button')]
      .find((button) => (button.getAttribute('aria-label') ?? button.textContent) === name)
      ?.click(),
  )

/**
 * Joins the component to the real store, so that the tests run the whole way from a request to the
 * text on the screen.
 */
function Bubble({ onSave }: { onSave: () => unknown }) {
  const { bubble, closeBubble } = store()
  const size = { containerWidth: 1000, containerHeight: 700 }
  return <TranslationBubble bubble={bubble} {...size} onSave={onSave} onClose={closeBubble} onRetry={request} />
}
/**
 * Serves both as the first request and as the retry button's handler. The promise is dropped,
 * because the tests look at the store and the page instead.
 */
const request = () => void translateInBubble('No key')
const translate = () => act(async () => request())
const select = (selectedText: string) =>
  act(async () => {
    store.getState().closeBubble()
    store.getState().setBubble({ showActionBar: true, selectedText })
  })

let stop: () => void
const onSave = vi.fn()

beforeEach(async () => {
  // React wants this flag wherever act is used.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  await i18n.changeLanguage('en')
  // With a key in the store, a translation does not try to load one first.
  store.setState({ apiKey: 'sk-1' })
  const root = createRoot(document.body.appendChild(document.createElement('div')))
  await act(async () =>
    root.render(
      <TooltipProvider>
        <Bubble onSave={onSave} />
      </TooltipProvider>,
    ),
  )
  stop = () => act(() => root.unmount())
})
afterEach(() => {
  // The tree is unmounted before its element is removed from the page.
  stop()
  document.body.replaceChildren()
  // This also clears the call counts and the prepared answers, so none of them reaches the next
  // test.
  vi.resetAllMocks()
  vi.unstubAllGlobals()
})

test('a translation that fails says why, and can be tried again', async () => {
  await select('lake')
  // The store outlives the test, so the real function is kept to be put back.
  const { loadApiKey } = store.getState()
  await act(async () => store.setState({ apiKey: '', loadApiKey: () => Promise.reject(new Error('Locked key ring')) }))
  await translate()
  expect(text()).toBe('lakeLocked key ring')
  await act(async () => store.setState({ loadApiKey }))
  await press('Retry')
  expect(text()).toBe('lakeNo key')

  await act(async () => store.setState({ apiKey: 'sk-1' }))
  // The prefix is removed and the rest is cut at 80 characters, which is ten times "offline " with
  // its space.
  vi.mocked(translateSelection).mockRejectedValueOnce(new TypeError(`Error: ${'offline '.repeat(20)}`))
  await press('Retry')
  expect(text()).toBe(`lake${'offline '.repeat(10)}`)

  vi.mocked(translateSelection).mockResolvedValueOnce(answer)
  await press('Retry')
  expect(text()).toBe('lake湖noun · 静水Save as excerpt')
})

test('a late translation is not shown for another selection', async () => {
  const late = Promise.withResolvers<TranslationAnswer>()
  // The second request never settles. The bubble for "pond" must therefore still be loading when
  // the answer for "lake" arrives and is dropped.
  vi.mocked(translateSelection)
    .mockReturnValueOnce(late.promise)
    .mockReturnValueOnce(new Promise(() => {}))
  await select('lake')
  await translate()
  await select('pond')
  await translate()
  await act(async () => late.resolve(answer))
  expect(store.getState().bubble).toMatchObject({ selectedText: 'pond', loading: true, result: null })
})

test('a passage is saved once, however often the button is pressed', async () => {
  vi.mocked(translateSelection).mockResolvedValueOnce(answer)
  const saving = Promise.withResolvers<void>()
  onSave.mockReturnValue(saving.promise)
  await select('lake')
  await translate()
  await press('Save as excerpt')
  // The first save is still pending here, so this press must not start another.
  await press('Save as excerpt')
  await act(async () => {
    // The id arrives before the promise settles, as the button would otherwise be free again for a
    // moment.
    store.getState().setBubble({ savedId: 'c1' })
    saving.resolve()
  })
  expect([onSave.mock.calls.length, text()]).toEqual([1, 'lake湖noun · 静水Added to excerpts'])
})
