// Every source of the library with its progress.

import { create } from 'zustand'
import { isDesktop } from '../platform/index.ts'
import { type Book, type BookProgress, booksById } from './book.ts'
import { importBook, type ScanIssue } from './import/importBook.ts'
import type { BookSource, ImportInput } from './import/source.ts'
import { getAllBooks, markBookOpened, removeBook, saveProgress, updateBookMeta } from './libraryService.ts'
import { noteRemovedBook } from './removedTitles.ts'
import { findUntranscribed, transcriptionRuns } from './transcription/transcriptionRuns.ts'
import type { TranscriptionState } from './transcription/transcriptionState.ts'

export type ImportResult = { filePath: string } & (
  | { book: Book; error?: undefined }
  | { book?: undefined; error: 'DUPLICATE' | 'PARSE_FAILED'; errorMessage: string }
)

interface BookState extends TranscriptionState {
  /** The sources, newest first. */
  books: readonly Book[]
  loading: boolean
  /** Whether `books` has been read from the database. */
  loaded: boolean
  error: string | null
  /** Never rejects: a failure is stored in `error`, and `books` stays as it was. */
  loadBooks(): Promise<void>
  /** Imports one input after the other. Never rejects, and returns a result for each input in their order. */
  importBooks(
    inputs: readonly ImportInput[],
    onScanIssue?: (bookId: string, issue: ScanIssue) => void,
  ): Promise<ImportResult[]>
  removeBook(bookId: string): Promise<void>
  updateBookMeta(bookId: string, patch: { title?: string; author?: string }): Promise<void>
  /** Shows the progress at once. Rejects when it cannot be saved. */
  saveProgress(bookId: string, progress: BookProgress): Promise<void>
  /** Changes only the store, not the database. */
  patchBook(bookId: string, patch: Partial<Book>): void
  markOpened(bookId: string): void
}

/**
 * The files picked in a plain browser page, by source id. Such a page cannot read a path, only the files that the user
 * has picked since it was loaded.
 */
const pickedFiles = new Map<string, File>()
const pendingProgressWrites = new Set<Promise<void>>()

export const useBookStore = create<BookState>()((set, get) => ({
  books: [],
  loading: false,
  loaded: false,
  error: null,
  ...transcriptionRuns(set, get),

  async loadBooks() {
    set({ loading: true, error: null })
    try {
      let before: readonly Book[]
      let books: readonly Book[]
      do {
        before = get().books
        await Promise.allSettled(pendingProgressWrites)
        books = await getAllBooks()
        // A change made in the meantime may be missing from what was read.
      } while (get().books !== before)
      set({ books, loading: false, loaded: true })
    } catch (error) {
      set({ loading: false, error: String(error) })
    }
  },

  async importBooks(inputs, onScanIssue) {
    const results: ImportResult[] = []
    for (const input of inputs) {
      const filePath = input.path
      // Importing a recording without text once more starts its transcription again.
      const untranscribed = findUntranscribed(get(), filePath)
      if (untranscribed) {
        void get().runTranscription(untranscribed)
        results.push({ filePath, book: untranscribed })
        continue
      }
      try {
        const book = await importBook(input, {
          onDeepParsed: (bookId, totalChars) => get().patchBook(bookId, { totalChars }),
          onScanIssue,
        })
        if (input.type === 'file') pickedFiles.set(book.id, input.file)
        set({ books: [book, ...get().books] })
        if (book.format === 'transcript') void get().runTranscription(book)
        results.push({ filePath, book })
      } catch (error) {
        console.error('[importBooks] import failed:', filePath, error)
        const errorMessage = String(error)
        const code = errorMessage.includes('DUPLICATE') ? 'DUPLICATE' : 'PARSE_FAILED'
        results.push({ filePath, error: code, errorMessage })
      }
    }
    return results
  },

  async removeBook(bookId) {
    await removeBook(bookId)
    const removed = booksById(get().books).get(bookId)
    if (removed) noteRemovedBook(removed)
    pickedFiles.delete(bookId)
    set({ books: get().books.filter(({ id }) => id !== bookId) })
  },

  async updateBookMeta(bookId, patch) {
    await updateBookMeta(bookId, patch)
    get().patchBook(bookId, patch)
  },

  async saveProgress(bookId, progress) {
    get().patchBook(bookId, { progress })
    const write = saveProgress(bookId, progress)
    pendingProgressWrites.add(write)
    try {
      await write
    } finally {
      pendingProgressWrites.delete(write)
    }
  },

  patchBook(bookId, patch) {
    set({ books: get().books.map((book) => (book.id === bookId ? { ...book, ...patch } : book)) })
  },

  markOpened(bookId) {
    const book = get().books.find(({ id }) => id === bookId)
    if (!book || book.firstOpenedAt !== null) return
    const firstOpenedAt = Date.now()
    get().patchBook(bookId, { firstOpenedAt })
    // Only the dot for new sources depends on this write.
    markBookOpened(bookId, firstOpenedAt).catch(() => {})
  },
}))

/** Returns the file that the readers open, or null when a plain browser page no longer has it. */
export function getBookSource(book: Book): BookSource | null {
  if (isDesktop()) return { type: 'path', path: book.filePath }
  const file = pickedFiles.get(book.id)
  return file ? { type: 'file', file, path: book.filePath } : null
}
