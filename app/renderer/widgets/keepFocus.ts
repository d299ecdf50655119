// Keeps the focus and the selection where they are, as the `onMouseDown` of a control that acts on the selection.

export function keepFocus(event: Pick<Event, 'preventDefault'>): void {
  event.preventDefault()
}
