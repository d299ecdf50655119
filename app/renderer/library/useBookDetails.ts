// Reads a source's cover and table of contents when a component shows them.

import { useEffect, useState } from 'react'
import type { BookDetails } from './book.ts'
import { getBookDetails } from './libraryService.ts'

/** Returns null until they are read. After a failed read both are empty. */
export function useBookDetails(bookId: string): BookDetails | null {
  const [found, setFound] = useState<{ bookId: string; details: BookDetails } | null>(null)
  useEffect(() => {
    let isShown = true
    getBookDetails(bookId)
      .catch((error): BookDetails => {
        console.warn('[library] Failed to read cover and contents:', error)
        return { coverData: null, toc: [] }
      })
      .then((details) => isShown && setFound({ bookId, details }))
    return () => {
      isShown = false
    }
  }, [bookId])
  return found?.bookId === bookId ? found.details : null
}
