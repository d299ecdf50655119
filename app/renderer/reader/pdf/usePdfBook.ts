// Holds a PDF document open for as long as its reader shows it.

import workerAddress from 'pdfjs-dist/build/pdf.worker.min.mjs?url'
import { useEffect, useState } from 'react'
import { i18n } from '../../i18n/index.ts'
import type { Book } from '../../library/book.ts'
import { isDesktop } from '../../platform/index.ts'
import { explainOpenFailure } from '../explainOpenFailure.ts'
import type { PdfBook } from './pdfBook.ts'

export interface OpenedPdf {
  pdf?: PdfBook
  error?: string
}

/** Returns the open document or the error, and neither while the document is being opened. */
export function usePdfBook({ id, filePath }: Book): OpenedPdf {
  const [opened, setOpened] = useState<OpenedPdf>({})

  // biome-ignore lint/correctness/useExhaustiveDependencies: another source may have the same file
  useEffect(() => {
    if (!isDesktop()) {
      setOpened({ error: i18n.t('reader:pdf.desktopOnly') })
      return
    }
    // Starting the worker takes as long as loading the library, so both begin at once.
    const worker = new Worker(workerAddress, { type: 'module' })
    let isOver = false
    let close = () => worker.terminate()
    const onError = (error: unknown) => setOpened({ error: explainOpenFailure(error, filePath) })
    import('./pdfBook.ts').then(({ openPdfBook }) => {
      if (!isOver) close = openPdfBook(filePath, worker, { onOpen: (pdf) => setOpened({ pdf }), onError })
    }, onError)
    return () => {
      isOver = true
      close()
      setOpened({})
    }
  }, [id, filePath])
  return opened
}
