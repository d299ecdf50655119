// In a test no element has a size, so each page is given one.

import { createRef } from 'react'
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Book } from '../../library/book.ts'
import { DEFAULT_READER_SETTINGS } from '../../library/readerSettings.ts'
import type { NonEpubReaderHandle, ReaderSelection } from '../types.ts'
import { PdfReader } from './PdfReader.tsx'
import type { PdfBook } from './pdfBook.ts'

const PAGE_HEIGHT = 1000
const moment = (ms = 0) => new Promise((resolve) => setTimeout(resolve, ms))

/** Held back by the test. Page 12 is never in sight. */
const textOfPage12 = Promise.withResolvers<void>()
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
vi.mock('./usePdfBook.ts', () => ({ usePdfBook: () => ({ pdf }) }))

let root: Root

beforeEach(() => {
  vi.stubGlobal('matchMedia', () => new EventTarget())
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(onResize: (entries: unknown[]) => void) {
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

test('a long selection holds the text of all its pages, even of those that are no longer drawn', async () => {
  const reader = createRef<NonEpubReaderHandle>()
  const selected: ReaderSelection[] = []
  const book = { id: 'ponds', format: 'pdf', progress: { cfiPosition: 'page:5' } } as Book
  root.render(
    <PdfReader
      ref={reader}
      book={book}
      settings={DEFAULT_READER_SETTINGS}
      onProgress={() => {}}
      onSelect={(selection) => selected.push(selection)}
    />,
  )
  const textOf = (page: number) => document.querySelector(`#pdf-page-${page} span`)?.firstChild
  const laidText = (page: number) => vi.waitUntil(() => textOf(page), { timeout: 20_000 })
  const mouse = (type: string) => begin.parentElement?.dispatchEvent(new MouseEvent(type, { bubbles: true }))

  const begin = await laidText(5)
  mouse('mousedown')
  getSelection()?.setPosition(begin, 0)
  await moment()
  await reader.current?.jumpTo('page:20')
  const end = await laidText(20)
  getSelection()?.extend(end, 2)
  await moment()
  mouse('mouseup')
  await moment(50)
  expect(selected).toEqual([])

  textOfPage12.resolve()
  await expect.poll(() => selected).toHaveLength(1)
  const pages = Array.from({ length: 16 }, (_, index) => index + 5)
  expect(selected).toMatchObject([{ cfiRange: 'page:5', selectedText: pages.join(' ') }])
  expect(document.querySelector('#pdf-page-10 canvas')).toBeNull()

  getSelection()?.setPosition(end, 0)
  await expect.poll(() => textOf(10)).toBeUndefined()
})
