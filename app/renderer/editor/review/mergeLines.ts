// Merges texts line by line: those of a page, and the code of a module.

import { mergeLists, type Versions } from '../../wiki/review/mergeLists.ts'

/** The largest comparison by lines: a larger one could fill the window's memory. */
export const LINE_DIFF_MAX_CELLS = 20_000_000

/** Returns null where both sides changed the same lines, and for a very long text. */
export function mergeLines({ base, ours, theirs }: Versions<string>): string | null {
  const linesOf = (text: string): string[] => text.match(/[^\n]*\n|[^\n]+/g) ?? []
  const [lines, ourLines, theirLines] = [linesOf(base), linesOf(ours), linesOf(theirs)]
  if (lines.length * Math.max(ourLines.length, theirLines.length) > LINE_DIFF_MAX_CELLS) return null
  const merged = mergeLists(
    { base: lines, ours: ourLines, theirs: theirLines },
    { textOf: (line) => line, unchanged: ({ base }) => base, conflict: () => null, joinsNeighbours: true },
  )
  return merged?.join('') ?? null
}
