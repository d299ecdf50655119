// Tells when someone presses beside a panel, on the page of a book too.

import { type RefObject, useEffect, useEffectEvent } from 'react'
import { followFrameDocuments } from '../frameDocuments.ts'

/** `onPress` gets what was pressed. */
export function useOutsidePress(panelRef: RefObject<HTMLElement | null>, onPress: (target: Element) => void): void {
  const press = useEffectEvent((target: Element) => {
    if (!panelRef.current?.contains(target)) onPress(target)
  })
  useEffect(() => {
    const onMouseDown = ({ target }: MouseEvent) => press(target as Element)
    const onPageMouseDown = (event: MouseEvent) => {
      holdClickBack(event.currentTarget as Document)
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

/** The press was meant for the panel: the page does not turn as well. */
function holdClickBack(page: Document): void {
  const hold = (event: Event) => event.stopPropagation()
  page.addEventListener('click', hold, { capture: true })
  // The click comes right behind, or not at all.
  const release = () => setTimeout(() => page.removeEventListener('click', hold, { capture: true }))
  page.addEventListener('mouseup', release, { once: true })
}
