// The window has one selection bar and bubble, which all open readers share. A reader shows them only for a selection
// in its own source, and closes them when it closes: otherwise one source's words would be cited as another's.

import { useEffect } from 'react'
import { type TranslationBubbleState, useTranslationStore } from '../../library/useTranslationStore.ts'

const CLOSED = useTranslationStore.getInitialState().bubble

export function useOwnBubble(bookId: string, isActive = true): TranslationBubbleState {
  useEffect(
    () => () => {
      const { bubble, closeBubble } = useTranslationStore.getState()
      if (bubble.bookId === bookId) closeBubble()
    },
    [bookId],
  )
  return useTranslationStore(({ bubble }) => (isActive && bubble.bookId === bookId ? bubble : CLOSED))
}
