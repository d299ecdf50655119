// For controls that act on a selection: as their `onMouseDown`, it keeps the focus and the selection where they are.

export function keepFocus(event: Pick<Event, 'preventDefault'>): void {
  event.preventDefault()
}
