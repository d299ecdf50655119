// Keeps the line in which the user writes where it is on the screen while text comes and goes above it. The browser by
// itself holds on to the line at the top of the screen, and to none when the notes of a review change the layout.

import type { EditorView } from '@tiptap/pm/view'

export function withSteadyLine(view: EditorView, change: () => void): void {
  const scroller = view.hasFocus() ? scrollerOf(view.dom) : null
  const before = lineTop(view)
  const sight = scroller?.getBoundingClientRect()
  change()
  if (!scroller || !sight || before === null || before < sight.top || before > sight.bottom) return
  const moved = (lineTop(view) ?? before) - before
  if (moved !== 0) scroller.scrollTop += moved
}

/** Returns the top of the paragraph that holds the caret. */
function lineTop(view: EditorView): number | null {
  const { $head } = view.state.selection
  const line = $head.depth > 0 ? view.nodeDOM($head.before()) : null
  return line instanceof HTMLElement ? line.getBoundingClientRect().top : null
}

function scrollerOf(element: HTMLElement): HTMLElement | null {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    if (parent.scrollHeight > parent.clientHeight && /auto|scroll/.test(getComputedStyle(parent).overflowY))
      return parent
  }
  return null
}
