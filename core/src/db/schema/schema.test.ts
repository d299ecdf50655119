// Tests the whole schema: every old version must end up with the same tables and keep its rows.

import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { latestSchemaVersion, MIGRATIONS } from '../migrations.ts'
import {
  isSelfManaged,
  parseAddColumnStatements,
  parseCreateIfNotExistsStatements,
  parseDropTableStatements,
} from '../migrationText.ts'
import { openNodeSqlite } from '../node.ts'
import { databaseAt, type TestDatabase } from '../testing/databaseAt.ts'
import { LIVE_TABLES, type LiveTable } from '../testing/liveTables.ts'
import type { Migration } from './migration.ts'
import { missingFrom, tablesOf, type WrittenRow, writeLibrary, writeToEveryTable } from './testing/oldRows.ts'

/**
 * The highest version in the list, which is more than the number of migrations, since the list
 * leaves out some numbers. The tests upgrade databases to it by different routes: straight up, one
 * version at a time, or in several interrupted runs. What comes out is compared with the catalogue
 * in LIVE_TABLES, with a database that went straight to this version, and with the rows that were
 * written before the upgrade. The last two tests open no database and only read the migrations'
 * text.
 */
const NEWEST = latestSchemaVersion()

const warnings: unknown[] = []
beforeEach(() => {
  // Emptied in place, since the spy and the tests share this one array.
  warnings.length = 0
  vi.spyOn(console, 'warn').mockImplementation((text) => void warnings.push(text))
})
afterEach(() => vi.restoreAllMocks())

test('a new database has exactly the catalogued tables', async () => {
  const db = await databaseAt(NEWEST)
  // Each table becomes a promise of a pair of name and description, so the pairs are awaited
  // together before they form an object.
  const tables = (await tablesOf(db)).map(async ({ name }) => [name, await describeTable(db, name)])
  // The catalogue may leave out `indexes` for a table that has none. Columns become pairs in their
  // written order, the same form that describeTable returns.
  const catalogue = Object.entries<LiveTable>(LIVE_TABLES).map(([table, { columns, indexes = [] }]) => [
    table,
    { columns: Object.entries(columns), indexes },
  ])
  // The order of the tables does not matter here, as they are keys of an object. Columns and
  // indexes are arrays, so their order counts. A table on one side only fails the test too.
  expect(Object.fromEntries(await Promise.all(tables))).toEqual(Object.fromEntries(catalogue))
})

test.each(['left empty', 'written to'])(
  'a database %s at every older version ends with the same schema',
  async (use) => {
    // One database climbs through all the versions, so a row written at v1 passes through each
    // later migration and not just the next one.
    const db = await databaseAt(0)
    const written: WrittenRow[] = []
    // Numbers that the list lacks get their round too. At 40, the UPDATE below stores 40 although
    // no migration produces it, and the next round has to reach 41 from there.
    for (let version = 1; version < NEWEST; version++) {
      await db.migrateTo(version)
      // Withdrawn builds may have left a database at one of the numbers that the list leaves out.
      await db.connection.execute('UPDATE schema_version SET version = ?', [version])
      if (use === 'left empty') continue
      // The label is also the id of the rows, so it must differ in each round: "from v18" and
      // "from v19" can stand in one table.
      const rows = await writeToEveryTable(db, `from v${version}`)
      // Rows of tables that a later migration drops for good, such as kg_nodes, are not expected
      // back. A table that is rebuilt under its own name, such as canvas_edges in v19, stays in
      // the check, so its copy must bring the rows along. For chunk_fts, only rows written at v64
      // or later count.
      written.push(...rows.filter(({ table }) => table in LIVE_TABLES && !(table === 'chunk_fts' && version < 64)))
    }
    await db.migrateTo(NEWEST)

    // The other database went straight up. Stopping at every version, storing the left-out numbers
    // and holding rows must make no difference to the schema.
    expect(await schemaOf(db)).toEqual(await schemaOf(await databaseAt(NEWEST)))
    expect(await missingFrom(db, written)).toEqual([])
    // Needed on its own, since writeToEveryTable writes with foreign keys off and v20 copies with
    // them off. The engine does not look at existing rows again when enforcement comes back on.
    expect(await db.connection.select('PRAGMA foreign_key_check')).toEqual([])
    expect(warnings).toEqual([])
  },
)

