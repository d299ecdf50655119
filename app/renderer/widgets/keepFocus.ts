// For controls that act on a selection: as their `onMouseDown`, the press moves neither the focus nor the selection.

export function keepFocus(event: Pick<Event, 'preventDefault'>): void {
  event.preventDefault()
}
