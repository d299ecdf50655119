// Scrolls or turns the reader to a requested position, such as the source of an excerpt.

import { type RefObject, useEffect, useEffectEvent } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { parseReaderPosition } from '../../library/position.ts'
import type { NonEpubReaderHandle, ReaderPosition } from '../types.ts'

const LOCATE_RETRY_MS = 120
const LOCATE_MAX_TRIES = 25

export interface LocateTarget {
  locate: ReaderPosition | undefined
  /** Called whether or not the position was found, unless another request takes over or the reader closes. */
  onLocated: (() => void) | undefined
  /** True for an EPUB, undefined until the source is known. */
  isEpub: boolean | undefined
  ready: boolean
  nonEpubReaderRef: RefObject<NonEpubReaderHandle | null>
  displayToCfi: (cfi: string) => Promise<void>
  active: boolean
}

export function useLocateTarget(target: LocateTarget): void {
  const { locate, isEpub, ready, active } = target
  const find = useEffectEvent(async (position: ReaderPosition, isOver: () => boolean) => {
    const { type } = parseReaderPosition(position)
    let isFound = type !== 'unknown' && (type === 'cfi') === target.isEpub
    if (isFound && type === 'cfi')
      await target.displayToCfi(position).catch(() => {}) // as near as the book allows
    else if (isFound) isFound = await jumpTo(target.nonEpubReaderRef, position, isOver)
    if (isOver()) return
    if (!isFound) toast.error(i18n.t('reader:locate.notFound'))
    target.onLocated?.()
  })

  const canLook = active && isEpub !== undefined && (ready || !isEpub)
  useEffect(() => {
    if (!locate || !canLook) return
    let isOver = false
    void find(locate, () => isOver)
    return () => {
      isOver = true
    }
  }, [locate, canLook])
}

/** Scrolls to the position. A reader that is still loading finds nothing yet, so it is asked again for a while. */
async function jumpTo(
  reader: LocateTarget['nonEpubReaderRef'],
  position: ReaderPosition,
  isOver: () => boolean,
): Promise<boolean> {
  for (let tries = 1; !isOver(); tries++) {
    if (await reader.current?.jumpTo(position)) return true
    if (tries === LOCATE_MAX_TRIES) break
    await new Promise((resolve) => setTimeout(resolve, LOCATE_RETRY_MS))
  }
  return false
}
