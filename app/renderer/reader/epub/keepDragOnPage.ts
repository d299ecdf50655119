// The pages of a section lie side by side behind its frame. A drag that leaves the frame would select on into the next
// ones, which the user cannot see: here it ends at the edge of the page.

/** Keeps drags on the page. Returns the function that stops this. */
export function keepDragOnPage(document: Document): () => void {
  const listening = new AbortController()
  const { signal } = listening
  /** The last event of the pointer; null while the button is up. */
  let pointer: MouseEvent | null = null
  let nextFrame = 0

  function endAtEdge({ clientX, clientY }: MouseEvent): void {
    const { innerWidth, innerHeight } = document.defaultView as Window
    const [x, y] = [inside(clientX, innerWidth), inside(clientY, innerHeight)]
    const selection = document.getSelection()
    // A click at the edge selects nothing, and may have turned the page.
    if ((x === clientX && y === clientY) || !selection || selection.isCollapsed) return
    const caret = document.caretPositionFromPoint(x, y)
    if (caret) selection.extend(caret.offsetNode, caret.offset)
  }
  // The browser extends the selection anew before every frame, also while the pointer rests.
  function follow(): void {
    if (!pointer) return
    endAtEdge(pointer)
    if (pointer.buttons & 1) nextFrame = requestAnimationFrame(follow)
    else pointer = null
  }
  function press(event: MouseEvent): void {
    if (event.button !== 0) return
    pointer = event
    cancelAnimationFrame(nextFrame)
    nextFrame = requestAnimationFrame(follow)
  }
  function move(event: MouseEvent): void {
    pointer &&= event
  }

  document.addEventListener('mousedown', press, { signal })
  document.addEventListener('mousemove', move, { signal })
  document.addEventListener('mouseup', move, { signal })
  // Dragging a picture or a link selects nothing, and the release of the button then sends no `mouseup`.
  document.addEventListener('dragstart', () => (pointer = null), { signal })
  return () => {
    listening.abort()
    cancelAnimationFrame(nextFrame)
  }
}

const inside = (place: number, length: number) => Math.max(1, Math.min(place, length - 2))
