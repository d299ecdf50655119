// When the user deletes a row by the keyboard, the focus would jump to the beginning of the window, dozens of tabs
// away. This moves it to the next row, or to the list when no row is left. A row that was only drawn anew, as after a
// rename, keeps the focus.

const ROWS = 'li, tr, [role=listitem]'
const CONTROLS = 'button:enabled, input:enabled, [tabindex="0"]'
/** A row is often deleted through its menu and a dialog, which lie elsewhere in the document. */
const ASIDE = '[role=menu], [role=dialog], [role=alertdialog]'

/**
 * Use this as the `ref` of an element that stays when its rows are removed. `successorOf` finds the row that now shows
 * what a removed row has shown.
 */
export function keepFocusAmongRows(
  area: HTMLElement | null,
  successorOf?: (removed: Element) => Element | undefined,
): (() => void) | undefined {
  if (!area) return undefined
  let row: Element | null = null
  let place = 0
  const rows = () => [...area.querySelectorAll(ROWS)]

  function note({ target }: FocusEvent): void {
    if (!(target instanceof Element)) return
    if (area?.contains(target)) {
      row = target.closest(ROWS)
      place = row ? rows().indexOf(row) : 0
    } else if (!target.closest(ASIDE)) row = null
  }
  /** A press on plain text or empty space takes the focus away, which `focusin` does not report. */
  function notePress({ target }: Event): void {
    if (target instanceof Element && !target.closest(ASIDE)) row = null
  }
  function handOn(): void {
    if (!row || row.isConnected || document.activeElement !== document.body) return
    const successor = successorOf?.(row)
    const [next = area] = successor
      ? [successor]
      : rows()
          .slice(0, place + 1)
          .slice(-1)
    const control = next?.matches(CONTROLS) ? next : next?.querySelector(CONTROLS)
    // A successor out of sight may be empty still. It gets the focus once it is filled.
    if (successor && !control) return
    row = null
    if (control instanceof HTMLElement) control.focus()
  }

  const observer = new MutationObserver(() => requestAnimationFrame(handOn))
  observer.observe(area, { childList: true, subtree: true })
  observer.observe(document.body, { childList: true })
  document.addEventListener('focusin', note)
  document.addEventListener('pointerdown', notePress, { capture: true })
  return () => {
    observer.disconnect()
    document.removeEventListener('focusin', note)
    document.removeEventListener('pointerdown', notePress, { capture: true })
  }
}
