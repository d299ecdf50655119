// Lets the user choose files, in the system's dialog or, in a plain browser page, in the browser's.

import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import { i18n } from '../../i18n/index.ts'
import type { BookSource } from '../../library/import/source.ts'
import { isDesktop, openDialog } from '../../platform/index.ts'

/**
 * Transcripts count as media and everything else as e-books, so a new kind in IMPORTED_EXTENSIONS
 * joins the e-books unless it is taken out here too.
 */
const { transcript, ...documents } = IMPORTED_EXTENSIONS
const MEDIA = [...transcript]
const EBOOKS = Object.values(documents).flat()

/** Returns an empty list when the user cancels. */
export async function pickImportFiles(): Promise<BookSource[]> {
  if (!isDesktop()) return pickInBrowser()
  const chosen = await openDialog({
    multiple: true,
    filters: [
      { name: i18n.t('import:filePicker.supported'), extensions: [...EBOOKS, ...MEDIA] },
      { name: i18n.t('import:filePicker.ebooks'), extensions: EBOOKS },
      { name: i18n.t('import:filePicker.media'), extensions: MEDIA },
    ],
  })
  // Brings the three possible answers into one shape: null becomes an empty list, a single path a
  // list of one, and a list stays as it is.
  return [chosen ?? []].flat().map((path) => ({ type: 'path', path }))
}

function pickInBrowser(): Promise<BookSource[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.multiple = true
    // The accept attribute wants extensions with a dot, separated by commas, which join puts in by
    // default.
    input.accept = [...EBOOKS, ...MEDIA].map((extension) => `.${extension}`).join()
    input.onchange = () => resolve([...(input.files ?? [])].map((file) => ({ type: 'file', file, path: file.name })))
    // Without this the promise would never settle after a cancel, and the dialog's isChoosing
    // would block every later choice.
    input.oncancel = () => resolve([])
    input.click()
  })
}
