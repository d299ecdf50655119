// Compares the texts that a scan has read with the fingerprints that the application remembers, and so tells the
// assistant's edits from the user's.

import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import { DATABASE_PORTS, fingerprintOf, inPageStateQueue, type PageAttribution } from './pageState.ts'

export interface PageText {
  rel: string
  text: string
}

interface SeenRow {
  rel: string
  hash: string
  user: number
  ai: number
  hasSnapshot: number
}

const SELECT_SEEN = `SELECT rel, last_seen_hash AS hash, edited_by_user AS user, edited_by_ai AS ai,
  review_snapshot IS NOT NULL AS hasSnapshot FROM wiki_page_state
  WHERE root = ? AND rel IN (SELECT value FROM json_each(?))`

/** The snapshot stays as it is, which makes the change reviewable. */
const MARK_AI_EDIT = `INSERT INTO wiki_page_state (root, rel, last_seen_hash, edited_by_ai, updated_at)
  VALUES (?, ?, ?, 1, ?) ON CONFLICT (root, rel) DO UPDATE
  SET last_seen_hash = excluded.last_seen_hash, edited_by_ai = 1, updated_at = excluded.updated_at`

const SET_BASELINE = `UPDATE wiki_page_state SET review_snapshot = ?, reviewed_at = ?, updated_at = ?
  WHERE root = ? AND rel = ?`

/** Returns who edited each of these pages. Only their rows are read: this runs after every save. */
export function attributeAiEdits(
  root: string,
  pages: readonly PageText[],
  ports = DATABASE_PORTS,
): Promise<Map<string, PageAttribution>> {
  return inPageStateQueue(async () => {
    const seen = await ports.select<SeenRow>(SELECT_SEEN, [root, JSON.stringify(pages.map(({ rel }) => rel))])
    const rows = new Map(seen.map((row) => [row.rel, row]))
    const hashes = await Promise.all(pages.map(({ text }) => fingerprintOf(text)))
    const now = Date.now()
    const attribution = new Map<string, PageAttribution>()
    const statements: BatchStatement[] = []
    for (const [at, { rel, text }] of pages.entries()) {
      const row = rows.get(rel)
      const [user, isNewText] = [row?.user === 1, row?.hash !== hashes[at]]
      attribution.set(rel, { user, ai: isNewText || row?.ai === 1 })
      if (isNewText) statements.push({ sql: MARK_AI_EDIT, params: [root, rel, hashes[at], now] })
      else if (user && !row?.hasSnapshot) statements.push({ sql: SET_BASELINE, params: [text, now, now, root, rel] })
    }
    if (statements.length > 0) await ports.executeBatch(statements)
    return attribution
  })
}
