// Marks a source as opened, so that it no longer shows as new.

import { useEffect } from 'react'
import { useBookStore } from '../../library/useBookStore.ts'

export function useMarkBookOpened(bookId: string, isPresent: boolean): void {
  useEffect(() => {
    if (isPresent) useBookStore.getState().markOpened(bookId)
  }, [bookId, isPresent])
}
