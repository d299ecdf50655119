// Brings something that has just changed or appeared into view, with a short highlight.

/** The time in which a new element is drawn. */
const DELAY_MS = 80
const FLASH_CLASS = 'topic-flash'

export function flashIntoView(getElement: () => Element | null | undefined): void {
  setTimeout(() => {
    const element = getElement()
    if (!element) return
    element.scrollIntoView({ block: 'nearest', behavior: 'smooth' })
    element.classList.remove(FLASH_CLASS)
    // Measuring makes the browser notice the removal, so that the animation starts again.
    element.getBoundingClientRect()
    element.classList.add(FLASH_CLASS)
  }, DELAY_MS)
}
