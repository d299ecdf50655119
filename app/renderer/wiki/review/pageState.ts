// Who edited a page, and the text that the user last reviewed. Other programs write the folder too and leave no note,
// so the application remembers the fingerprint of what it last wrote or saw: any other text is the assistant's.
//
// Record a write in the same turn of the page's queue (`inPageQueue`) as the write itself: a scan waits for that turn.
// What a scan finds is recorded by attribution.ts. Comparing a page with its snapshot needs the editor library, and
// lies in pendingChanges.ts.

import type { BatchStatement, Row } from '@quillmere/core/db/connection.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { ownedByTopic } from '@quillmere/core/wiki/pageTypes.ts'
import { executeAll, select } from '../../db/query.ts'
import { pageWriteKey } from '../changePage.ts'
import type { WikiPageType } from '../wikiIndex.ts'

export interface ReviewState {
  rel: string
  /** The whole text at the last review. */
  reviewSnapshot: string | null
  reviewedAt: number | null
  editedByUser: boolean
}

/** Who has ever edited the page: a flag that is set is never cleared. */
export interface PageAttribution {
  user: boolean
  ai: boolean
}

export type PageReviewMark = 'clean' | 'dirty'

export interface WikiStatePorts {
  select<R = Row>(sql: string, params: readonly unknown[]): Promise<R[]>
  /** Runs all of the statements, or none. */
  executeBatch(statements: readonly BatchStatement[]): Promise<void>
}

export interface UserRewriteOptions {
  /** Rewrites the snapshot in the same way. Leave it out for what a review ignores anyway: a block id, the header. */
  transform?: ((text: string) => string | Promise<string>) | undefined
  /** The page's former path, when it moved with the rewrite. */
  movedFrom?: string | undefined
}

interface StateRow {
  hash: string
  user: number
  ai: number
  snapshot: string | null
  reviewedAt: number | null
}

export const DATABASE_PORTS: WikiStatePorts = { select, executeBatch: executeAll }

const INSERT_ROW = `INSERT INTO wiki_page_state
  (root, rel, last_seen_hash, edited_by_user, edited_by_ai, review_snapshot, reviewed_at, updated_at)
  VALUES (?, ?, ?, ?, ?, ?, ?, ?) ON CONFLICT (root, rel) DO UPDATE SET`
const SNAPSHOT_COLUMNS = ['review_snapshot', 'reviewed_at', 'updated_at']
const ALL_COLUMNS = ['last_seen_hash', 'edited_by_user', 'edited_by_ai', ...SNAPSHOT_COLUMNS]

/** Most operations read a row and then write it, and of two saves the later must be stored last: they take turns. */
export const inPageStateQueue = serialQueue()

const lastRecorded = new Map<string, number>()

export function isReviewablePageType(type: WikiPageType | null | undefined): boolean {
  return !!type && (type === 'question' || ownedByTopic({ type }))
}

/**
 * Records a write on the user's behalf. The written text counts as reviewed. For a page with pending changes pass the
 * `snapshot` that keeps them pending: it is stored in the same statement.
 */
export function markUserEdited(
  root: string,
  rel: string,
  content: string,
  snapshot = content,
  ports = DATABASE_PORTS,
): Promise<void> {
  return record(root, rel, async () => {
    const row = { hash: await fingerprintOf(content), user: 1, ai: 0, snapshot, reviewedAt: Date.now() }
    await ports.executeBatch([storeRow(root, rel, row, ['last_seen_hash', 'edited_by_user', ...SNAPSHOT_COLUMNS])])
  })
}

/**
 * Records a change that the program made for the user without their reading the page: a rewritten link, a citation, a
 * block id, a new status, a rename. As `markUserEdited`, but changes that were pending stay pending.
 */
export function markUserRewrite(
  root: string,
  rel: string,
  { before, after }: { before: string; after: string },
  { transform = (text) => text, movedFrom = rel }: UserRewriteOptions = {},
  ports = DATABASE_PORTS,
): Promise<void> {
  return record(root, rel, async () => {
    const old = await readRow(root, movedFrom, ports)
    const row: StateRow = { hash: await fingerprintOf(after), user: 1, ai: 0, snapshot: after, reviewedAt: Date.now() }
    // A change from outside that no scan has seen yet would be hidden by the new fingerprint.
    if (old && (old.ai === 1 || old.hash !== (await fingerprintOf(before)))) row.ai = 1
    if (old?.user === 1 && old.snapshot !== null && old.snapshot !== before) {
      row.snapshot = await transform(old.snapshot)
      row.reviewedAt = old.reviewedAt
    }
    await ports.executeBatch([storeRow(root, rel, row), ...(movedFrom === rel ? [] : [deleteRow(root, movedFrom)])])
  })
}

/** Records a migration's rewrite, which then shows neither as anybody's edit nor as a pending change. */
export function rewritePageState(
  root: string,
  rel: string,
  { before, after }: { before: string; after: string },
  transform: (text: string) => string,
  ports = DATABASE_PORTS,
): Promise<void> {
  return record(root, rel, async () => {
    const old = await readRow(root, rel, ports)
    if (!old) return
    const hash = await followedHash(old.hash, before, after)
    const snapshot = old.snapshot === null ? null : transform(old.snapshot)
    if (hash === old.hash && snapshot === old.snapshot) return
    await ports.executeBatch([storeRow(root, rel, { ...old, hash, snapshot })])
  })
}

