// The test gives each page a size, since elements have none in its environment.

import { createRef, type Ref } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Book } from '../../library/book.ts'
import { DEFAULT_READER_SETTINGS } from '../../library/readerSettings.ts'
import type { NonEpubReaderHandle, ReaderSelection } from '../types.ts'
import { PdfReader } from './PdfReader.tsx'
import type { PdfBook } from './pdfBook.ts'

/**
 * Also the height of the view, so one page fills it exactly.
 */
const PAGE_HEIGHT = 1000
const moment = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms))

/** The test holds this text back. Page 12 is never in sight. */
const textOfPage12 = Promise.withResolvers<void>()
/**
 * The text of a page is its number and a space, so a selection across pages reads as a row of
 * numbers.
 */
const pdf: PdfBook = {
  pageCount: 60,
  firstPage: { width: 600, height: PAGE_HEIGHT },
  isScanned: Promise.resolve(false),
  hasMorePages: false,
  sizeOf: async () => ({ width: 600, height: PAGE_HEIGHT }),
  draw: async () => document.createElement('canvas'),
  async layText(page, element) {
    if (page === 12) await textOfPage12.promise
    element.innerHTML = `<span>${page} </span>`
  },
}
// `vi.mock` runs before the imports, but `pdf` is read only when the hook is called, and by then
// it is set.
vi.mock('./usePdfBook.ts', () => ({ usePdfBook: () => ({ pdf }) }))

let root: Root

beforeEach(() => {
  vi.stubGlobal('matchMedia', () => new EventTarget())
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(onResize: (entries: unknown[]) => void) {
        // Reports a width of 800 once, after the constructor has returned; a call from inside it
        // would come before the caller holds the observer.
        queueMicrotask(() => onResize([{ contentRect: { width: 800 } }]))
      }
      observe() {}
      disconnect() {}
    },
  )
  Range.prototype.getBoundingClientRect = () => new DOMRect()
  const { prototype } = HTMLElement
  vi.spyOn(prototype, 'clientHeight', 'get').mockReturnValue(PAGE_HEIGHT)
  vi.spyOn(prototype, 'offsetHeight', 'get').mockReturnValue(PAGE_HEIGHT)
  // A plain function, since the getter needs its element as `this`: `pdf-page-5` lies at (5 - 1) *
  // 1000 = 4000.
  vi.spyOn(prototype, 'offsetTop', 'get').mockImplementation(function (this: HTMLElement) {
    return (Number(this.id.slice('pdf-page-'.length)) - 1) * PAGE_HEIGHT
  })
  root = createRoot(document.body.appendChild(document.createElement('div')))
})

afterEach(() => {
  root.unmount()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

function open(position: string, ref?: Ref<NonEpubReaderHandle>, onSelect = (_: ReaderSelection) => {}): void {
  const book = { id: 'ponds', format: 'pdf', progress: { cfiPosition: position } } as Book
  root.render(
    <PdfReader
      ref={ref ?? null}
      book={book}
      settings={DEFAULT_READER_SETTINGS}
      onProgress={() => {}}
      onSelect={onSelect}
    />,
  )
}

test('a long selection holds the text of all its pages, even of those that are no longer drawn', async () => {
  const reader = createRef<NonEpubReaderHandle>()
  const selected: ReaderSelection[] = []
  open('page:5', reader, (selection) => selected.push(selection))
  const textOf = (page: number) => document.querySelector(`#pdf-page-${page} span`)?.firstChild
  const laidText = (page: number) => vi.waitUntil(() => textOf(page), { timeout: 20_000 })
  // Reads `begin`, so it can be called only once that is set. The release, too, is sent from page
  // 5, and reaches the listeners around it only while that text is still in the document.
  const mouse = (type: string) => begin.parentElement?.dispatchEvent(new MouseEvent(type, { bubbles: true }))

  const begin = await laidText(5)
  mouse('mousedown')
  getSelection()?.setPosition(begin, 0)
  await moment()
  await reader.current?.jumpTo('page:20')
  const end = await laidText(20)
  // Offset 2 ends the selection after “20”, before the space.
  getSelection()?.extend(end, 2)
  await moment()
  mouse('mouseup')
  await moment(50)
  // The button is up, but page 12 lies inside the selection and has no text yet, so nothing may be
  // reported.
  expect(selected).toEqual([])

  textOfPage12.resolve()
  await expect.poll(() => selected).toHaveLength(1)
  const pages = Array.from({ length: 16 }, (_, index) => index + 5)
  expect(selected).toMatchObject([{ cfiRange: 'page:5', selectedText: pages.join(' ') }])
  // Page 10 has given up its picture while the selection still keeps its text; once the selection
  // collapses, the text goes too.
  expect(document.querySelector('#pdf-page-10 canvas')).toBeNull()

  getSelection()?.setPosition(end, 0)
  await expect.poll(() => textOf(10)).toBeUndefined()
})

// The book opens at 3992, 8 above the top of page 5. Space and PageDown add 875 each: 3992 + 2 *
// 875 = 5742. An arrow moves by 40, so three down and one up give 4072. End stops one view before
// the end, at 60,000 - 1000.
test.each([
  ['Space and PageDown', [' ', 'PageDown'], 5742],
  ['Shift+Space', ['Shift+ '], 3117],
  ['a page down and up again', ['PageDown', 'PageUp'], 3992],
  ['a held arrow', ['ArrowDown', 'ArrowDown', 'ArrowDown', 'ArrowUp'], 4072],
  ['End', ['End'], 59_000],
  ['Home after End', ['End', 'Home'], 0],
])('%s scrolls although the pages take their places meanwhile', async (_, keys, place) => {
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockReturnValue(60 * PAGE_HEIGHT)
  open('page:5')
  const scroller = await vi.waitUntil(() => document.querySelector<HTMLElement>('[data-page-keys]'))
  // Returns false if a listener has called `preventDefault`, which works only on a `cancelable`
  // event.
  const press = (name: string) => {
    const [key, shiftKey] = [name.replace('Shift+', ''), name.startsWith('Shift+')]
    return scroller.dispatchEvent(new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true }))
  }
  // The keys come without a pause, so a scroll still under way must not swallow the step of the
  // next key.
  expect(keys.map(press)).not.toContain(true) // otherwise the browser would scroll as well
  await expect.poll(() => scroller.scrollTop, { timeout: 5000 }).toBe(place)
})
