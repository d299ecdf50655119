// Compares the texts that a scan has read with the fingerprints that the application remembers, and so tells the
// assistant's edits from the user's.

import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import {
  DATABASE_PORTS,
  fingerprintOf,
  inPageStateQueue,
  type PageAttribution,
  type WikiStatePorts,
} from './pageState.ts'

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
  review_snapshot IS NOT NULL AS hasSnapshot FROM wiki_page_state WHERE root = ?`

/** The snapshot stays as it is, which makes the change reviewable. */
const MARK_AI_EDIT = `INSERT INTO wiki_page_state (root, rel, last_seen_hash, edited_by_ai, updated_at)
  VALUES (?, ?, ?, 1, ?) ON CONFLICT (root, rel) DO UPDATE
  SET last_seen_hash = excluded.last_seen_hash, edited_by_ai = 1, updated_at = excluded.updated_at`

const SET_BASELINE = `UPDATE wiki_page_state SET review_snapshot = ?, reviewed_at = ?, updated_at = ?
  WHERE root = ? AND rel = ?`

/** Hashing is asynchronous, but starting thousands of hashes at once would hold up the window. */
const HASHES_AT_ONCE = 100

/** Answers who edited each page that the folder has ever had. */
export function attributeAiEdits(
  root: string,
  pages: readonly PageText[],
  ports = DATABASE_PORTS,
): Promise<Map<string, PageAttribution>> {
  return inPageStateQueue(async () => attribute(root, pages, await ports.select<SeenRow>(SELECT_SEEN, [root]), ports))
}

/** As `attributeAiEdits`, but reads and answers only this page's row: it runs after every save. */
export function attributeAiEditOf(
  root: string,
  page: PageText,
  ports = DATABASE_PORTS,
): Promise<Map<string, PageAttribution>> {
  return inPageStateQueue(async () =>
    attribute(root, [page], await ports.select<SeenRow>(`${SELECT_SEEN} AND rel = ?`, [root, page.rel]), ports),
  )
}

async function attribute(root: string, pages: readonly PageText[], seen: readonly SeenRow[], ports: WikiStatePorts) {
  const rows = new Map(seen.map((row) => [row.rel, row]))
  const attribution = new Map(seen.map(({ rel, user, ai }) => [rel, { user: user === 1, ai: ai === 1 }]))
  const hashes = await fingerprintsOf(pages)
  const now = Date.now()
  const statements: BatchStatement[] = []
  for (const [at, { rel, text }] of pages.entries()) {
    const row = rows.get(rel)
    if (!row || row.hash !== hashes[at]) {
      statements.push({ sql: MARK_AI_EDIT, params: [root, rel, hashes[at], now] })
      attribution.set(rel, { user: row?.user === 1, ai: true })
    } else if (row.user === 1 && !row.hasSnapshot) {
      statements.push({ sql: SET_BASELINE, params: [text, now, now, root, rel] })
    }
  }
  if (statements.length > 0) await ports.executeBatch(statements)
  return attribution
}

async function fingerprintsOf(pages: readonly PageText[]): Promise<string[]> {
  const hashes: string[] = []
  for (let start = 0; start < pages.length; start += HASHES_AT_ONCE) {
    const portion = pages.slice(start, start + HASHES_AT_ONCE)
    hashes.push(...(await Promise.all(portion.map(({ text }) => fingerprintOf(text)))))
  }
  return hashes
}
