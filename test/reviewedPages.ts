// A wiki folder in which the assistant has changed pages that the user had edited before.

import type { WikiOptions } from './wikiWindow.ts'

/** `pages` holds, by a page's path, its text at the last review and its text now. */
export function changedPages(pages: Record<string, readonly [snapshot: string, text: string]>): WikiOptions {
  const entries = Object.entries(pages)
  const rows = entries.map(([rel, [snapshot]]) => ({
    root: '{root}',
    rel,
    last_seen_hash: '',
    edited_by_user: 1,
    review_snapshot: snapshot,
    updated_at: 0,
  }))
  return { files: Object.fromEntries(entries.map(([rel, [, text]]) => [rel, text])), rows: { wiki_page_state: rows } }
}