// Unlike the test above, this one makes the whole upgrade in one go, with rows like a user's.
// writeLibrary skips tables and columns that the version lacks, so each case covers something
// else: v1 has no canvas_nodes yet, and only v105 has feeds to lose.
test.each([1, 12, 29, 53, 68, 98, 105])("a user's library from v%i keeps every row", async (version) => {
  const db = await databaseAt(version)
  const library = await writeLibrary(db)
  await db.migrateTo(NEWEST)
  expect(await missingFrom(db, library)).toEqual([])
})

// Three processes are started one after another, each of which upgrades a file, so the test gets
// more time than usual.
test('an upgrade that is killed several times continues where it stopped, without losing a row', {
  timeout: 30_000,
}, async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillmere-'))
  try {
    // It has to be a file, since another process opens it and its contents must outlive that
    // process.
    const path = join(folder, 'library.db')
    const old = await databaseAt(19, path)
    const library = await writeLibrary(old)
    old.connection.close()

    // The numbers must rise, as each run continues from where the last one was killed. 20 and 54
    // bring their own transaction, 95 does not. The number before each must be in the list,
    // because the check below expects it as the stored version: 56 would not do, since there is no
    // 55.
    for (const version of [20, 54, 95]) {
      const script = join(import.meta.dirname, 'testing', 'killedUpgrade.ts')
      const upgrade = spawnSync(process.execPath, [script, path, String(version)], { encoding: 'utf8' })
      // A script that failed or ran to its end would exit with a code and no signal. The signal
      // shows that it got as far as the chosen migration and died halfway through.
      expect(upgrade).toMatchObject({ signal: 'SIGKILL', stderr: '' })
      const survivor = openNodeSqlite(path)
      // For 54 this must give 53: the half-done migration has left no trace in the version, while
      // those from 20 to 53, finished in the same run, are kept.
      expect({ ...(await survivor.select('SELECT version FROM schema_version'))[0] }).toEqual({ version: version - 1 })
      survivor.close()
    }

    // The last run starts from the remains of the half-done v95 and is allowed to finish.
    const db = await databaseAt(NEWEST, path)
    expect(await schemaOf(db)).toEqual(await schemaOf(await databaseAt(NEWEST)))
    // These rows date from v19, so they have been through all three kills.
    expect(await missingFrom(db, library)).toEqual([])
    db.connection.close()
  } finally {
    // The engine may leave further files beside the database, so the whole folder goes, also after
    // a failed check.
    rmSync(folder, { recursive: true })
  }
})

