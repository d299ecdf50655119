// Divides a long text into parts, so that the browser lays out only those near the view. As one piece, a novel would
// take seconds to open.

const PART = 'article-part'
const PART_LENGTH = 50
/** The elements before which a part may begin, since they start on a new line in any case. */
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, dl, pre, blockquote, figure, table, hr, div, section'

export function divideIntoParts(text: HTMLElement): void {
  for (const container of [text, ...text.querySelectorAll('div, section, article, main')]) {
    if (container.children.length < 2 * PART_LENGTH) continue
    const parts: HTMLElement[] = []
    for (const node of [...container.childNodes]) {
      const isFull = (parts.at(-1)?.childNodes.length ?? PART_LENGTH) >= PART_LENGTH
      if (parts.length === 0 || (isFull && node instanceof Element && node.matches(BLOCKS))) {
        parts.push(document.createElement('div'))
      }
      parts.at(-1)?.append(node)
    }
    for (const part of parts) part.className = PART
    container.append(...parts)
  }
}

/** Gives the element's part and those beside it their true heights, without which nothing can be scrolled to it. */
export function layOutAround(element: Element): void {
  for (const part of partsAround(element)) {
    for (const near of [part.previousElementSibling, part, part.nextElementSibling]) {
      if (near instanceof HTMLElement) near.style.contentVisibility = 'visible'
    }
  }
}

/**
 * Returns the element's extent, cut off at the end of its part: a part far from the view has only an estimated height,
 * which its paragraphs may exceed.
 */
export function extentInParts(element: Element): { top: number; bottom: number } {
  const { top, bottom } = element.getBoundingClientRect()
  const end = Math.min(...partsAround(element).map((part) => part.getBoundingClientRect().bottom))
  return { top: Math.min(top, end), bottom: Math.min(bottom, end) }
}

function partsAround(element: Element): Element[] {
  const part = element.parentElement?.closest(`.${PART}`)
  return part ? [part, ...partsAround(part)] : []
}
