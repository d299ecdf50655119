// Shows where a citation has landed.

const FLASH_CLASS = 'cite-flash'
const FLASH_MS = 1000

const timers = new WeakMap<Element, number>()

export function flashCitedNode(element: Node | null | undefined): void {
  if (!(element instanceof HTMLElement)) return
  window.clearTimeout(timers.get(element))
  element.classList.remove(FLASH_CLASS)
  element.getBoundingClientRect() // without a layout in between, a running animation would not start again
  element.classList.add(FLASH_CLASS)
  timers.set(
    element,
    window.setTimeout(() => element.classList.remove(FLASH_CLASS), FLASH_MS),
  )
}