test('the runner recognises the kind of every migration', () => {
  // v50 and v51 create the same tables, so they share this text. The space at the end of the first
  // part keeps two names from running together.
  const agentTables =
    'agent_conversations agent_messages agent_rolling_summaries agent_tasks agent_operations ' +
    'agent_pending_decisions agent_research_sessions agent_research_state agent_evidence agent_terminal_states'
  // A version without an entry is expected to be of the kind "changes what is there". Names stand
  // in the order of the statements, so moving a statement within a migration can fail the test.
  const expected: Record<number, string> = {
    1: 'creates books reading_progress translations settings',
    2: 'creates mind_map_nodes mind_map_meta mind_map_pending_batches',
    3: 'creates indexes',
    5: 'creates sentences mm_nodes node_sentences chapter_read_status mm_book_status',
    7: 'drops mind_map_pending_batches mind_map_nodes mind_map_meta',
    8: 'creates chunk_embeddings',
    9: 'adds mm_book_status.embedding_status mm_book_status.embedding_model',
    11: 'creates kg_nodes kg_node_sources kg_relations kg_relation_sources',
    12: 'creates kg_node_embeddings',
    13: 'creates book_kg_nodes book_kg_edges book_kg_meta',
    14: 'creates ai_conversations',
    15: 'creates canvas_clusters canvas_nodes canvas_edges',
    16: 'creates daily_reading_stats',
    17: 'adds canvas_nodes.detail_json',
    18: 'adds ai_conversations.citations',
    19: 'drops canvas_edges_old',
    20: 'has its own transaction, drops canvas_clusters_old canvas_nodes_old canvas_edges_old',
    25: 'drops node_sentences mm_nodes',
    27: 'creates canvas_merge_suggestions',
    30: 'has its own transaction, drops _mig_cluster _mig_node _mig_edge',
    31: 'adds canvas_edges.source_handle canvas_edges.target_handle',
    32: 'creates canvas_node_sources',
    33: 'adds transcript_segments.speaker_id',
    35:
      'has its own transaction, drops kg_node_embeddings kg_node_sources kg_relation_sources kg_relations kg_nodes ' +
      'book_kg_edges book_kg_nodes book_kg_meta',
    37: 'adds canvas_islands.title_locked',
    38: 'adds canvas_clusters.headline canvas_clusters.archetype canvas_nodes.slot canvas_nodes.order_index',
    39: 'adds canvas_clusters.card_expanded',
    41: 'adds canvas_clusters.loop_note',
    43: 'creates cluster_merged_sources',
    48: 'drops _free_wrap',
    50: `creates ${agentTables}`,
    51: `creates ${agentTables}`,
    52: 'drops chat_evidence chat_evidence_conflicts',
    53: 'has its own transaction, ' + 'drops agent_research_sessions_old agent_research_state_old agent_evidence_old',
    54: 'has its own transaction, drops ai_conversations_old chat_evidence_old chat_evidence_conflicts_old',
    57: 'adds paragraph_chunks.context_text',
    58: 'adds agent_search_candidates.origin',
    59: 'adds mm_book_status.language_backfilled',
    60: 'adds canvas_clusters.outline_json',
    62: 'adds paragraph_chunks.struct_group_id',
    65: 'adds agent_research_sessions.closure_reason agent_research_sessions.submission_origin',
    66: 'adds agent_search_candidates.context_note',
    67: 'adds agent_search_attempts.gap_fingerprint',
    68: 'has its own transaction',
    69: 'adds agent_messages.env',
    70: 'adds agent_conversations.title agent_conversations.last_active_at',
    71: 'adds agent_messages.scope',
    72: 'creates agent_tool_traces',
    73: 'adds ai_conversations.imported_books',
    74: 'adds canvas_clusters.node_kind',
    75: 'creates canvas_materials',
    76: 'adds canvas_islands.order_index canvas_islands.kind',
    77: 'creates canvas_change_sets canvas_change_ops',
    78: 'adds projects.outline_version',
    79: 'adds ai_conversations.outline_change',
    81: 'adds canvas_materials.block_json',
    82: 'creates canvas_articles',
    83: 'creates canvas_cards',
    84: 'creates canvas_components',
    85: 'creates canvas_templates',
    86: 'creates canvas_regions',
    88: 'creates canvas_card_media',
    89: 'adds canvas_cards.collapsed',
    90: 'creates outline_nodes outline_links outline_versions',
    91: 'creates canvas_presentations canvas_presentation_bindings canvas_presentation_aspects',
    93: 'creates canvas_style_presets canvas_asset_drafts',
    94: 'adds canvas_presentations.canvas_style_json canvas_presentation_bindings.style_ref_json',
    95: 'drops canvas_presentation_aspects_v95 canvas_presentation_aspects',
    96: 'adds canvas_components.version canvas_components.origin canvas_templates.version canvas_templates.origin',
    97: 'adds canvas_components.status canvas_templates.status',
    98: 'creates wiki_page_state',
    99:
      'drops agent_search_candidates agent_search_attempts agent_research_transcript agent_research_state ' +
      'agent_evidence agent_tool_traces agent_research_sessions agent_messages agent_rolling_summaries agent_tasks ' +
      'agent_operations agent_pending_decisions agent_terminal_states agent_conversations chat_evidence_conflicts ' +
      'chat_evidence ai_conversations',
    100: 'adds books.first_opened_at',
    102: 'creates feeds feed_items',
    103: 'adds books.feed_id',
    104: 'creates feed_folders',
    105: 'adds feeds.folder_id',
  }
  const versions = Array.from({ length: NEWEST }, (_, index) => index + 1)
  // A number that is left out on purpose has to be added here, or the comparison below fails.
  const used = versions.filter((version) => ![40, 55, 80, 87].includes(version))
  // Compares ordered pairs, so it also catches a version that is missing, doubled or out of place,
  // and with that guards the rising order that the runner relies on.
  expect(MIGRATIONS.map((migration) => [migration.version, classOf(migration)])).toEqual(
    used.map((version) => [version, expected[version] ?? 'changes what is there']),
  )
})

test('every migration ends with a semicolon and holds nothing that looks like a placeholder', () => {
  // Keeps the offenders, so that a failure shows them. White space after the last semicolon is
  // allowed, as the template strings end with a line break. A "$" would be a value that was never
  // filled in or a parameter of the engine, and it is refused in SQL comments too.
  expect(MIGRATIONS.filter(({ sql }) => !sql.trimEnd().endsWith(';') || sql.includes('$'))).toEqual([])
})

