// What the main process and the interface tell each other about the wiki folder.

export interface WikiTreeEntry {
  /** From the root, with "/" between the segments. A topic's native document is listed under its ".md" path. */
  relPath: string
  name: string
  isDir: boolean
  /** Whole milliseconds; null for folders, and when the time can't be read. */
  mtimeMs: number | null
}

export interface WikiImage {
  mime: string
  /** Base64. */
  data: string
}

/** Begins the message of a change that was refused because the file no longer holds the text it was based on. */
export const STALE_WRITE_PREFIX = 'STALE_WRITE: '
