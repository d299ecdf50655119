/**
 * Returns the rows that Shift selects: from the anchor to `id` in the order shown. Null when either of them is not
 * shown.
 */
export function rowsBetween(shown: readonly string[], anchor: string | null, id: string): string[] | null {
  const ends = [anchor === null ? -1 : shown.indexOf(anchor), shown.indexOf(id)]
  return ends.includes(-1) ? null : shown.slice(Math.min(...ends), Math.max(...ends) + 1)
}
