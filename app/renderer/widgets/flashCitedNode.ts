// Highlights a passage for a moment: a new citation, or a passage that the assistant has changed.

const FLASH_MS = 1000

export function flashCitedNode(element: Node | null | undefined): void {
  if (!(element instanceof HTMLElement)) return
  // A class would not last: the editor treats a changed attribute as damage and draws the element again without it. The
  // colour fades to the element's own. `animate` is missing in jsdom.
  element.animate?.([{ backgroundColor: 'var(--selection)', offset: 0 }], {
    id: 'cite-flash',
    duration: FLASH_MS,
    easing: 'ease-in',
  })
}
