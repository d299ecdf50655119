// Tells which words of a block changed.

import { type DiffRun, diffRuns } from '../../wiki/review/sequenceDiff.ts'

/** The tokens from the index `from` up to, but not including, `to`. */
type Range = readonly [from: number, to: number]

/** `a` is a range of the old tokens, `b` of the new ones. */
export type TokenSegment =
  { kind: 'equal'; a: Range; b: Range } | { kind: 'delete'; a: Range } | { kind: 'insert'; b: Range }

const TOKEN_DIFF_MAX_CELLS = 4_000_000
/** A text that shares less with its old version is shown as replaced: single changes would be harder to read. */
const MIN_EQUAL_SHARE = 0.4
const SHORT_EQUALITY_LENGTH = 2

/** A replacement is told as its deletion, then its insertion. */
export function tokenDiff(oldTokens: readonly string[], newTokens: readonly string[]): TokenSegment[] {
  const whole = segmentsOf([{ from: 0, to: oldTokens.length, bFrom: 0, bTo: newTokens.length }], oldTokens.length)
  if (oldTokens.length * newTokens.length > TOKEN_DIFF_MAX_CELLS) return whole

  const segments = segmentsOf(absorbShortEqualities(diffRuns(oldTokens, newTokens), oldTokens), oldTokens.length)
  const equalText = segments.flatMap((segment) => (segment.kind === 'equal' ? oldTokens.slice(...segment.a) : []))
  const longer = Math.max(oldTokens.join('').trim().length, newTokens.join('').trim().length)
  return longer > 0 && equalText.join('').length / longer < MIN_EQUAL_SHARE ? whole : segments
}

/** Two changes with only a blank or a very short word between them read better as one. */
function absorbShortEqualities(runs: readonly DiffRun[], oldTokens: readonly string[]): DiffRun[] {
  const joined: DiffRun[] = []
  for (const run of runs) {
    const last = joined.at(-1)
    const between = oldTokens.slice(last?.to, run.from).join('')
    const isShort = between.trim().length <= SHORT_EQUALITY_LENGTH
    if (last && isShort) Object.assign(last, { to: run.to, bTo: run.bTo })
    else joined.push({ ...run })
  }
  return joined
}

function segmentsOf(runs: readonly DiffRun[], oldLength: number): TokenSegment[] {
  const segments: TokenSegment[] = []
  let [a, b] = [0, 0]
  for (const { from, to, bFrom, bTo } of runs) {
    if (a < from) segments.push({ kind: 'equal', a: [a, from], b: [b, bFrom] })
    if (from < to) segments.push({ kind: 'delete', a: [from, to] })
    if (bFrom < bTo) segments.push({ kind: 'insert', b: [bFrom, bTo] })
    a = to
    b = bTo
  }
  if (a < oldLength) segments.push({ kind: 'equal', a: [a, oldLength], b: [b, b + oldLength - a] })
  return segments
}
