// A module can take the focus from the editor and so receive the user's next keys; no attribute of the frame forbids
// it. The focus is therefore given back unless the user put it there, with a click or the Tab key.

/**
 * A click in the frame is reported by a message, which arrives a moment after the focus has moved. With the pointer
 * elsewhere the wait is short: only a finger or a pen can have clicked.
 */
const CLICK_REPORT_MS = { underPointer: 300, elsewhere: 100 }

export interface FrameFocusGuard {
  /** The user has pressed the pointer inside the frame. */
  noteClick(): void
  stop(): void
}

export function guardFrameFocus(getFrame: () => HTMLIFrameElement | null, onStolen: () => void): FrameFocusGuard {
  let isInvited = false
  let lastFocused: EventTarget | null = document.activeElement
  let timer: ReturnType<typeof setTimeout> | undefined

  function giveBack(): void {
    const frame = getFrame()
    if (isInvited || !frame || document.activeElement !== frame) return
    frame.blur()
    if (lastFocused instanceof HTMLElement) lastFocused.focus({ preventScroll: true })
    onStolen()
  }

  const listening = new AbortController()
  function on<Type extends keyof WindowEventMap>(type: Type, listener: (event: WindowEventMap[Type]) => void): void {
    window.addEventListener(type, listener, { capture: true, signal: listening.signal })
  }
  on('keydown', (event) => {
    isInvited = event.key === 'Tab'
  })
  // Where Tab has led into the frame, the key goes up in there.
  on('keyup', () => {
    isInvited = false
  })
  on('pointerdown', () => {
    isInvited = false
    lastFocused = document.activeElement
  })
  on('focusin', ({ target }) => {
    if (target !== getFrame()) lastFocused = target
  })
  on('blur', ({ target }) => {
    if (target instanceof Node) return
    clearTimeout(timer)
    timer = setTimeout(giveBack, CLICK_REPORT_MS[getFrame()?.matches(':hover') ? 'underPointer' : 'elsewhere'])
  })

  return {
    noteClick() {
      isInvited = true
    },
    stop() {
      listening.abort()
      clearTimeout(timer)
    },
  }
}
