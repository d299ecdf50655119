// Finds where two lists of texts differ, by their longest common subsequence. The review compares blocks and words so.
//
// The work grows with the square of the number of differences, not with the product of the lengths: the live review
// compares a whole page at every key.

/** The largest comparison of two whole texts: a larger one could fill the window's memory. */
export const DIFF_MAX_CELLS = 20_000_000

/** The old items `from`..`to` gave way to the new items `bFrom`..`bTo`. One of the two ranges may be empty. */
export interface DiffRun {
  from: number
  to: number
  bFrom: number
  bTo: number
}

/**
 * Returns the runs in which the lists differ, between the items that are equal in both. Where it makes no difference, a
 * removal comes first.
 */
export function diffRuns(oldItems: readonly string[], newItems: readonly string[]): DiffRun[] {
  const [a, b] = numbered(oldItems, newItems)
  const { matchesWith, common } = searchFromEnd(a, b)
  const runs: DiffRun[] = []
  let [i, j, matchesLeft] = [0, 0, common]
  while (i < a.length || j < b.length) {
    if (a[i] === b[j]) {
      i++
      j++
      matchesLeft--
      continue
    }
    let run = runs.at(-1)
    if (run?.to !== i || run.bTo !== j) {
      run = { from: i, to: i, bFrom: j, bTo: j }
      runs.push(run)
    }
    const removalsLeft = a.length - i - matchesLeft
    const additionsLeft = b.length - j - matchesLeft
    if (removalsLeft > 0 && matchesWith(removalsLeft - 1, additionsLeft) >= matchesLeft) run.to = ++i
    else run.bTo = ++j
  }
  return runs
}

/** Returns the index of its equal in the new list for each of `count` old items; undefined for those in the runs. */
export function equalItems(runs: readonly DiffRun[], count: number): Array<number | undefined> {
  const indices: Array<number | undefined> = []
  let shift = 0
  for (const { from, to, bTo } of runs) {
    while (indices.length < from) indices.push(indices.length + shift)
    while (indices.length < to) indices.push(undefined)
    shift = bTo - to
  }
  while (indices.length < count) indices.push(indices.length + shift)
  return indices
}

/** Equal texts get equal numbers, which compare faster. */
function numbered(oldItems: readonly string[], newItems: readonly string[]): [number[], number[]] {
  const numbers = new Map<string, number>()
  function numberOf(item: string): number {
    const known = numbers.get(item)
    if (known === undefined) numbers.set(item, numbers.size)
    return known ?? numbers.size - 1
  }
  return [oldItems.map(numberOf), newItems.map(numberOf)]
}

/**
 * Allows one more edit in each round, until the whole lists are reached. `matchesWith` then tells how many items can
 * be matched, counted from the ends, with so many removals and additions. At most (n + 1) × (m + 1) counts are kept.
 */
function searchFromEnd(a: readonly number[], b: readonly number[]) {
  const rounds: Uint32Array[] = []
  const fewestRemovals = (edits: number) => Math.max(0, edits - b.length)
  function matchesWith(removals: number, additions: number): number {
    if (removals < 0 || additions < 0) return 0
    return rounds[removals + additions]?.[removals - fewestRemovals(removals + additions)] ?? 0
  }

  for (let edits = 0; ; edits++) {
    const first = fewestRemovals(edits)
    const round = new Uint32Array(Math.min(edits, a.length) - first + 1)
    rounds.push(round)
    for (let removals = first; removals < first + round.length; removals++) {
      const additions = edits - removals
      const oldLeft = a.length - removals
      const newLeft = b.length - additions
      const most = Math.min(oldLeft, newLeft)
      let matches = Math.min(most, Math.max(matchesWith(removals - 1, additions), matchesWith(removals, additions - 1)))
      while (matches < most && a[oldLeft - 1 - matches] === b[newLeft - 1 - matches]) matches++
      round[removals - first] = matches
      if (matches === oldLeft && matches === newLeft) return { matchesWith, common: matches }
    }
  }
}
