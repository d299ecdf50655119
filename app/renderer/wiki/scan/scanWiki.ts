// Makes an index from page texts: of a whole folder, or of one page more. A page that cannot be read or understood is
// a read failure of that page alone.

import { forEachAtOnce } from '@quillmere/core/forEachAtOnce.ts'
import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { INDEXED_PAGE_TYPES, isLegacySourceRel, mayHoldPages, pageTypeOfRel, type WikiIndex } from '../wikiIndex.ts'
import { buildWikiIndex, type IndexInput, inputsOf, withIndexInput } from './buildWikiIndex.ts'
import { pageEntryFromText } from './pageEntry.ts'

/**
 * The number of simultaneous reads: enough to keep the disk busy, and few enough for a save or a query to get through
 * in between.
 */
const READS_AT_ONCE = 64

export interface ScanPorts {
  listTree(): Promise<readonly WikiTreeEntry[]>
  readFile(rel: string): Promise<string>
}

/** The results of an earlier scan, which let this one skip the pages that have not changed. */
export interface EarlierScan {
  index: WikiIndex
  isUnchanged(file: WikiTreeEntry): boolean
}

/**
 * Returns the folder's index, which is the earlier one itself when no page is new, changed or gone. Fails only when the
 * listing does.
 */
export async function scanWiki(ports: ScanPorts, earlier?: EarlierScan): Promise<WikiIndex> {
  const entries = await ports.listTree()
  const files = entries.filter(({ isDir, relPath }) => !isDir && pageTypeOfRel(relPath) !== null)
  const kept = files.map((file) => (earlier?.isUnchanged(file) ? earlier.index.byRel.get(file.relPath) : undefined))
  const inputs: Array<IndexInput | undefined> = [...kept]

  const remaining = files.entries().filter(([at]) => !kept[at])
  await forEachAtOnce(remaining, READS_AT_ONCE, async ([at, { relPath, mtimeMs }]) => {
    const text = await ports.readFile(relPath).catch(() => null)
    inputs[at] = text === null ? { rel: relPath, failed: true } : inputFromText(relPath, text, mtimeMs)
  })

  const unlisted = entries.filter(({ relPath, failure }) => failure && mayHoldPages(relPath))
  const failures = unlisted.map(({ relPath }): IndexInput => ({ rel: relPath, failed: true }))
  const read = [...inputs.filter((input) => input !== undefined), ...failures]
  return earlier && isMadeOf(earlier.index, read) ? earlier.index : buildWikiIndex(read)
}

/** Returns the index with this text of a page, or the same index when the path is not that of a page. */
export function updateIndexPage(index: WikiIndex, rel: string, text: string, mtimeMs: number | null): WikiIndex {
  return pageTypeOfRel(rel) === null ? index : withIndexInput(index, inputFromText(rel, text, mtimeMs))
}

/** Returns an index that also holds the older source pages, for their migration, which needs the links into them. */
export function indexWithLegacySources(
  index: WikiIndex,
  pages: ReadonlyArray<{ rel: string; text: string }>,
): WikiIndex {
  const sources = pages
    .filter(({ rel }) => isLegacySourceRel(rel) && !index.byRel.has(rel))
    .map(({ rel, text }) => inputFromText(rel, text, null))
  return buildWikiIndex([...inputsOf(index), ...sources], [...INDEXED_PAGE_TYPES, 'source'])
}

export function inputFromText(rel: string, text: string, mtimeMs: number | null): IndexInput {
  try {
    return pageEntryFromText(rel, text, mtimeMs)
  } catch {
    // The index lists it among its warnings, and opening the page tells the reason.
    return { rel, failed: true }
  }
}

function isMadeOf({ byRel, readFailures }: WikiIndex, inputs: readonly IndexInput[]): boolean {
  const failed = new Set(readFailures)
  const isKnown = (input: IndexInput) => ('failed' in input ? failed.has(input.rel) : byRel.get(input.rel) === input)
  return inputs.length === byRel.size + failed.size && inputs.every(isKnown)
}
