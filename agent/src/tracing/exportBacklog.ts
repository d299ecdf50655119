// Traces wait here until their collector takes them, which a developer often starts only after the application.

export const BACKLOG_MAX = 20
export const RETRY_MS = 30_000
/** After this many failures in a row, only a new trace starts another try. */
export const RETRY_GIVE_UP = 6

/** Resolves to whether the collector accepted the trace. */
export type Push = () => Promise<boolean>

export function createExportBacklog(): { enqueue(push: Push): void } {
  let backlog: Push[] = []
  let failures = 0
  let retry: NodeJS.Timeout | undefined
  let isFlushing = false

  async function flush(): Promise<void> {
    if (isFlushing) return
    isFlushing = true
    for (let push = backlog[0]; push; push = backlog[0]) {
      if (!(await push().catch(() => false))) {
        if (++failures < RETRY_GIVE_UP && !retry) retry = setTimeout(tryAgain, RETRY_MS).unref()
        break
      }
      // The sent trace may no longer be the first: a full backlog drops its oldest.
      backlog = backlog.filter((waiting) => waiting !== push)
      failures = 0
    }
    isFlushing = false
  }

  function tryAgain(): void {
    retry = undefined
    void flush()
  }

  return {
    enqueue(push) {
      backlog = [...backlog, push].slice(-BACKLOG_MAX)
      failures = 0
      void flush()
    },
  }
}
