// Many jobs that mostly wait, with only so many under way at a time.

/** Begins the jobs in order. A job handles its own failure: one that fails here does not stop the others. */
export async function forEachAtOnce<T>(items: Iterable<T>, limit: number, job: (item: T) => unknown): Promise<void> {
  // One iterator for all: each worker takes the next item that is left.
  const remaining = [...items].values()
  async function work(): Promise<void> {
    for (const item of remaining) await job(item)
  }
  await Promise.all(Array.from({ length: limit }, work))
}
