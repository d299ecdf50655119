// The data about the wiki folder that the main process and the interface exchange.

import type { BothLanguages } from '../language.ts'

export interface WikiTreeEntry {
  /**
   * The path from the root, with "/" between the segments. A topic's native document is listed under its ".md" path.
   */
  relPath: string
  name: string
  isDir: boolean
  /** The time of the last change in whole milliseconds; null for folders, and when it cannot be read. */
  mtimeMs: number | null
  /** The reason why the contents of a folder are missing from the list. */
  failure?: BothLanguages
}

/** What the user must allow before a folder becomes the wiki. */
export interface RootConcerns {
  /** The folder holds files but is not a wiki yet. */
  hasOtherFiles: boolean
  /** Something named ".git" lies in the folder. Git runs the programs that its settings and hooks name. */
  hasGitHistory: boolean
}

export interface WikiImage {
  mime: string
  /** The picture's bytes in Base64. */
  data: string
}

/** Tells whether a commit holds the current text of some pages. */
export interface HistoryState<Reason = string> {
  /**
   * "none": there is no git or no repository. "ignored": git does not record some pages. "paused": the user has a
   * merge or the like open, and nothing is committed until it has ended.
   */
  state: 'committed' | 'none' | 'ignored' | 'paused' | 'failed'
  /** The reason as the user reads it, or git's message after a failure. Empty for "committed" and "none". */
  reason: Reason
}

/** How much of a page a change removes. "all" also means a text that replaces the whole page. */
export type RemovedPart = 'nothing' | 'a part' | 'all'

/** The start of the error message if a file no longer holds the text on which a change was based. */
export const STALE_WRITE_PREFIX = 'STALE_WRITE: '
