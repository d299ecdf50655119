// Opens PDF documents. A worker reads them, with the help of files that the application carries: without the character
// maps, the text of many Chinese documents would be missing.

import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDataRangeTransport,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  PDFWorker,
} from 'pdfjs-dist'
import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { fileSize } from '../../../platform/index.ts'
import type { BookSource } from '../source.ts'
import { FileParts } from './fileParts.ts'

GlobalWorkerOptions.workerSrc = workerAddress

/** Starting a worker takes longer than reading most documents, so the next one finds it running. */
const WORKER_IDLE_MS = 10_000

let sharedWorker: PDFWorker | null = null
let documentsOpen = 0
let retirement: ReturnType<typeof setTimeout>

/**
 * The bytes of `file` cannot be used afterwards. Destroying the task frees the document, and also its worker unless the
 * caller gave one.
 */
export function openPdf(file: ArrayBuffer | PDFDataRangeTransport, worker?: PDFWorker): PDFDocumentLoadingTask {
  return getDocument({
    ...(file instanceof ArrayBuffer ? { data: file } : { range: file, disableAutoFetch: true, disableStream: true }),
    worker,
    cMapUrl: '/pdf/cmaps/',
    iccUrl: '/pdf/iccs/',
    standardFontDataUrl: '/pdf/standard_fonts/',
    // A system without Times or Helvetica would draw a wider font in their widths, and letters would collide.
    useSystemFonts: false,
    wasmUrl: '/pdf/wasm/',
  })
}

/** Opens a document for as long as `read` needs it, and reads only those parts of the file that it asks for. */
export async function withPdf<T>(source: BookSource, read: (document: PDFDocumentProxy) => Promise<T>): Promise<T> {
  const unreadable = Promise.withResolvers<never>()
  const file =
    source.type === 'file'
      ? await source.file.arrayBuffer()
      : new FileParts(source.path, await fileSize(source.path), unreadable.reject)
  clearTimeout(retirement)
  documentsOpen++
  sharedWorker ??= new PDFWorker()
  const task = openPdf(file, sharedWorker)
  try {
    return await Promise.race([task.promise.then(read), unreadable.promise])
  } finally {
    await task.destroy()
    if (--documentsOpen === 0) retirement = setTimeout(retireWorker, WORKER_IDLE_MS)
  }
}

function retireWorker(): void {
  sharedWorker?.destroy()
  sharedWorker = null
}
