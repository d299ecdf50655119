// The controls that float over the page appear with the pointer and vanish a moment after it has left.

import { useCallback, useEffect, useRef, useState } from 'react'

/** Below this share of the height, the pointer brings up the reading progress. */
export const NAV_ZONE_FRACTION = 0.72
const NAV_HIDE_MS = 1200
const BUTTON_HIDE_MS = 800

export function useImmersiveNav() {
  const [navVisible, showNav, scheduleHide] = useFadingMark(NAV_HIDE_MS)
  const [leftBtnVisible, showLeftBtn, hideLeftBtn] = useFadingMark(BUTTON_HIDE_MS)
  const [rightBtnVisible, showRightBtn, hideRightBtn] = useFadingMark(BUTTON_HIDE_MS)

  const handleIframeMouseMove = useCallback(
    (yFraction: number) => (yFraction > NAV_ZONE_FRACTION ? showNav() : scheduleHide()),
    [showNav, scheduleHide],
  )
  return {
    navVisible,
    showNav,
    scheduleHide,
    handleIframeMouseMove,
    leftBtnVisible,
    showLeftBtn,
    hideLeftBtn,
    rightBtnVisible,
    showRightBtn,
    hideRightBtn,
  }
}

function useFadingMark(hideMs: number): [visible: boolean, show: () => void, scheduleHide: () => void] {
  const [visible, setVisible] = useState(false)
  const timer = useRef<number | undefined>(undefined)

  const show = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = undefined
    setVisible(true)
  }, [])
  const scheduleHide = useCallback(() => {
    // The timer is not set anew: a pointer that keeps moving elsewhere does not delay the hiding.
    timer.current ??= window.setTimeout(() => {
      timer.current = undefined
      setVisible(false)
    }, hideMs)
  }, [hideMs])
  useEffect(
    () => () => {
      clearTimeout(timer.current)
      timer.current = undefined
    },
    [],
  )
  return [visible, show, scheduleHide]
}