/** Moves the state along with a page that a migration moves. The page's text was `from` and is now `to`. */
export function movePageState(
  root: string,
  oldRel: string,
  newRel: string,
  { from, to }: { from: string; to: string },
  ports = DATABASE_PORTS,
): Promise<void> {
  return record(root, newRel, async () => {
    const old = oldRel === newRel ? null : await readRow(root, oldRel, ports)
    if (!old) return
    const hash = await followedHash(old.hash, from, to)
    const snapshot = old.snapshot === from ? to : old.snapshot
    await ports.executeBatch([storeRow(root, newRel, { ...old, hash, snapshot }), deleteRow(root, oldRel)])
  })
}

/** Records that a tool deleted the page: one that the assistant writes anew under this name is still to be reviewed. */
export function markDeletedByTool(root: string, rel: string, ports = DATABASE_PORTS): Promise<void> {
  const sql = "UPDATE wiki_page_state SET last_seen_hash = '' WHERE root = ? AND rel = ?"
  return record(root, rel, () => ports.executeBatch([{ sql, params: [root, rel] }]))
}

/** Forgets the page that had this path before, unless a tool deleted it. */
export function forgetDeletedPage(root: string, rel: string, ports = DATABASE_PORTS): Promise<void> {
  const { sql, params } = deleteRow(root, rel)
  return record(root, rel, () => ports.executeBatch([{ sql: `${sql} AND last_seen_hash <> ''`, params }]))
}

export function saveReviewSnapshot(
  root: string,
  rel: string,
  content: string,
  reviewedAt = Date.now(),
  ports = DATABASE_PORTS,
): Promise<void> {
  return record(root, rel, async () => {
    const row = { hash: await fingerprintOf(content), user: 0, ai: 0, snapshot: content, reviewedAt }
    await ports.executeBatch([storeRow(root, rel, row, SNAPSHOT_COLUMNS, reviewedAt)])
  })
}

export function markPageReviewed(root: string, rel: string, content: string, ports = DATABASE_PORTS): Promise<void> {
  return saveReviewSnapshot(root, rel, content, Date.now(), ports)
}

export async function readReviewState(root: string, rel: string, ports = DATABASE_PORTS): Promise<ReviewState | null> {
  return (await readReviewStates(root, [rel], ports)).get(rel) ?? null
}

/**
 * Reads the states of the given pages, or else of all. Snapshots are whole pages, so a large folder is better read in
 * portions.
 */
export function readReviewStates(
  root: string,
  rels: readonly string[] | null = null,
  ports = DATABASE_PORTS,
): Promise<Map<string, ReviewState>> {
  return inPageStateQueue(async () => {
    const rows = await ports.select<Omit<ReviewState, 'editedByUser'> & { user: number }>(
      `SELECT rel, review_snapshot AS reviewSnapshot, reviewed_at AS reviewedAt, edited_by_user AS user
       FROM wiki_page_state WHERE root = ? ${rels ? 'AND rel IN (SELECT value FROM json_each(?))' : ''}`,
      rels ? [root, JSON.stringify(rels)] : [root],
    )
    return new Map(rows.map(({ user, ...state }) => [state.rel, { ...state, editedByUser: user === 1 }]))
  })
}

/** Returns whether the application recorded a write or a review of the page after `time`, by `performance.now`. */
export function wasRecordedSince(root: string, rel: string, time: number): boolean {
  return (lastRecorded.get(pageWriteKey(root, rel)) ?? time) > time
}

export async function fingerprintOf(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

/** Inserts the row; of one that exists, only `columns` are replaced. */
function storeRow(
  root: string,
  rel: string,
  { hash, user, ai, snapshot, reviewedAt }: StateRow,
  columns: readonly string[] = ALL_COLUMNS,
  updatedAt = Date.now(),
): BatchStatement {
  return {
    sql: `${INSERT_ROW} ${columns.map((column) => `${column} = excluded.${column}`).join(', ')}`,
    params: [root, rel, hash, user, ai, snapshot, reviewedAt, updatedAt],
  }
}

function record(root: string, rel: string, job: () => Promise<void>): Promise<void> {
  lastRecorded.set(pageWriteKey(root, rel), performance.now())
  return inPageStateQueue(job)
}

async function readRow(root: string, rel: string, ports: WikiStatePorts): Promise<StateRow | null> {
  const [row] = await ports.select<StateRow>(
    `SELECT last_seen_hash AS hash, edited_by_user AS user, edited_by_ai AS ai, review_snapshot AS snapshot,
       reviewed_at AS reviewedAt FROM wiki_page_state WHERE root = ? AND rel = ?`,
    [root, rel],
  )
  return row ?? null
}

function deleteRow(root: string, rel: string): BatchStatement {
  return { sql: 'DELETE FROM wiki_page_state WHERE root = ? AND rel = ?', params: [root, rel] }
}

/** A fingerprint that was out of date stays so: the next scan then finds the change from outside. */
async function followedHash(hash: string, before: string, after: string): Promise<string> {
  return hash === (await fingerprintOf(before)) ? fingerprintOf(after) : hash
}
