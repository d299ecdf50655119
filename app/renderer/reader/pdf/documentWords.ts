// Knows the words of a PDF. Only they tell whether a hyphen at the end of a line belongs to its word or only divides it.

import { useCallback, useEffect, useRef } from 'react'
import { getContentRawText } from '../../library/articles/contentRaw.ts'

export type HasWord = (word: string) => boolean

/**
 * Returns a function that knows the document's words. The text is read once something is selected: until then, and for
 * a source without text, no word is known.
 */
export function useDocumentWords(bookId: string, isSelecting: boolean): HasWord {
  const text = useRef<string | null>(null)
  useEffect(() => {
    if (!isSelecting || text.current !== null) return
    text.current = ''
    getContentRawText(bookId)
      .then((raw) => {
        text.current = raw.toLowerCase()
      })
      .catch(() => {}) // the hyphens stay
  }, [bookId, isSelecting])
  return useCallback((word) => hasWord(text.current ?? '', word.toLowerCase()), [])
}

export function hasWord(text: string, word: string): boolean {
  for (let start = text.indexOf(word); start !== -1; start = text.indexOf(word, start + 1)) {
    const around = text.charAt(start - 1) + text.charAt(start + word.length)
    if (!/\p{L}/u.test(around)) return true
  }
  return false
}
