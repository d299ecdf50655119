// Shows where a citation has landed, or which passage the assistant has changed.

const FLASH_MS = 1000

export function flashCitedNode(element: Node | null | undefined): void {
  if (!(element instanceof HTMLElement)) return
  // Not by a class: the editor takes a changed attribute for damage and draws the element anew, without it. The colour
  // fades to the element's own. A page without a screen, as in unit tests, animates nothing.
  element.animate?.([{ backgroundColor: 'var(--selection)', offset: 0 }], {
    id: 'cite-flash',
    duration: FLASH_MS,
    easing: 'ease-in',
  })
}
