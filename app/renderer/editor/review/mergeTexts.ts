// Merges two versions of a text that were made from the same one. What only one side changed goes in as it is, so that
// nothing can be lost or doubled, whatever the text says.

import { type DiffRun, diffRuns, LINE_DIFF_MAX_CELLS } from '../../wiki/review/sequenceDiff.ts'

/** `ours` and `theirs` were both made from `base`. */
export interface Versions<T = string> {
  base: T
  ours: T
  theirs: T
}

type Pieces = readonly string[]

/** A range of the old pieces, with the changes of each side in it. */
interface ChangedRange {
  from: number
  to: number
  ours: DiffRun[]
  theirs: DiffRun[]
}

/**
 * `split` cuts a text into the pieces that are compared. `conflict` merges a range that both sides changed; null gives
 * up the whole merge, as does a text that is too long.
 */
export function mergeTexts(
  texts: Versions,
  split: (text: string) => string[],
  conflict: (texts: Versions) => string | null,
): string | null {
  const pieces = { base: split(texts.base), ours: split(texts.ours), theirs: split(texts.theirs) }
  if (pieces.base.length * Math.max(pieces.ours.length, pieces.theirs.length) > LINE_DIFF_MAX_CELLS) return null
  let merged = ''
  let done = 0
  for (const range of changedRanges(pieces)) {
    const base = pieces.base.slice(range.from, range.to).join('')
    const ours = textIn(range, range.ours, pieces.ours)
    const theirs = textIn(range, range.theirs, pieces.theirs)
    const text = ours === null ? theirs : theirs === null ? ours : conflict({ base, ours, theirs })
    if (text === null) return null
    merged += pieces.base.slice(done, range.from).join('') + text
    done = range.to
  }
  return merged + pieces.base.slice(done).join('')
}

/** Changes that overlap share a range, as do two additions in the same place. */
function changedRanges({ base, ours, theirs }: Versions<Pieces>): ChangedRange[] {
  const changes = [
    ...diffRuns(base, ours).map((run) => ({ run, side: 'ours' as const })),
    ...diffRuns(base, theirs).map((run) => ({ run, side: 'theirs' as const })),
  ].sort((a, b) => a.run.from - b.run.from || a.run.to - b.run.to)
  const ranges: ChangedRange[] = []
  for (const { run, side } of changes) {
    let range = ranges.at(-1)
    if (!range || (run.from >= range.to && run.to > range.from)) {
      range = { from: run.from, to: run.to, ours: [], theirs: [] }
      ranges.push(range)
    }
    range.to = Math.max(range.to, run.to)
    range[side].push(run)
  }
  return ranges
}

/** Returns what the range has become on one side; null where that side changed nothing. */
function textIn({ from, to }: ChangedRange, runs: readonly DiffRun[], pieces: Pieces): string | null {
  const [first, last] = [runs[0], runs.at(-1)]
  return first && last ? pieces.slice(first.bFrom - (first.from - from), last.bTo + (to - last.to)).join('') : null
}
