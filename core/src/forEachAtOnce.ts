// Runs many jobs that mostly wait, with a limit on how many run at the same time.

/** Starts the jobs in order. Each job should handle its own errors; if one fails, the others still run. */
export async function forEachAtOnce<T>(items: Iterable<T>, limit: number, job: (item: T) => unknown): Promise<void> {
  // All workers share this iterator, so each takes the next remaining item.
  const remaining = [...items].values()
  async function work(): Promise<void> {
    for (const item of remaining) await job(item)
  }
  await Promise.all(Array.from({ length: limit }, work))
}
