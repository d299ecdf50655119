// A module can take the focus from the editor and so receive the user's next keys; no attribute of the frame forbids
// it. The focus is therefore given back unless the user put it there, with a click or the Tab key.

/** The bridge reports a click and the focus a moment after the focus has moved. A stuck frame reports neither. */
const REPORT_WAIT_MS = 400

/** The attribute of a frame that the user has clicked into. `:focus-within` does not see the focus in there. */
const FOCUS_MARK = 'data-has-focus'

export interface FrameFocusGuard {
  /** Call this when the user has pressed the pointer inside the frame. */
  noteClick(): void
  /** Call this when the frame has got the focus. A click that brought it there was reported before. */
  noteFocus(): void
  stop(): void
}

export function guardFrameFocus(getFrame: () => HTMLIFrameElement | null, onStolen: () => void): FrameFocusGuard {
  let isInvited = false
  /** True after the focus was given back, until the user does something in the page. */
  let wasGivenBack = false
  let lastFocused: EventTarget | null = document.activeElement
  let timer: ReturnType<typeof setTimeout> | undefined

  function stopWaiting(): void {
    clearTimeout(timer)
    timer = undefined
  }

  function giveBack(): void {
    stopWaiting()
    const frame = getFrame()
    if (isInvited || !frame || document.activeElement !== frame) return
    frame.blur()
    if (lastFocused instanceof HTMLElement) lastFocused.focus({ preventScroll: true })
    wasGivenBack = true
    onStolen()
  }

  const listening = new AbortController()
  function on<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void): void {
    window.addEventListener(type, listener, { capture: true, signal: listening.signal })
  }
  on('keydown', (event) => {
    isInvited = event.key === 'Tab'
    wasGivenBack = false
  })
  // When Tab has led into the frame, the page gets no such event: the key is released in there.
  on('keyup', () => {
    isInvited = false
  })
  on('pointerdown', () => {
    isInvited = false
    wasGivenBack = false
    lastFocused = document.activeElement
    getFrame()?.removeAttribute(FOCUS_MARK)
  })
  on('focusin', ({ target }) => {
    const frame = getFrame()
    frame?.toggleAttribute(FOCUS_MARK, target === frame)
    if (target !== frame) lastFocused = target
  })
  on('blur', ({ target }) => {
    if (target instanceof Node) return
    stopWaiting()
    timer = setTimeout(giveBack, REPORT_WAIT_MS)
  })

  return {
    noteClick() {
      isInvited = true
      // On a busy machine the report can come after the wait. The user's next key is meant for the module.
      if (wasGivenBack) getFrame()?.focus({ preventScroll: true })
      wasGivenBack = false
      // The browser sends the page no event when a frame gets the focus, but the pane around the frame needs one.
      getFrame()?.dispatchEvent(new FocusEvent('focusin', { bubbles: true }))
    },
    noteFocus() {
      // Without a pending wait, the focus has come from another frame, where the page cannot see a Tab key.
      if (timer !== undefined) giveBack()
    },
    stop() {
      listening.abort()
      stopWaiting()
    },
  }
}
