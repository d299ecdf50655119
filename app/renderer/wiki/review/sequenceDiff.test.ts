/*
 * Runs `diffRuns` and a plain table of common subsequence lengths on the same short random lists,
 * and compares their steps as strings. Lists often allow several equally short differences, so
 * `diffRuns` must also break ties as the table does, with removals first.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { expect, test } from 'vitest'
import { diffRuns } from './sequenceDiff.ts'

/** Finds the steps in the textbook way, with the whole table: "=" keeps, "-" removes and wins ties, "+" adds. */
function stepsByTable(a: string[], b: string[]): string {
  const table = Array.from({ length: a.length + 1 }, (): number[] => [])
  const common = (i: number, j: number) => table[i]?.[j] ?? 0
  for (let i = a.length - 1; i >= 0; i--) {
    const row = table[i] ?? []
    for (let j = b.length - 1; j >= 0; j--) {
      row[j] = a[i] === b[j] ? common(i + 1, j + 1) + 1 : Math.max(common(i + 1, j), common(i, j + 1))
    }
  }
  let steps = ''
  for (let i = 0, j = 0; i < a.length || j < b.length; ) {
    // Without `i < a.length`, the end of the old list would compare 0 with 0 and choose "-" for
    // ever.
    const step = a[i] === b[j] ? '=' : i < a.length && common(i + 1, j) >= common(i, j + 1) ? '-' : '+'
    if (step !== '+') i++
    if (step !== '-') j++
    steps += step
  }
  return steps
}

test.each(seedsWith(1))('the quick search finds the very differences that the whole table gives, seed %i', (seed) => {
  const random = seededRandom(seed)
  // Few letters, with `a` and `b` twice as likely, make repeats and ties common.
  const list = () => Array.from({ length: random.below(12) }, () => random.pick([...'aabbcde']))
  for (let round = 0; round < 3000; round++) {
    const [a, b] = [list(), list()]
    let [steps, next] = ['', 0]
    for (const { from, to, bFrom, bTo } of diffRuns(a, b)) {
      steps += '='.repeat(from - next) + '-'.repeat(to - from) + '+'.repeat(bTo - bFrom)
      next = to
    }
    expect(steps + '='.repeat(a.length - next), `${a} to ${b}`).toBe(stepsByTable(a, b))
  }
})
