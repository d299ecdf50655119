// Keeps the index of one folder, with who edited its pages and which have changes to review, and reads as little as it
// can for that. The index store says when; it never asks for two readings at once.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import type { WikiTreeEntry } from '@quillmere/core/wiki/folderProtocol.ts'
import { currentUiLanguage, type UiLanguage } from '../../i18n/index.ts'
import type { PageText } from '../review/attribution.ts'
import { wasRecordedSince } from '../review/pageState.ts'
import type { WikiIndex } from '../wikiIndex.ts'
import { bulkReader, listTree, readFile } from '../wikiService.ts'
import { withIndexInput } from './buildWikiIndex.ts'
import { type EditMarks, findEditMarks, marksOfPagesIn, withFoundMarks } from './editMarks.ts'
import { indexFingerprint } from './pageEntry.ts'
import { inputFromText, scanWiki, updateIndexPage } from './scanWiki.ts'

/** Some disks count a file's time in steps of two seconds: a file that young may change again and keep its time. */
const MTIME_STEP_MS = 2000

export interface IndexerPorts {
  /** Returns false once the user has chosen another folder. */
  isWanted(): boolean
  index(): WikiIndex
  marks(): EditMarks
  showMarks(marks: EditMarks): void
}

export interface FolderIndexer {
  /** Reads the whole folder. Fails when it cannot be listed. */
  scan(): Promise<WikiIndex>
  /** Reads these pages again. Fails when one of them cannot be read. */
  readPages(rels: readonly string[]): Promise<WikiIndex>
  /**
   * Returns an index with the unsaved text of a page, or the same index if the text changes none of the page's links,
   * topic or sources.
   */
  withDraft(rel: string, text: string): WikiIndex
}

/** The reading of a page's file: when it was, and in which language, since summaries hold texts of the interface. */
interface Reading {
  mtimeMs: number | null
  startedAt: number
  language: UiLanguage
}

export function createFolderIndexer(root: string, ports: IndexerPorts): FolderIndexer {
  const readings = new Map<string, Reading>()
  const inMarksQueue = serialQueue()

  function isUnchanged({ relPath, mtimeMs }: WikiTreeEntry): boolean {
    const reading = readings.get(relPath)
    if (reading?.mtimeMs !== mtimeMs || reading.language !== currentUiLanguage()) return false
    return !wasRecordedSince(root, relPath, reading.startedAt)
  }

  async function scan(): Promise<WikiIndex> {
    const [startedAt, language, settledBefore] = [performance.now(), currentUiLanguage(), Date.now() - MTIME_STEP_MS]
    const pages: PageText[] = []
    const read = bulkReader(root)
    async function readAndKeep(rel: string): Promise<string> {
      if (!ports.isWanted()) throw new Error('The folder was left')
      const text = await read(rel)
      pages.push({ rel, text })
      return text
    }
    const index = await scanWiki(
      { listTree: () => listTree(root), readFile: readAndKeep },
      { index: ports.index(), isUnchanged },
    )
    const understood = pages.filter(({ rel }) => index.byRel.has(rel))
    for (const { rel } of understood) {
      const mtimeMs = index.byRel.get(rel)?.mtimeMs ?? null
      if (mtimeMs !== null && mtimeMs < settledBefore) readings.set(rel, { mtimeMs, startedAt, language })
      else readings.delete(rel)
    }
    if (ports.isWanted()) ports.showMarks(marksOfPagesIn(index, ports.marks()))
    void updateMarks(understood, startedAt)
    return index
  }

  async function readPages(rels: readonly string[]): Promise<WikiIndex> {
    const startedAt = performance.now()
    const pages = await Promise.all(rels.map(async (rel) => ({ rel, text: await readFile(root, rel) })))
    for (const rel of rels) readings.delete(rel)
    void updateMarks(pages, startedAt)
    return pages.reduce((index, { rel, text }) => updateIndexPage(index, rel, text, Date.now()), ports.index())
  }

  /** Updates the marks in the background, and only of the pages that were read anew: those of the others still hold. */
  async function updateMarks(pages: readonly PageText[], startedAt: number): Promise<void> {
    try {
      await inMarksQueue(async () => {
        const found = await findEditMarks(root, pages, startedAt)
        if (ports.isWanted()) ports.showMarks(withFoundMarks(ports.marks(), found))
      })
    } catch (error) {
      console.warn('[wiki] failed to record who edited the pages:', error)
      // The next scan reads them again, and so tries again.
      for (const { rel } of pages) readings.delete(rel)
    }
  }

  function withDraft(rel: string, text: string): WikiIndex {
    const index = ports.index()
    const entry = index.byRel.get(rel)
    // A page exists only with its file: the view of a deleted page still has its text.
    if (!entry) return index
    const draft = inputFromText(rel, text, entry.mtimeMs)
    if ('failed' in draft || indexFingerprint(entry) === indexFingerprint(draft)) return index
    readings.delete(rel)
    return withIndexInput(index, draft)
  }

  return { scan, readPages, withDraft }
}