/**
 * The order of the questions decides the result. The transaction comes first, whatever else the
 * text does. v19 starts with three added columns, but its RENAME makes parseAddColumnStatements
 * return null, and its first statement already rules out the "creates" kind, so it ends as "drops
 * canvas_edges_old".
 */
function classOf({ sql }: Migration): string {
  const dropped = parseDropTableStatements(sql).join(' ')
  // Without drops, `dropped` is an empty string and adds nothing, so v68 gives just "has its own
  // transaction".
  if (isSelfManaged(sql)) return `has its own transaction${dropped && `, drops ${dropped}`}`
  const added = parseAddColumnStatements(sql)
  if (added) return `adds ${added.map(({ table, column }) => `${table}.${column}`).join(' ')}`
  const created = parseCreateIfNotExistsStatements(sql)
  // The list of tables is empty, but not null, when all statements create indexes, as in v3.
  if (created) return `creates ${created.tables.join(' ') || 'indexes'}`
  return dropped ? `drops ${dropped}` : 'changes what is there'
}

function schemaOf({ connection }: TestDatabase) {
  // The sorting makes the order of creation irrelevant. The page numbers in sqlite_master are left
  // out, since they depend on how the file grew. The `sql` column holds the text of each
  // definition, so even a different spelling of the same table counts as a difference.
  return connection.select('SELECT type, name, tbl_name, sql FROM sqlite_master ORDER BY type, name')
}

/** Describes a table of the database in the form of the catalogue. */
async function describeTable({ connection }: TestDatabase, table: string) {
  const references = await connection.select(`PRAGMA foreign_key_list(${table})`)
  const unique: string[] = []
  const indexes: string[] = []
  // The engine lists the newest index first, so reversing gives the order of creation. `origin`
  // tells where an index comes from: "c" for CREATE INDEX, "u" for a UNIQUE constraint, "pk" for a
  // primary key.
  for (const { name, origin } of (await connection.select(`PRAGMA index_list(${table})`)).reverse()) {
    const columns = (await connection.select(`PRAGMA index_info(${name})`)).map((column) => column.name)
    // A UNIQUE constraint on one column is shown with that column further down. One on several
    // columns belongs to none of them alone, so it goes among the indexes, as in "UNIQUE (a, b)".
    if (origin === 'u' && columns.length === 1) unique.push(columns[0])
    else if (origin === 'u') indexes.push(`UNIQUE (${columns.join(', ')})`)
    // Indexes that the engine makes for constraints have no SQL text in sqlite_master, so the
    // replacements below would fail on them.
    if (origin !== 'c') continue
    const [index] = await connection.select('SELECT sql FROM sqlite_master WHERE name = ?', [name])
    // The index "CREATE INDEX idx_canvas_nodes_project ON canvas_nodes (project_id)" becomes
    // "idx_canvas_nodes_project (project_id)". UNIQUE stays in front of the name, and a WHERE
    // clause stays at the end.
    indexes.push(index?.sql.replace(/\s+/g, ' ').replace(/^CREATE (UNIQUE )?INDEX (\w+) ON \w+ /, '$1$2 '))
  }
  const columns = (await connection.select(`PRAGMA table_info(${table})`)).map((column) => {
    const reference = references.find(({ from }) => from === column.name)
    // What does not apply is 0, null, false or undefined here and is filtered out below. `pk` is
    // the position in the primary key, so each column of a joint key is marked. `dflt_value` is
    // SQL text: a default of 0 arrives as "0", which is not dropped, and a text default keeps its
    // quotes. CHECK constraints do not appear.
    const declaration = [
      column.type,
      column.notnull && 'NOT NULL',
      column.pk && 'PRIMARY KEY',
      unique.includes(column.name) && 'UNIQUE',
      column.dflt_value && `DEFAULT ${column.dflt_value}`,
      reference && `REFERENCES ${reference.table}`,
      reference?.on_delete === 'CASCADE' && 'ON DELETE CASCADE',
    ]
    // For example, active_seconds of daily_reading_stats in v16 gives "INTEGER NOT NULL DEFAULT
    // 0".
    return [column.name, declaration.filter(Boolean).join(' ')]
  })
  return { columns, indexes }
}
