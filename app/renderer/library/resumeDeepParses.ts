// Finishes the deep parses that the end of an earlier run cut off, and repeats those of EPUBs and PDFs whose text an
// earlier release did not store: without its text, no search finds a source, and the assistant cannot read it.

import { fileSize } from '../platform/index.ts'
import type { Book } from './book.ts'
import { deepParse, sourcesWithoutText } from './import/deepParse.ts'
import { isImportablePath, pickParser } from './import/importBook.ts'
import { isWebAddress } from './import/source.ts'
import { getAllBooks, listBooksWithoutText } from './libraryService.ts'
import { useBookStore } from './useBookStore.ts'

/** The first screens, and the source that the user opens first, must not wait. */
const START_DELAY_MS = 5000

/** Returns the function that stops it. */
export function startResumingDeepParses(): () => void {
  const stopping = new AbortController()
  const startedAt = Date.now()
  async function resume(): Promise<void> {
    // The list on the screen may not be loaded yet on a busy machine.
    const books = await getAllBooks()
    // Sources imported in this run are being parsed already.
    const older = books.filter(({ createdAt }) => createdAt < startedAt)
    await resumeDeepParses(older, stopping.signal)
  }
  const timer = setTimeout(() => void resume().catch((error) => console.warn('[deepParse]', error)), START_DELAY_MS)
  return () => {
    clearTimeout(timer)
    stopping.abort()
  }
}

/** Reads the sources one by one, so that a new import waits for one of them at most. Shows no notices. */
export async function resumeDeepParses(books: readonly Book[], signal?: AbortSignal): Promise<void> {
  const bareBooks = new Set(await listBooksWithoutText())
  const unfinished = books.filter((book) => (book.totalChars === undefined || bareBooks.has(book.id)) && hasFile(book))
  if (unfinished.length === 0) return
  const withoutText = await sourcesWithoutText()
  for (const { id, filePath } of unfinished) {
    if (signal?.aborted) return
    // A missing file may be back at another start, with the drive that it is on.
    if (withoutText.has(id) || !(await exists(filePath))) continue
    const input = { type: 'path', path: filePath } as const
    const whole = await deepParse(id, input, pickParser(input))
    if (whole && !whole.scanError) useBookStore.getState().patchBook(id, { totalChars: whole.totalChars })
  }
}

/** A page is stored with its text, and a recording gets its own by transcription. */
function hasFile({ format, filePath }: Book): boolean {
  return format !== 'transcript' && !isWebAddress(filePath) && isImportablePath(filePath)
}

function exists(path: string): Promise<boolean> {
  return fileSize(path).then(
    () => true,
    () => false,
  )
}
