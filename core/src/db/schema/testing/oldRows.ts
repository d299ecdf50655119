// For schema.test.ts: fills a database of any version with rows of that time, and finds those that an upgrade lost.

import type { Row } from '../../connection.ts'
import type { TestDatabase } from '../../testing/databaseAt.ts'

export interface WrittenRow {
  table: string
  row: Row
}

/** Values by column name, in every table, since the constraints of some tables accept nothing else. */
const FIXED: Row = {
  is_deleted: 0,
  parent_cluster_id: null,
  parent_entity_id: null,
  plan_block_key: null,
  content_mode: null,
}

/** Writes a row to every table that there is, each column filled. All ids are the label, so that references hold. */
export async function writeToEveryTable(db: TestDatabase, label: string): Promise<WrittenRow[]> {
  const written: WrittenRow[] = []
  await db.connection.execute('PRAGMA foreign_keys = OFF') // a table may come before the one that it refers to
  for (const { name: table, sql } of await tablesOf(db)) {
    const valueFor = (column: string, type: string) => {
      if (column in FIXED) return FIXED[column]
      if (column === 'project_id' && sql.includes('(project_id IS NOT NULL)')) return null // belongs to the book
      if (column === 'outline_node_ids_json') return JSON.stringify([label])
      if (table === 'feed_items' && column === 'status') return 'saved'
      const allowed = new RegExp(`\\b${column} IN \\('([^']+)'`).exec(sql)?.[1]
      if (allowed) return allowed
      if (sql.includes(`json_valid(${column})`)) return '{}'
      return type === 'INTEGER' || type === 'REAL' ? 1 : label
    }
    const columns = await columnsOf(db, table)
    const row = Object.fromEntries(columns.map(({ name, type }) => [name, valueFor(name, type)]))
    await db.insert(table, [row])
    written.push({ table, row })
  }
  await db.connection.execute('PRAGMA foreign_keys = ON')
  return written
}

const TIME = 1_700_000_000_000

/** The rows of a small library that the user would miss, in the order in which they can be written. */
const LIBRARY: Record<string, Row[]> = {
  topics: [{ id: 't', name: '光 Light', summary: 'What "white" is', created_at: TIME, updated_at: TIME }],
  books: [
    {
      id: 'b1',
      file_path: '/books/光学.epub',
      title: 'Opticks; or, $1 -- a Treatise',
      topic_id: 't',
      tags: '["physics"]',
    },
    {
      id: 'b2',
      file_path: 'C:\\Talks\\colour.mp3',
      title: "It's colour 🌈",
      language: 'zh',
      media_path: 'C:\\Talks\\colour.mp3',
    },
  ].map((book) => ({ ...book, created_at: TIME })),
  reading_progress: [
    { book_id: 'b1', cfi_position: 'epubcfi(/6/4!/4/2:7)', progress_percent: 41.5, last_read_at: TIME + 5 },
    { book_id: 'b2', cfi_position: null, progress_percent: 0, last_read_at: null },
  ],
  translations: [
    {
      id: 'n1',
      book_id: 'b1',
      source_text: 'refrangible',
      target_text: '可折射的',
      cfi_position: 'epubcfi(/6/4!/4/8)',
    },
    {
      id: 'n2',
      book_id: 'b1',
      source_text: 'two\nlines',
      target_text: '',
      highlight_type: 'highlight',
      is_flashcard: 1,
    },
    { id: 'n3', book_id: 'b2', source_text: '', target_text: 'a note; with BEGIN', context_sentence: "'quoted'" },
  ].map((note) => ({ ...note, created_at: TIME })),
  settings: [
    { key: 'ui_language', value: 'zh' },
    { key: 'wiki_root', value: '/home/me/我的 wiki' },
    { key: 'transcript_pos:b2', value: '81500' },
  ],
  chapter_read_status: [
    { book_id: 'b1', chapter_href: 'ch1.xhtml', read_seconds: 900, is_read: 1, last_active_at: TIME },
  ],
  content_raw: [{ book_id: 'b2', raw_text: 'Colour is\n\nwhat the eye makes of light.' }],
  daily_reading_stats: [{ day: '2023-11-14', active_seconds: 900, updated_at: TIME }],
  canvas_nodes: [{ id: 'c', book_id: 'b1', label: 'My own thought', detail_json: '{"a":1}', created_at: TIME }],
  transcript_segments: [
    { book_id: 'b2', idx: 0, start_ms: 0, end_ms: 900, text: 'colour is', clean_text: 'Colour is' },
  ],
  wiki_page_state: [{ root: '/w', rel: '光.md', last_seen_hash: 'h', review_snapshot: '# 光\n', updated_at: TIME }],
  feed_folders: [{ id: 'f', name: 'Science', sort_order: 1, created_at: TIME }],
  feeds: [{ id: 'f1', title: 'My feed', url: 'https://example.org/feed', folder_id: 'f', created_at: TIME }],
  feed_items: [
    { id: 'i', feed_id: 'f1', guid: 'g', title: 'Kept', fetched_at: TIME, status: 'saved', saved_book_id: 'b2' },
  ],
}

/** Writes a small library, as far as the database's version has the tables and columns. */
export async function writeLibrary(db: TestDatabase): Promise<WrittenRow[]> {
  const written: WrittenRow[] = []
  for (const [table, rows] of Object.entries(LIBRARY)) {
    const columns = (await columnsOf(db, table)).map(({ name }) => name)
    for (const whole of columns.length > 0 ? rows : []) {
      const row = Object.fromEntries(Object.entries(whole).filter(([column]) => columns.includes(column)))
      await db.insert(table, [row])
      written.push({ table, row })
    }
  }
  return written
}

/** Returns the written rows that are no longer there with every value that they had. */
export async function missingFrom(db: TestDatabase, written: readonly WrittenRow[]): Promise<WrittenRow[]> {
  const tables = new Map<string, Row[]>()
  for (const { table } of written) if (!tables.has(table)) tables.set(table, await db.rows(table))
  return written.filter(
    ({ table, row }) =>
      !tables.get(table)?.some((kept) => Object.entries(row).every(([column, value]) => kept[column] === value)),
  )
}

/** Returns the tables that migrations made, without those that the full-text index keeps for itself. */
export const tablesOf = (db: TestDatabase) =>
  db.connection.select<{ name: string; sql: string }>(
    `SELECT name, sql FROM sqlite_master
     WHERE type = 'table' AND name NOT GLOB 'chunk_fts_*' AND name <> 'schema_version'`,
  )

const columnsOf = (db: TestDatabase, table: string) =>
  db.connection.select<{ name: string; type: string }>(`PRAGMA table_info(${table})`)
