// A changed list or paragraph keeps the spelling of its unchanged lines: their bullets, numbers and indentation, "_"
// for emphasis, reference links, the empty lines between items. So changing one word changes one line.

/** A line that holds something, with the empty lines above it. */
const ENTRY = /(?:[ \t>]*\n)*[^\n]+\n?/g
/** All before an entry's words: empty lines, indentation, quote marks and list markers. */
const LEAD = /^[ \t>\n]*(?:(?:[-*+]|\d+[.)])[ \t]+[ \t>]*)*/

/**
 * `written` is the block of `source` in the writer's spelling, `changed` is the same after the edit. The result is a
 * guess, which the caller must read back. Null when the lines of source and writer do not pair.
 */
export function inSpellingOf(source: string, written: string, changed: string): string | null {
  const sourceEntries = entriesOf(source)
  const writtenEntries = entriesOf(written)
  if (sourceEntries.length !== writtenEntries.length) return null

  const pairs = writtenEntries.map((entry, index) => ({ entry, spelling: sourceEntries[index] ?? entry }))
  const byEntry = Map.groupBy(pairs, ({ entry }) => entry)
  const byLead = new Map(pairs.map(({ entry, spelling }) => [leadOf(entry), leadOf(spelling)]))
  const changedEntries = entriesOf(changed)
  const isSameLength = changedEntries.length === pairs.length

  const spelled = changedEntries.map((entry, index) => {
    const lead = leadOf(entry)
    const inPlace = isSameLength ? pairs[index] : undefined
    if (inPlace?.entry === entry) return inPlace.spelling
    if (inPlace && leadOf(inPlace.entry) === lead) return leadOf(inPlace.spelling) + entry.slice(lead.length)
    return byEntry.get(entry)?.shift()?.spelling ?? (byLead.get(lead) ?? lead) + entry.slice(lead.length)
  })
  return spelled.join('').replace(/^\n+/, '').slice(0, -1)
}

function entriesOf(text: string): string[] {
  return `${text}\n`.match(ENTRY) ?? []
}

function leadOf(entry: string): string {
  return LEAD.exec(entry)?.[0] ?? ''
}
