// Clicks and pointer moves on a page of a book. A link never replaces the page: it only calls `onLink`.

/**
 * The ends of the two zones in which a tap turns the page, as shares of the width from the left edge. A tap between
 * them turns none.
 */
const PREVIOUS_ZONE = 0.15
const NEXT_ZONE = 0.85

/** A smaller picture inside a link marks a note. */
const PICTURE_MIN_PX = 40

const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, div, section, article, blockquote, figure, ul, ol'

/**
 * The events that would scroll between two pages, open the browser's menu or a new window, send a form, or replace the
 * page with a dropped file.
 */
const UNWANTED = ['wheel', 'contextmenu', 'auxclick', 'submit', 'dragover']

export interface GestureListeners {
  /** Returns whether the pointer is selecting text. */
  isSelecting: () => boolean
  onTap: () => void
  onTurn: (step: 1 | -1) => void
  onLink: (href: string) => void
  onPointerMove: (yFraction: number) => void
}

/** Attaches the listeners. Returns the function that removes them. */
export function attachPageGestures(document: Document, listeners: GestureListeners): () => void {
  const listening = new AbortController()
  const { signal } = listening
  const { documentElement: root } = document
  let endsSelection = false
  const stepAt = ({ clientX }: MouseEvent) => {
    const x = clientX / root.clientWidth
    return x < PREVIOUS_ZONE ? -1 : x > NEXT_ZONE ? 1 : null
  }

  document.addEventListener('pointerdown', () => (endsSelection = listeners.isSelecting()), { signal, capture: true })
  document.addEventListener(
    'mousedown',
    (event) => {
      // Quick clicks turn a page each: the second one must not select a word, which would hold the page.
      if (event.detail > 1 && stepAt(event)) event.preventDefault()
    },
    { signal },
  )
  document.addEventListener(
    'click',
    (event) => {
      const target = event.target as Element
      const link = target.closest('a, area')
      // A link inside the copy that an SVG `use` draws cannot be seen from here.
      if (link || target.closest('use')) event.preventDefault()
      if (endsSelection || listeners.isSelecting()) return
      const href = link && isFollowed(link) && (link.getAttribute('href') ?? link.getAttribute('xlink:href'))
      if (href) return listeners.onLink(href)
      listeners.onTap()
      const step = stepAt(event)
      if (step) listeners.onTurn(step)
    },
    { signal },
  )
  for (const type of UNWANTED)
    document.addEventListener(type, (event) => event.preventDefault(), { signal, passive: false })
  document.addEventListener('pointermove', ({ clientY }) => listeners.onPointerMove(clientY / root.clientHeight), {
    signal,
    passive: true,
  })
  return () => listening.abort()
}

/**
 * Returns whether a tap on the link follows it. Some books wrap whole paragraphs and pictures in a link: there a tap is
 * meant for the page.
 */
function isFollowed(link: Element): boolean {
  if (link.querySelector(BLOCKS)) return false
  // The link's own box is as high as the letters beside it, in a title more than the picture.
  const { width, height } = (link.querySelector('img, svg, image') ?? link).getBoundingClientRect()
  // An area of a picture has no box.
  return link.textContent.trim() !== '' || (width > 0 && Math.max(width, height) < PICTURE_MIN_PX)
}
