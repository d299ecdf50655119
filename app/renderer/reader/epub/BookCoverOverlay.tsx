// The cover of the book, until its first page is ready.

import type { CSSProperties } from 'react'
import { cn } from '../../ui/index.ts'
import type { CoverPhase } from '../types.ts'
import { coverColorForTitle } from './coverColor.ts'

export interface BookCoverOverlayProps {
  title: string
  /**
   * When empty, its line is left out.
   */
  author: string
  /** The picture as a data URL. */
  coverData: string | null
  /**
   * With "fade" the overlay turns transparent over 700 ms and lets the pointer through. It does
   * not remove itself: EpubReaderArea takes it away at "done", which would cut short a fade that
   * is still running.
   */
  phase: CoverPhase
}

/**
 * Shows the picture twice, blurred over the whole area and sharp in the middle. Without a picture,
 * the colour of the title fills both places, and the title is written on the small cover.
 */
export function BookCoverOverlay({ title, author, coverData, phase }: BookCoverOverlayProps) {
  const color = coverColorForTitle(title)
  // This layer is drawn 1.15 times as large as the area, so that the soft edge of the blur is
  // pushed outwards and cut off.
  const ground: CSSProperties = coverData ? { backgroundImage: `url("${coverData}")` } : { backgroundColor: color }
  return (
    <div
      className={cn(
        'absolute inset-0 z-10 grid place-items-center overflow-hidden transition-opacity duration-700',
        phase === 'fade' && 'pointer-events-none opacity-0',
      )}
    >
      <div className="absolute inset-0 scale-115 bg-center bg-cover blur-[28px]" style={ground} />
      <div className="absolute inset-0 bg-[rgb(0_0_0/0.55)]" />
      <div className="relative flex w-72 flex-col items-center text-center text-paper">
        {coverData ? (
          <img src={coverData} alt="" className="h-40 rounded-badge shadow-dialog" />
        ) : (
          <div
            className="flex h-40 w-28 items-end rounded-badge p-2.5 text-left font-serif text-tiny shadow-dialog"
            style={{ backgroundColor: color }}
          >
            <span className="line-clamp-3">{title}</span>
          </div>
        )}
        <p className="mt-5 line-clamp-2 font-semibold font-serif text-topic">{title}</p>
        {author && <p className="mt-1 truncate text-small text-paper/75">{author}</p>}
        <div className="mt-6 h-0.5 w-44 overflow-hidden rounded-full bg-paper/20">
          <div className="h-full w-[45%] animate-[indeterminate_1.6s_ease-in-out_infinite] rounded-full bg-paper/80" />
        </div>
      </div>
    </div>
  )
}
