import type { Random } from '@quillmere/core/testing/seededRandom.ts'

/** Rewrites, removes and adds items, often several next to each other. */
export function editedAtRandom<T>(random: Random, items: readonly T[], fresh: () => T): T[] {
  const some = () => Array.from({ length: random.pick([0, 0, 0, 1, 1, 3]) }, fresh)
  return [...items.flatMap((item) => [...some(), ...random.pick([[item], [item], [], [fresh()]])]), ...some()]
}
