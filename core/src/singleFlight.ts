// Runs background work one at a time, and once more if it was requested meanwhile.

/** Every caller waits for the last run and gets its error. After a failed run, a waiting request still runs. */
export function singleFlight(run: () => Promise<void>): () => Promise<void> {
  let active: Promise<void> | null = null
  let isAskedAgain = false
  async function drain(): Promise<void> {
    let outcome: PromiseSettledResult<void>
    do {
      isAskedAgain = false
      ;[outcome] = await Promise.allSettled([Promise.resolve().then(run)])
    } while (isAskedAgain)
    active = null
    if (outcome.status === 'rejected') throw outcome.reason
  }
  return () => {
    isAskedAgain = active !== null
    active ??= drain()
    return active
  }
}
