// Both sides of a module's frame pass on only so many values a second, since each one changes the page's document.

export interface Throttle<Value> {
  /** The first value is sent at once; of those that follow within the interval, only the latest, at its end. */
  push(value: Value): void
  /** Forgets a value that is still waiting. */
  drop(): void
}

export function createThrottle<Value extends object>(
  intervalMs: number,
  send: (value: Value) => void,
): Throttle<Value> {
  let waiting: Value | undefined
  let isPausing = false

  function sendWaiting(): void {
    const value = waiting
    waiting = undefined
    isPausing = value !== undefined
    if (value === undefined) return
    send(value)
    setTimeout(sendWaiting, intervalMs)
  }

  return {
    push(value) {
      waiting = value
      if (!isPausing) sendWaiting()
    },
    drop() {
      waiting = undefined
    },
  }
}
