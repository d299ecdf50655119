// A changed list or paragraph keeps the spelling of its unchanged lines: their bullets, numbers and indentation, "_"
// for emphasis, reference links, the empty lines between items. So changing one word changes one line.

import { readBlocks, writeBlock } from './blockMarkdown.ts'
import { type SourceBlock, withPlainLineEnds } from './pageSource.ts'

/**
 * Returns a changed block in its source's spelling. `changed` is the block in the writer's spelling, `origin` the
 * source block that it stems from.
 */
export type Speller = (changed: string, origin: SourceBlock) => string

/** A line that holds something, with the empty lines above it. */
const ENTRY = /(?:[ \t>]*\n)*[^\n]+\n?/g
/** All before an entry's words: empty lines, indentation, and the marks of quotes, items and headings. */
const LEAD = /^[ \t>\n]*(?:(?:[-*+]|\d+[.)]|#+)(?:[ \t]+|(?=\n))[ \t>]*)*/

/** Blocks that take a normal form as soon as they are changed. */
const NORMALIZED_TYPES = new Set(['wikiContainer', 'table'])

/**
 * Returns the function that spells changed blocks. It guesses the source's spelling, and a guess counts when it reads
 * back as the changed block.
 */
export function createSpeller(sources: readonly SourceBlock[]): Speller {
  const writtenSources = new Map<SourceBlock, string>()
  const linkDefinitions = sources
    .filter(({ node, text }) => node.type === 'wikiRawBlock' && text.trimStart().startsWith('['))
    .map(({ text }) => `${withPlainLineEnds(text)}\n\n`)
    .join('')

  function readBack(guess: string): string {
    const above = guess.includes('[') ? linkDefinitions : ''
    const blocks = readBlocks(above + guess).filter(({ start }) => start >= above.length)
    return blocks.map(({ node }) => writeBlock(node)).join('\n\n')
  }

  return (changed, origin) => {
    if (changed === '' || NORMALIZED_TYPES.has(origin.node.type)) return changed
    const written = writtenSources.get(origin) ?? writeBlock(origin.node)
    writtenSources.set(origin, written)
    const source = withPlainLineEnds(origin.text)
    if (source === written) return changed
    for (const guessing of [byNewEnd, byPairedLines, byReplacedWords]) {
      const guess = guessing(source, entriesOf(written), entriesOf(changed))
      if (guess !== null && readBack(guess) === changed) return guess
    }
    return changed
  }
}

/** Spells a block whose last line got longer, as by a block id. */
function byNewEnd(source: string, written: readonly string[], changed: readonly string[]): string | null {
  const [before, after] = [written.join('').trimEnd(), changed.join('').trimEnd()]
  return written.length === changed.length && after.startsWith(before)
    ? source.trimEnd() + after.slice(before.length)
    : null
}

/** Spells a block whose source has as many lines as the writer's text. New lines begin as their neighbours do. */
function byPairedLines(source: string, written: readonly string[], changed: readonly string[]): string | null {
  const sourceEntries = entriesOf(source)
  if (sourceEntries.length !== written.length) return null
  const pairs = written.map((entry, index) => ({ entry, spelling: sourceEntries[index] ?? entry }))
  const byEntry = Map.groupBy(pairs, ({ entry }) => entry)
  const byLead = new Map(pairs.map(({ entry, spelling }) => [leadOf(entry), leadOf(spelling)]))

  const spelled = changed.map((entry, index) => {
    const lead = leadOf(entry)
    const inPlace = changed.length === pairs.length ? pairs[index] : undefined
    if (inPlace?.entry === entry) return inPlace.spelling
    if (inPlace && leadOf(inPlace.entry) === lead) return withLead(leadOf(inPlace.spelling), entry)
    return byEntry.get(entry)?.shift()?.spelling ?? withLead(byLead.get(lead) ?? lead, entry)
  })
  return spelled.join('').replace(/^\n+/, '').slice(0, -1)
}

/** Spells a block whose source has other lines than the writer's text: an underlined heading, code without a fence. */
function byReplacedWords(source: string, written: readonly string[], changed: readonly string[]): string | null {
  if (written.length !== changed.length) return null
  return written.reduce((guess, entry, index) => {
    const now = changed[index] ?? entry
    return now === entry ? guess : guess.replace(wordsOf(entry).trimEnd(), () => wordsOf(now).trimEnd())
  }, source)
}

function entriesOf(text: string): string[] {
  return `${text}\n`.match(ENTRY) ?? []
}

/** Returns all that stands before an entry's words. For an empty item it ends in a blank too, as if words followed. */
function leadOf(entry: string): string {
  const lead = LEAD.exec(entry)?.[0] ?? ''
  return /[^ \t>\n]$/.test(lead) ? `${lead} ` : lead
}

function withLead(lead: string, entry: string): string {
  const words = wordsOf(entry)
  return words === '\n' ? lead.trimEnd() + words : lead + words
}

function wordsOf(entry: string): string {
  return entry.replace(LEAD, '')
}
