// What the main process and the interface tell each other about the wiki folder.

import type { BothLanguages } from '../language.ts'

export interface WikiTreeEntry {
  /** From the root, with "/" between the segments. A topic's native document is listed under its ".md" path. */
  relPath: string
  name: string
  isDir: boolean
  /** Whole milliseconds; null for folders, and when the time can't be read. */
  mtimeMs: number | null
  /** Why the contents of a folder are missing from the list. */
  failure?: BothLanguages
}

export interface WikiImage {
  mime: string
  /** Base64. */
  data: string
}

/** Whether a commit holds what some pages hold now. */
export interface HistoryState<Reason = string> {
  /**
   * "none": there is no git, or no repository. "ignored": git records some of the pages nowhere. "paused": a merge or the
   * like of the user's is open, and nothing is committed until it has ended.
   */
  state: 'held' | 'none' | 'ignored' | 'paused' | 'failed'
  /** For the user; git's own words where it has failed. Empty for "held" and "none". */
  reason: Reason
}

/** What a change takes away of a page: "all" for a deletion, and for a text that replaces the whole page. */
export type RemovedPart = 'nothing' | 'a part' | 'all'

/** Begins the message of a change that was refused because the file no longer holds the text it was based on. */
export const STALE_WRITE_PREFIX = 'STALE_WRITE: '
