// A source's cover and contents, read when something shows them.

import { useEffect, useState } from 'react'
import type { BookDetails } from './book.ts'
import { getBookDetails } from './libraryService.ts'

/** Null until they are read; without them a source can still be shown. */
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
