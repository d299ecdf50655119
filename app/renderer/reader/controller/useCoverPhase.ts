// Shows the book's cover until the page is ready, and long enough not to flicker.

import { useEffect, useRef, useState } from 'react'
import type { CoverPhase } from '../types.ts'

const COVER_MIN_SHOW_MS = 1200
const COVER_FADE_MS = 700

export function useCoverPhase(ready: boolean, error: string | null): CoverPhase {
  const [phase, setPhase] = useState<CoverPhase>('show')
  const shownAt = useRef(Date.now())
  const hasFailed = error !== null

  useEffect(() => {
    if (!ready && !hasFailed) return
    // The minimum counts from mounting, not from readiness: ready after 500 ms leaves 700 ms to
    // wait, ready after 2000 ms leaves none.
    const remainingMs = hasFailed ? 0 : Math.max(0, shownAt.current + COVER_MIN_SHOW_MS - Date.now())
    // Only a cover still shown may start to fade, so a later run of the effect cannot bring back
    // one that is done.
    const fade = setTimeout(() => setPhase((current) => (current === 'show' ? 'fade' : current)), remainingMs)
    const done = setTimeout(() => setPhase('done'), remainingMs + COVER_FADE_MS)
    return () => {
      clearTimeout(fade)
      clearTimeout(done)
    }
  }, [ready, hasFailed])
  return phase
}
