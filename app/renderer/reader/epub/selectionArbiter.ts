// Decides when a selection is finished. A growing selection sends one event after another, but is reported once.

const REPORT_DELAY_MS = 150
/** A selection made by keyboard counts as finished when it has not changed for this long. */
const SETTLE_DELAY_MS = 200

export interface SelectionArbiter {
  /** True while a selection is about to be reported. */
  readonly isPending: boolean
  mouseUp(): void
  selectionChange(): void
  cleared(): void
  dispose(): void
}

export function createSelectionArbiter<Capture>(handlers: {
  capture: () => Capture | null
  onFinished: (capture: Capture) => void
  onCleared: () => void
}): SelectionArbiter {
  let reportTimer: ReturnType<typeof setTimeout> | undefined
  let settleTimer: ReturnType<typeof setTimeout> | undefined

  function cancel(): void {
    clearTimeout(settleTimer)
    clearTimeout(reportTimer)
    reportTimer = undefined
  }

  function report(): void {
    if (!handlers.capture()) return
    // A selection made with the mouse has changed just before the button was released, and would settle once more.
    cancel()
    reportTimer = setTimeout(() => {
      reportTimer = undefined
      // The keyboard may have extended the selection meanwhile.
      const capture = handlers.capture()
      if (capture) handlers.onFinished(capture)
    }, REPORT_DELAY_MS)
  }

  return {
    get isPending() {
      return reportTimer !== undefined
    },
    mouseUp: report,
    selectionChange() {
      if (reportTimer !== undefined) return
      clearTimeout(settleTimer)
      settleTimer = setTimeout(report, SETTLE_DELAY_MS)
    },
    cleared() {
      cancel()
      handlers.onCleared()
    },
    dispose: cancel,
  }
}
