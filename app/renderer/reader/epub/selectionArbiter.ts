// Decides when a selection is finished. While it grows there is one signal after another; the reader hears of it once.

const REPORT_DELAY_MS = 150
/** Without the mouse nothing says that a selection is finished, except that it rests. */
const SETTLE_DELAY_MS = 200

export interface SelectionArbiter<Capture> {
  /** Whether a selection is about to be reported. */
  readonly isPending: boolean
  mouseUp(capture: Capture | null): void
  selectionChange(): void
  cleared(): void
  dispose(): void
}

export function createSelectionArbiter<Capture>(handlers: {
  capture: () => Capture | null
  onFinished: (capture: Capture) => void
  onCleared: () => void
}): SelectionArbiter<Capture> {
  let reportTimer: ReturnType<typeof setTimeout> | undefined
  let settleTimer: ReturnType<typeof setTimeout> | undefined

  function report(capture: Capture | null): void {
    if (!capture) return
    clearTimeout(reportTimer)
    reportTimer = setTimeout(() => {
      reportTimer = undefined
      handlers.onFinished(capture)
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
      settleTimer = setTimeout(() => {
        if (reportTimer === undefined) report(handlers.capture())
      }, SETTLE_DELAY_MS)
    },
    cleared() {
      clearTimeout(settleTimer)
      handlers.onCleared()
    },
    dispose() {
      clearTimeout(settleTimer)
      clearTimeout(reportTimer)
      reportTimer = undefined
    },
  }
}
