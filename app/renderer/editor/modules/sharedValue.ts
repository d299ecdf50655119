// A module's state and its texts can each be changed by the frame and by the page. A value that the frame sends comes
// back from the page a moment later. That echo must not be sent on: it would replace a newer value in the frame.
import { createThrottle } from '../../module-runtime/throttle.ts'

/** Shorter than the bridge's own interval, so it only holds up messages that have piled up or go round the bridge. */
const PAGE_CHANGE_INTERVAL_MS = 25

export interface SharedValue<Value> {
  fromFrame(value: Value): void
  /** Takes note of the page's current value, and returns whether the frame has to be told. */
  isNewToFrame(value: Value): boolean
  stop(): void
}

/** Shares a value between page and frame. `getPageSetter` returns undefined while the page is read-only. */
export function shareValue<Value extends object>(
  inPage: Value,
  getPageSetter: () => ((value: Value) => void) | undefined,
): SharedValue<Value> {
  /** The values that were given to the page and have not come back yet, oldest first. */
  let pending: Value[] = []

  const toPage = createThrottle<Value>(PAGE_CHANGE_INTERVAL_MS, (value) => {
    const setInPage = getPageSetter()
    if (!setInPage || isEqual(value, pending.at(-1) ?? inPage)) return
    pending.push(value)
    setInPage(value)
  })

  return {
    fromFrame: toPage.push,
    isNewToFrame(value) {
      const before = inPage
      inPage = value
      const echo = pending.indexOf(value)
      const isNew = echo < 0 && value !== before && !isEqual(value, before)
      pending = isNew ? [] : pending.slice(echo + 1)
      if (isNew) toPage.drop()
      return isNew
    },
    stop: toPage.drop,
  }
}

const isEqual = (one: object, other: object): boolean => JSON.stringify(one) === JSON.stringify(other)
