// Runs jobs that must not overlap: each starts when the one before has succeeded or failed.

/** A job that hangs keeps the next one waiting for at most `patienceMs`, if that is given. */
export function serialQueue(patienceMs?: number): <T>(job: () => T | Promise<T>) => Promise<T> {
  let last: Promise<unknown> = Promise.resolve()
  return (job) => {
    const result = last.then(job)
    const end = result.catch(() => {})
    last = patienceMs === undefined ? end : last.then(() => endOrTimeout(end, patienceMs))
    return result
  }
}

function endOrTimeout(end: Promise<unknown>, patienceMs: number): Promise<unknown> {
  const timeout = Promise.withResolvers<void>()
  const timer = setTimeout(timeout.resolve, patienceMs)
  return Promise.race([end, timeout.promise]).finally(() => clearTimeout(timer))
}
