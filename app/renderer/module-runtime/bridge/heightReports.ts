// Tells the page how tall the frame must be: as tall as the content, and taller while a menu or dialog is open.
import { MODULE_FRAME_MAX_HEIGHT, MODULE_ROOT_ID } from '../protocol.ts'

const OVERLAYS =
  '[role=dialog], [role=alertdialog], [role=listbox], [role=menu], [role=tooltip], [data-slot=popover-content]'
/** A sheet is as tall as its frame, so it cannot be asked what it needs. */
const SHEET_HEIGHT = 480
const OVERLAY_MARGIN = 48

/** Sends the height now, and again whenever it changes. */
export function reportHeights(send: (height: number) => void): void {
  const { body } = document
  const root = document.getElementById(MODULE_ROOT_ID)
  let lastSent = 0

  function measure(): void {
    const height = Math.ceil(root ? heightOf(root) + verticalPadding(body) + overlayRoom(root) : heightOf(body))
    if (height !== lastSent) send(height)
    lastSent = height
    showScrollBar(height)
  }

  const sizes = new ResizeObserver(measure)
  sizes.observe(body)
  if (root) {
    sizes.observe(root)
    const attributeFilter = ['class', 'style', 'hidden']
    new MutationObserver(measure).observe(body, { subtree: true, childList: true, attributeFilter })
  }
  measure()
}

/**
 * Hides the scroll bar while the frame is as tall as its content. A bar that appeared only for a moment would make the
 * content narrower, and with it a picture of the frame's width less tall. The frame would then shrink to that height, in
 * which the picture fits only beside a bar. Close below the limit nothing changes, so that the bar does not flicker.
 */
function showScrollBar(height: number): void {
  const { style } = document.documentElement
  if (height > MODULE_FRAME_MAX_HEIGHT) style.scrollbarWidth = 'auto'
  else if (height < 0.9 * MODULE_FRAME_MAX_HEIGHT) style.scrollbarWidth = 'none'
}

/** The kit's overlays lie outside the root and add nothing to its height. */
function overlayRoom(root: Element): number {
  const shown = [...document.querySelectorAll(OVERLAYS)].filter(
    (overlay) => overlay.getClientRects().length > 0 && !isInFlowOf(root, overlay),
  )
  const heights = shown.map((overlay) =>
    isSheet(overlay) ? SHEET_HEIGHT : Math.max(overlay.scrollHeight, heightOf(overlay)),
  )
  const tallest = Math.max(0, ...heights)
  return tallest > 0 ? tallest + OVERLAY_MARGIN : 0
}

/** A command list has the role of an overlay, but stands in the root like any other content. */
function isInFlowOf(root: Element, element: Element | null): boolean {
  if (element === null || element === root) return element === root
  return !['absolute', 'fixed'].includes(getComputedStyle(element).position) && isInFlowOf(root, element.parentElement)
}

function isSheet(overlay: Element): boolean {
  // getComputedStyle would answer with pixels where the value is "auto".
  const style = overlay.computedStyleMap()
  const value = (property: string) => String(style.get(property))
  return value('position') === 'fixed' && value('top') !== 'auto' && value('bottom') !== 'auto'
}

function verticalPadding(element: Element): number {
  const { paddingTop, paddingBottom } = getComputedStyle(element)
  return Number.parseFloat(paddingTop) + Number.parseFloat(paddingBottom)
}

const heightOf = (element: Element): number => element.getBoundingClientRect().height
