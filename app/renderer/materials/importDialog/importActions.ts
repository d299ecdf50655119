// Imports the files or the link of the dialog and reports the outcome in notices. Each action returns the ids of the
// new sources.

import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { isImportablePath, type ScanIssue } from '../../library/import/importBook.ts'
import { classifyImportError, DISK_FULL } from '../../library/import/importErrors.ts'
import { type BookSource, isWebAddress } from '../../library/import/source.ts'
import { fileExtension, pathBaseName } from '../../library/import/title.ts'
import { type ImportResult, useBookStore } from '../../library/useBookStore.ts'

/**
 * One batch can raise up to five notices: refused, imported, duplicate, not saved and not parsed.
 * With one new file, one duplicate and one of an unsupported format there are three, and a single
 * id is returned.
 */
export async function importFiles(files: readonly BookSource[]): Promise<string[]> {
  const refused = files.filter(({ path }) => !isImportablePath(path))
  if (refused.length > 0) toast.error(explainRefusal(refused))

  const accepted = files.filter((file) => !refused.includes(file))
  const results = await useBookStore.getState().importBooks(accepted, warnOfScan)
  // A result without a book gives an empty list, which flatMap drops.
  const imported = results.flatMap(({ book }) => book?.id ?? [])
  const duplicates = results.filter(({ error }) => error === 'DUPLICATE')
  const failed = results.filter(({ error }) => error === 'PARSE_FAILED')
  if (imported.length > 0) toast.success(i18n.t('import:modal.importedFiles', { count: imported.length }))
  if (duplicates.length > 0) toast.warning(i18n.t('import:modal.duplicateFiles', { count: duplicates.length }))
  // A full disk also arrives as PARSE_FAILED; only the message tells it apart. These are taken out
  // first so that no file is reported twice.
  const unsaved = failed.filter((result) => result.error && DISK_FULL.test(result.errorMessage))
  const unparsed = failed.filter((result) => !unsaved.includes(result))
  reportFailed(unsaved, i18n.t('import:errors.diskFull'))
  reportFailed(unparsed, i18n.t('import:modal.failedFiles', { count: unparsed.length }))
  return imported
}

export async function importLink(link: string): Promise<string[]> {
  // Checked before the store is asked. The empty list makes the dialog stay open with the address
  // still in its field, ready to be corrected.
  if (!isWebAddress(link)) {
    toast.error(i18n.t('import:modal.invalidUrl'))
    return []
  }
  // A list of one link goes in, so only the first result matters.
  const [result] = await useBookStore.getState().importBooks([{ type: 'path', path: link }], warnOfScan)
  if (result?.book) {
    const isPodcast = result.book.format === 'transcript'
    toast.success(i18n.t(isPodcast ? 'import:modal.podcastImported' : 'import:modal.articleImported'))
    return [result.book.id]
  }
  // Whatever is neither a book nor a duplicate ends as an error, even a missing result, which is
  // classified by an empty message.
  if (result?.error === 'DUPLICATE') toast.warning(i18n.t('import:modal.duplicateUrl'))
  else toast.error(classifyImportError(result?.errorMessage ?? '', i18n.t('import:modal.parseUrlFailed')))
  return []
}

/**
 * Does nothing for an empty list, so importFiles can call it for both groups without checking.
 */
function reportFailed(results: readonly ImportResult[], title: string): void {
  if (results.length === 0) return
  // Names can be long and many, so the description breaks anywhere and is cut after three lines.
  toast.error(title, {
    description: listed(results.map(({ filePath }) => pathBaseName(filePath))),
    classNames: { description: 'line-clamp-3 break-all' },
  })
}

/** Called when the document has been read whole, perhaps long after the dialog was closed. */
function warnOfScan(bookId: string, issue: ScanIssue): void {
  if (issue !== 'SCANNED_PDF') return
  // Looked up by id only now, since the source may have been deleted meanwhile. The notice then
  // comes without a title.
  const book = useBookStore.getState().books.find(({ id }) => id === bookId)
  toast.warning(i18n.t('import:modal.scannedPdf'), { description: book?.title })
}

/**
 * Names each refused format once: two files ending in ".note" and one called "README" give ".note"
 * and "README". A name without a dot stands for itself.
 */
function explainRefusal(files: readonly BookSource[]): string {
  const names = files.map(({ path }) => {
    const name = pathBaseName(path)
    return name.includes('.') ? `.${fileExtension(name)}` : name
  })
  return i18n.t('import:modal.unsupportedFormat', { exts: listed(new Set(names)) })
}

const listed = (names: Iterable<string>) => [...names].join(i18n.t('import:modal.listSeparator'))
