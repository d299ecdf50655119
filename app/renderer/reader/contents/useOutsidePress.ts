// Reports a press beside a panel, also inside the frame of a book.

import { type RefObject, useEffect, useEffectEvent } from 'react'
import { followFrameDocuments } from '../frameDocuments.ts'

/** `onPress` receives the pressed element. */
export function useOutsidePress(panelRef: RefObject<HTMLElement | null>, onPress: (target: Element) => void): void {
  const press = useEffectEvent((target: Element) => {
    if (!panelRef.current?.contains(target)) onPress(target)
  })
  useEffect(() => {
    const onMouseDown = ({ target }: MouseEvent) => press(target as Element)
    const onPageMouseDown = (event: MouseEvent) => {
      ignoreClick(event.currentTarget as Document)
      onMouseDown(event)
    }
    document.addEventListener('mousedown', onMouseDown, { capture: true })
    const around = panelRef.current?.parentElement
    const stopFollowing =
      around &&
      followFrameDocuments(around, (page) => {
        page.addEventListener('mousedown', onPageMouseDown, { capture: true })
        return () => page.removeEventListener('mousedown', onPageMouseDown, { capture: true })
      })
    return () => {
      document.removeEventListener('mousedown', onMouseDown, { capture: true })
      stopFollowing?.()
    }
  }, [panelRef])
}

/** The press only closes the panel: its click must not turn the page, too. */
function ignoreClick(page: Document): void {
  const ignore = (event: Event) => event.stopPropagation()
  page.addEventListener('click', ignore, { capture: true })
  // The click follows at once, or not at all.
  const release = () => setTimeout(() => page.removeEventListener('click', ignore, { capture: true }))
  page.addEventListener('mouseup', release, { once: true })
}
