// When the user deletes a row by the keyboard, the focus would jump to the beginning of the window, dozens of tabs
// away. This moves it to the next row, or to the list when no row is left.

const ROWS = 'li, tr, [role=listitem]'
const CONTROLS = 'button:enabled, input:enabled, [tabindex="0"]'
/** A row is often deleted through its menu and a dialog, which lie elsewhere in the document. */
const ASIDE = '[role=menu], [role=dialog], [role=alertdialog]'

/** Use this as the `ref` of an element that stays when its rows are removed. */
export function keepFocusAmongRows(area: HTMLElement | null): (() => void) | undefined {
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
    row = null
    const next =
      rows()
        .slice(0, place + 1)
        .at(-1) ?? area
    const control = next?.matches(CONTROLS) ? next : next?.querySelector(CONTROLS)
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
