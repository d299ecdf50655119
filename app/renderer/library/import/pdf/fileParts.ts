// Hands a file to the PDF library part by part, as it asks for them: a scanned book can have hundreds of megabytes.

import { PDFDataRangeTransport } from 'pdfjs-dist'
import { readFile } from '../../../platform/index.ts'

export class FileParts extends PDFDataRangeTransport {
  readonly #path: string
  readonly #onError: (error: unknown) => void

  /** The library waits for ever for a part that cannot be read, so `onError` must end the work on the document. */
  constructor(path: string, size: number, onError: (error: unknown) => void) {
    super(size, null)
    this.#path = path
    this.#onError = onError
  }

  override requestDataRange(start: number, end: number): void {
    readFile(this.#path, { start, length: end - start })
      .then((part) => this.onDataRange(start, part))
      .catch(this.#onError)
  }
}
