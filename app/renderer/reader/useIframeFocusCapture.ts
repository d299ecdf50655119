// Tells the pane around a reader that the user is inside it, also when the press lands in a frame.

import { type RefObject, useEffect, useEffectEvent } from 'react'
import { followFrameDocuments } from './frameDocuments.ts'

export function useIframeFocusCapture(containerRef: RefObject<HTMLElement | null>, onFocusIn: () => void): void {
  const report = useEffectEvent(onFocusIn)

  useEffect(() => {
    const container = containerRef.current
    if (!container) return
    const press = () => report()
    const stopFollowing = followFrameDocuments(container, (document) => {
      document.addEventListener('pointerdown', press, { capture: true })
      return () => document.removeEventListener('pointerdown', press, { capture: true })
    })

    // A press in a frame of another site shows only in the focus, which the frame has a moment after the window lost
    // it.
    let timer: number | undefined
    const onBlur = () => {
      clearTimeout(timer)
      timer = window.setTimeout(() => {
        const { activeElement } = document
        if (activeElement instanceof HTMLIFrameElement && container.contains(activeElement)) report()
      })
    }
    window.addEventListener('blur', onBlur)
    return () => {
      stopFollowing()
      clearTimeout(timer)
      window.removeEventListener('blur', onBlur)
    }
  }, [containerRef])
}
