// The text that the user has selected, for the assistant. A page has one selection only, so a click into the message
// box ends it just before the question about it is asked: it is then kept, and stays marked, until the user selects
// or clicks anywhere else.

const KEPT_HIGHLIGHT = 'kept-selection'

interface LastSelection {
  range: Range
  /** The selected text with its line breaks, which a range leaves out. */
  text: string
  /** The text of the range when the user turned to the assistant. */
  kept?: string
}

/** The newest selection outside the assistant. */
let last: LastSelection | null = null

/**
 * Keeps the selection while the user is in the assistant. `assistant` is a selector for its elements. Returns a
 * function that stops this.
 */
export function keepSelectionWhileIn(assistant: string): () => void {
  const isInAssistant = (node: Node | null) => Boolean(node && elementAt(node)?.closest(assistant))

  function follow(): void {
    const selection = getSelection()
    const anchor = selection?.anchorNode ?? null
    // A menu of the assistant floats outside it, and leaves no selection at all.
    if (isInAssistant(anchor) || (!anchor && (last?.kept || isInAssistant(document.activeElement)))) {
      keep()
      return
    }
    forget()
    if (!selection || selection.isCollapsed) return
    last = { range: selection.getRangeAt(0).cloneRange(), text: selection.toString() }
  }

  function leaveForFrame(): void {
    if (last?.kept && document.activeElement instanceof HTMLIFrameElement) forget()
  }

  document.addEventListener('selectionchange', follow)
  window.addEventListener('blur', leaveForFrame)
  return () => {
    document.removeEventListener('selectionchange', follow)
    window.removeEventListener('blur', leaveForFrame)
    forget()
  }
}

/**
 * Returns the selected text. A book's frame has a selection of its own, which outlasts one that is made elsewhere, so
 * the frame or page that has the keyboard comes first. A frame of another origin, such as a module's, cannot be looked
 * into.
 */
export function currentSelectionText(): string | null {
  const focused = document.activeElement instanceof HTMLIFrameElement ? document.activeElement.contentDocument : null
  const frames = [...document.querySelectorAll('iframe')].filter(isShown).map((frame) => frame.contentDocument)
  const texts = [selectedIn(focused), selectedIn(document), keptText(), ...frames.map(selectedIn)]
  return texts.find((text) => text?.trim()) ?? null
}

function keep(): void {
  if (!last || last.kept) return
  last.kept = last.range.toString()
  CSS.highlights.set(KEPT_HIGHLIGHT, new Highlight(last.range))
}

function forget(): void {
  if (last?.kept) CSS.highlights.delete(KEPT_HIGHLIGHT)
  last = null
}

/** Returns the kept text; undefined once it has been rewritten, or its screen was left. */
function keptText(): string | undefined {
  if (!last?.kept || last.range.toString() !== last.kept) return undefined
  return isShown(elementAt(last.range.commonAncestorContainer)) ? last.text : undefined
}

const selectedIn = (shown: Document | null) => shown?.getSelection()?.toString()

const elementAt = (node: Node) => (node instanceof Element ? node : node.parentElement)

const isShown = (element: Element | null) => element?.checkVisibility({ visibilityProperty: true })
