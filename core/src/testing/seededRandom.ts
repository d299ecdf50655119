// Random choices for tests, the same for the same seed.

export interface Random {
  /** Returns a whole number from 0 up to, but not including, `limit`. */
  below(limit: number): number
  pick<T>(items: readonly T[]): T
}

/**
 * Returns the seeds that a test always runs: a test must not fail by chance. `QUILLMERE_NEW_SEEDS=1000 npm test FILE` hunts for
 * faults with as many new ones. A seed that finds one then joins the others.
 */
export function seedsWith(...seeds: number[]): number[] {
  const first = Date.now() % 1e6
  return [
    ...seeds,
    ...Array.from({ length: Number(process.env.QUILLMERE_NEW_SEEDS ?? 0) }, (_, index) => first + index),
  ]
}

export function seededRandom(seed: number): Random {
  let state = seed
  function below(limit: number): number {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
  return { below, pick: <T>(items: readonly T[]) => items[below(items.length)] as T }
}
