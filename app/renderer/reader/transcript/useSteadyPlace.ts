// Keeps the text at the top of the view in place when the sentences of an open recording are grouped into paragraphs.

import { type RefObject, useLayoutEffect, useRef } from 'react'
import { findBlockAt, type TranscriptBlock } from '../../library/transcription/transcriptService.ts'

/** Returns the function to call when the text was scrolled. */
export function useSteadyPlace(scroller: RefObject<HTMLElement | null>, blocks: readonly TranscriptBlock[]) {
  const topMs = useRef<number | null>(null)

  useLayoutEffect(() => {
    const view = scroller.current
    const block = topMs.current === null ? undefined : blocks[findBlockAt(blocks, topMs.current)]
    const shown = view?.querySelector(`[data-start="${block?.startMs}"]`)
    if (!view || !shown) return
    const top = shown.getBoundingClientRect().top - view.getBoundingClientRect().top
    view.scrollBy({ top, behavior: 'instant' })
  }, [scroller, blocks])

  return () => {
    const { left, top, width } = scroller.current?.getBoundingClientRect() ?? new DOMRect()
    const shown = document.elementFromPoint(left + width / 2, top + 8)?.closest<HTMLElement>('[data-start]')
    if (shown) topMs.current = Number(shown.dataset.start)
  }
}
