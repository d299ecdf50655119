// Random pages and random changes to them, the same for the same seed.

export interface Random {
  /** Returns a whole number from 0 up to, but not including, `limit`. */
  below(limit: number): number
  pick<T>(items: readonly T[]): T
}

/** Seeds that once found a fault stay in front; the last one is new in every run. */
export const seedsWith = (...regressions: number[]) => [...regressions, Date.now() % 1e6]

export function seededRandom(seed: number): Random {
  let state = seed
  function below(limit: number): number {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
  return { below, pick: <T>(items: readonly T[]) => items[below(items.length)] as T }
}

/** Rewrites, removes and adds items, often several next to each other. */
export function editedAtRandom<T>(random: Random, items: readonly T[], fresh: () => T): T[] {
  const some = () => Array.from({ length: random.pick([0, 0, 0, 1, 1, 3]) }, fresh)
  return [...items.flatMap((item) => [...some(), ...random.pick([[item], [item], [], [fresh()]])]), ...some()]
}
