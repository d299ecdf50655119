// An open PDF document as the reader needs it. Loads the PDF library, so it is loaded only when a document is opened.

import { type PDFDocumentLoadingTask, type PDFPageProxy, PDFWorker, TextLayer } from 'pdfjs-dist'
import { FileParts } from '../../library/import/pdf/fileParts.ts'
import { openPdf } from '../../library/import/pdf/pdfDocument.ts'
import { isScanned, pageCountOf } from '../../library/import/pdf/pdfPages.ts'
import { fileSize } from '../../platform/index.ts'

/** The most pixels of a picture: more than the sharpest screens need, and less than a canvas may hold. */
const MAX_PIXELS = 2 ** 24

/** The size in CSS pixels, before the page is fitted into the column. */
export interface PageSize {
  width: number
  height: number
}

/** An open document. Its pages count from 1. */
export interface PdfBook {
  readonly pageCount: number
  /** True if the file claims more pages than are shown. */
  readonly hasMorePages: boolean
  readonly firstPage: PageSize
  /** True if the document holds only pictures of its pages. */
  readonly isScanned: Promise<boolean>
  sizeOf(page: number): Promise<PageSize>
  /** Resolves with a picture of the page, so many device pixels wide. */
  draw(page: number, width: number, signal: AbortSignal): Promise<HTMLCanvasElement>
  /** Lays transparent text that can be selected into the element. */
  layText(page: number, element: HTMLElement, signal: AbortSignal): Promise<void>
}

export interface PdfListeners {
  onOpen: (book: PdfBook) => void
  /** Called at most once, also when an open file can no longer be read. `onOpen` is not called after `onError`. */
  onError: (error: unknown) => void
}

/** Opens the document. Returns the function that closes it and ends the worker, which may be called at any time. */
export function openPdfBook(path: string, port: Worker, { onOpen, onError }: PdfListeners): () => void {
  const worker = new PDFWorker({ port: port as never }) // the worker's port is declared without a type
  let opened: PDFDocumentLoadingTask | undefined
  let isClosed = false

  async function open(): Promise<PdfBook> {
    const size = await fileSize(path)
    if (isClosed) throw new Error('The document was closed')
    const task = openPdf(new FileParts(path, size, fail), worker)
    const document = await task.promise
    opened = task
    const firstPage = await document.getPage(1)
    return {
      pageCount: pageCountOf(document),
      hasMorePages: pageCountOf(document) < document.numPages,
      firstPage: naturalSize(firstPage),
      isScanned: isScanned(document).catch(() => false), // a damaged page stays blank, which tells the user enough
      sizeOf: async (page) => naturalSize(await document.getPage(page)),
      draw: async (page, width, signal) => drawPicture(await document.getPage(page), width, signal),
      layText: async (page, element, signal) => layText(await document.getPage(page), element, signal),
    }
  }
  function fail(error: unknown): void {
    if (isClosed) return
    close()
    onError(error)
  }
  function close(): void {
    isClosed = true
    // The worker throws when it has to destroy a document that it is still opening. Nothing needs to be freed by then.
    const freeing = opened?.destroy().catch(() => {}) // the worker ends in any case
    void Promise.resolve(freeing).then(() => {
      worker.destroy()
      port.terminate()
    })
  }

  open().then((book) => isClosed || onOpen(book), fail)
  return close
}

function naturalSize(page: PDFPageProxy): PageSize {
  const { width, height } = page.getViewport({ scale: 1 })
  return { width, height }
}

async function drawPicture(page: PDFPageProxy, pixelWidth: number, signal: AbortSignal): Promise<HTMLCanvasElement> {
  signal.throwIfAborted()
  const { width, height } = naturalSize(page)
  const scale = Math.min(pixelWidth / width, Math.sqrt(MAX_PIXELS / (width * height)))
  const viewport = page.getViewport({ scale })
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  const task = page.render({ canvas, viewport })
  signal.addEventListener('abort', () => task.cancel(), { once: true })
  try {
    await task.promise
    return canvas
  } finally {
    page.cleanup()
  }
}

async function layText(page: PDFPageProxy, container: HTMLElement, signal: AbortSignal): Promise<void> {
  const textContentSource = await page.getTextContent()
  signal.throwIfAborted()
  container.replaceChildren()
  const layer = new TextLayer({ textContentSource, container, viewport: page.getViewport({ scale: 1 }) })
  signal.addEventListener('abort', () => layer.cancel(), { once: true })
  await layer.render()
}
