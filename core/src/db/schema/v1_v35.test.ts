/*
 * Checks that migrations from version 19 to 35 carry existing rows over correctly. A test opens a
 * database at an older version, fills it through seed, migrates it, and compares either chosen
 * columns through read or the complete contents through everything. The seeded rows must fit the
 * schema of the starting version, while the expected rows use that of the target version. The last
 * test runs a failing migration beside an undisturbed one, and both must end in the same state.
 */
import { expect, test } from 'vitest'
import type { Row } from '../connection.ts'
import { databaseAt, type TestDatabase } from '../testing/databaseAt.ts'

/**
 * Two books with just the columns that have no default, so the rows also fit schemas in which
 * books has gained further columns. The path is built from the id because file_path is UNIQUE.
 */
const BOOKS = ['colour', 'light'].map((id) => ({ id, file_path: `/${id}.epub`, title: id, created_at: 1 }))

/**
 * Maps a table's name to the rows to insert. The order of the keys is the order of insertion.
 */
type Tables = Record<string, Row[]>

/**
 * Fills one table after another, waiting for each, so a table that others refer to has to come
 * earlier in the object. For example, topics stands before books in the test of version 28,
 * because books.topic_id refers to it.
 */
async function seed(db: TestDatabase, tables: Tables) {
  for (const [table, rows] of Object.entries(tables)) await db.insert(table, rows)
}

/** Returns the named columns of each table, a row as one line. */
async function read(db: TestDatabase, columns: Record<string, string>) {
  const tables: Record<string, string[]> = {}
  for (const [table, names] of Object.entries(columns)) {
    // The names go into the query as they are, so an entry can also be an SQL expression, as with
    // minutesAgo below.
    const rows = await db.connection.select(`SELECT ${names} FROM ${table}`)
    // Joining turns null into an empty string: a node with no book in project p reads "n3  p",
    // with two spaces, and one with a book but no project ends in a space. Sorting the lines makes
    // the comparison independent of the order in which SQLite returns the rows.
    tables[table] = rows.map((row) => Object.values(row).join(' ')).sort()
  }
  return tables
}

/** Returns the whole schema, and all rows of every table. */
async function everything(db: TestDatabase) {
  // The sort is needed because two databases can hold the same objects in a different order of
  // creation. Indexes and triggers are listed as well, so a migration that loses an index while
  // rebuilding a table shows up as a difference.
  const schema = await db.connection.select('SELECT type, name, sql FROM sqlite_master ORDER BY type, name')
  // Rows can be selected from tables but not from indexes or triggers. The table schema_version is
  // among them, so the recorded version is part of the comparison.
  const tables = schema.filter(({ type }) => type === 'table')
  // Promise.all keeps the order of the tables whichever query ends first, so two results can be
  // compared position by position.
  const rows = await Promise.all(tables.map(({ name }) => db.connection.select(`SELECT * FROM ${name}`)))
  return { schema, rows }
}

test('both rebuilds keep a whole canvas, except for the edges of deleted books', async () => {
  const db = await databaseAt(18)
  // These values differ from null and zero, so a column forgotten while copying a table would show
  // in the result.
  const place = { position_x: 1.5, position_y: -2, position_locked: 1, created_at: 7 }
  const cluster = { id: 'c1', book_id: 'light', source_message_id: 'm1', source_quote: 'q', ...place }
  // n1 lies in a cluster, n2 in none, and n3 names a book and a cluster that do not exist. All
  // three must survive, unlike the edge e2 below, whose book is also missing.
  const nodes = [
    { id: 'n1', book_id: 'light', cluster_id: 'c1', label: 'Ray', detail_json: '{"a":1}', ...place },
    { id: 'n2', book_id: 'light', cluster_id: null, label: 'Wave', detail_json: null, ...place },
    { id: 'n3', book_id: 'gone', cluster_id: 'gone', label: 'Left', detail_json: null, ...place },
  ]
  const words = { relationship_label: 'bends', relationship_type: 't', evidence_quote: 'e', edge_source: 'user' }
  const edge = { id: 'e1', book_id: 'light', source_node_id: 'n1', target_node_id: 'n2', ...words, created_at: 8 }
  await db.connection.execute('PRAGMA foreign_keys = OFF')
  await seed(db, {
    books: BOOKS,
    canvas_clusters: [cluster],
    canvas_nodes: nodes,
    canvas_edges: [edge, { ...edge, id: 'e2', book_id: 'gone' }],
  })
  // Enforcement returns before the migration, which therefore has to cope with the orphaned rows
  // under active foreign keys.
  await db.connection.execute('PRAGMA foreign_keys = ON')

  await db.migrateTo(20)
  const anchor = { project_id: null, is_deleted: 0 }
  // Whole rows are compared, so both the old values and the defaults of the new columns count. e2
  // is absent because its book is gone.
  expect([await db.rows('canvas_clusters'), await db.rows('canvas_nodes'), await db.rows('canvas_edges')]).toEqual([
    [{ ...cluster, ...anchor, title: null, cluster_source: 'ai' }],
    nodes.map((node) => ({ ...node, ...anchor, node_source: 'ai', derived_from_node_id: null })),
    [{ ...edge, ...anchor, source_kind: 'node', target_kind: 'node' }],
  ])

  // Tests the references of the rebuilt tables. n1 disappears with its cluster c1, but n2 and e1
  // outlive their book, so deleting a book no longer takes its nodes and edges along. e1 stays
  // even though its source node n1 has gone.
  await db.connection.execute("DELETE FROM books; DELETE FROM canvas_clusters WHERE id = 'c1'")
  expect(await read(db, { canvas_nodes: 'id', canvas_edges: 'id' })).toEqual({
    canvas_nodes: ['n2', 'n3'],
    canvas_edges: ['e1'],
  })
})

test('projects with the same topic are merged into one, with all their contents', async () => {
  const db = await databaseAt(20)
  // Maps project ids to topics. Three projects share optics and must become one; free and loose
  // both have null, which must not count as a shared topic.
  const topics = { first: 'optics', again: 'optics', third: 'optics', other: 'music', free: null, loose: null }
  const spot = { scope_kind: 'project', target_kind: 'node', y: 0 }
  const override = { kind: 'edit', created_at: 1 }
  await seed(db, {
    projects: Object.entries(topics).map(([id, source_topic_id]) => {
      // The creation times are equal, so they cannot decide which project survives. The expected
      // one is first, which was inserted before the others, although again precedes it
      // alphabetically.
      return { id, name: id, source_topic_id, created_at: 1, updated_at: 1 }
    }),
    project_books: [
      { project_id: 'first', book_id: 'light', added_at: 1 },
      { project_id: 'again', book_id: 'light', added_at: 2 },
      { project_id: 'again', book_id: 'colour', added_at: 3 },
      { project_id: 'other', book_id: 'light', added_at: 4 },
    ],
    canvas_clusters: [{ id: 'c1', project_id: 'third', created_at: 1 }],
    canvas_nodes: ['again', 'free', 'loose'].map((id) => ({ id, project_id: id, label: id, created_at: 1 })),
    canvas_edges: [{ id: 'e1', project_id: 'again', source_node_id: 'n1', target_node_id: 'n2', created_at: 1 }],
    canvas_layout: [
      { ...spot, scope_id: 'first', target_id: 'n1', x: 1 },
      { ...spot, scope_id: 'again', target_id: 'n1', x: 2 },
      { ...spot, scope_id: 'again', target_id: 'n2', x: 3 },
    ],
    project_node_overrides: [
      { ...override, project_id: 'first', original_node_id: 'n1', replacement_node_id: 'r1' },
      { ...override, project_id: 'third', original_node_id: 'n1', replacement_node_id: 'r2' },
      { ...override, project_id: 'third', original_node_id: 'n2', replacement_node_id: 'r3' },
    ],
  })

  // The seed contains both contents that can move freely and contents that collide with a row the
  // surviving project already has, as with the book light or the position of n1.
  await db.migrateTo(21)
  const columns = {
    projects: 'id, is_deleted',
    project_books: 'project_id, book_id, added_at',
    canvas_clusters: 'id, project_id',
    canvas_nodes: 'id, project_id',
    canvas_edges: 'id, project_id',
    canvas_layout: 'scope_id, target_id, x',
    project_node_overrides: 'project_id, original_node_id, replacement_node_id',
  }
  // Merged projects are marked as deleted, not removed. Rows without a counterpart move to first:
  // the book colour, the position of n2 and the override r3. On a collision the row of first wins
  // and the other stays with its deleted project, so n1 keeps x = 1 in first and x = 2 in again.
  expect(await read(db, columns)).toEqual({
    projects: ['again 1', 'first 0', 'free 0', 'loose 0', 'other 0', 'third 1'],
    project_books: ['again light 2', 'first colour 3', 'first light 1', 'other light 4'],
    canvas_clusters: ['c1 first'],
    canvas_nodes: ['again first', 'free free', 'loose loose'],
    canvas_edges: ['e1 first'],
    canvas_layout: ['again n1 2', 'first n1 1', 'first n2 3'],
    project_node_overrides: ['first n1 r1', 'first n2 r3', 'third n1 r2'],
  })
})

test('topics, projects and clusters from before the new columns keep their meaning', async () => {
  const db = await databaseAt(21)
  const canvas = { book_id: 'light', created_at: 1 }
  // Each kind of canvas row comes once live and once deleted. c2 also names a message that does
  // not exist, and only the book light has a topic.
  await seed(db, {
    topics: [{ id: 'optics', name: 'Optics', created_at: 1, updated_at: 1 }],
    books: BOOKS.map((book) => ({ ...book, topic_id: book.id === 'light' ? 'optics' : null })),
    project_books: ['p1', 'p2'].map((project_id) => ({ project_id, book_id: 'light', added_at: 1 })),
    ai_conversations: [{ id: 'm1', book_id: 'light', role: 'assistant', content: 'Light bends.', created_at: 1 }],
    canvas_clusters: [
      { ...canvas, id: 'c1', source_message_id: 'm1' },
      { ...canvas, id: 'c2', source_message_id: 'gone', is_deleted: 1 },
    ],
    canvas_nodes: [
      { ...canvas, id: 'n1', label: 'Ray', cluster_id: 'c1' },
      { ...canvas, id: 'n2', label: 'Wave', cluster_id: 'c2', is_deleted: 1 },
    ],
  })

  await db.migrateTo(28)
  // added_at is in milliseconds, so dividing by 1000.0 gives seconds with their fraction, and
  // dividing the difference by 60 gives minutes. A row added 12 seconds ago yields 0.2, which
  // rounds to 0. strftime drops the fraction of the current second, so the difference may fall
  // just below zero, which also reads as 0. A time stored in seconds would give a huge number
  // instead.
  const minutesAgo = "round((strftime('%s', 'now') - added_at / 1000.0) / 60)"
  const columns = {
    topics: 'id, source',
    books: 'id, topic_source',
    project_node_inclusions: `project_id, book_id, target_kind, target_id, ${minutesAgo}`,
    canvas_clusters: 'id, source_book_id',
    canvas_nodes: 'id, birth_batch_id',
  }
  // A book with a topic counts as the user's choice, one without as open to the AI. Both projects
  // holding light receive its live cluster and node, but not the deleted c2 and n2. c2 has the
  // same book_id as c1 and still gets no source book, so book_id alone does not supply it.
  // birth_batch_id takes the node's cluster, even for a deleted node.
  expect(await read(db, columns)).toEqual({
    topics: ['optics user'],
    books: ['colour ai', 'light user'],
    project_node_inclusions: ['p1', 'p2'].flatMap((id) => [`${id} light cluster c1 0`, `${id} light node n1 0`]),
    canvas_clusters: ['c1 light', 'c2 '],
    canvas_nodes: ['n1 c1', 'n2 c2'],
  })
})

/**
 * One project with a row for each case of version 30: clusters whose source book exists, is null,
 * is missing, or whose cluster is deleted; nodes that are ordinary, of type content, or deleted;
 * and edges within one book, across two, or to a node that stays. c1 has a position in both the
 * project and the book, so the two compete.
 */
const PROJECT_CANVAS = {
  books: BOOKS,
  canvas_clusters: [
    { id: 'c1', source_book_id: 'light' },
    { id: 'c2', source_book_id: 'colour' },
    { id: 'c3', source_book_id: null },
    { id: 'c4', source_book_id: 'gone' },
    { id: 'c5', source_book_id: 'light', is_deleted: 1 },
  ].map((cluster) => ({ ...cluster, project_id: 'p', created_at: 1 })),
  canvas_nodes: [
    { id: 'n1', cluster_id: 'c1' },
    { id: 'n2', cluster_id: 'c1' },
    { id: 'n3', cluster_id: 'c1', node_type: 'content' },
    { id: 'n4', cluster_id: 'c1', is_deleted: 1 },
    { id: 'n5', cluster_id: 'c2' },
    { id: 'n6', cluster_id: 'c3' },
  ].map((node) => ({ ...node, project_id: 'p', label: node.id, created_at: 1 })),
  canvas_edges: ['n1 n2', 'n1 n3', 'n1 n5', 'n5 n6'].map((id) => {
    // The id of an edge names its two ends: "n1 n2" runs from n1 to n2. The expected lines below
    // can thus be read without looking up the nodes.
    const [source_node_id, target_node_id] = id.split(' ')
    return { id, source_node_id, target_node_id, project_id: 'p', created_at: 1 }
  }),
  canvas_layout: [
    { scope_kind: 'project', scope_id: 'p', target_kind: 'cluster', target_id: 'c1', x: 1, y: 2, locked: 1 },
    { scope_kind: 'book', scope_id: 'light', target_kind: 'cluster', target_id: 'c1', x: 8, y: 9 },
    { scope_kind: 'project', scope_id: 'p', target_kind: 'node', target_id: 'n1', x: 3, y: 4 },
    { scope_kind: 'project', scope_id: 'p', target_kind: 'node', target_id: 'n6', x: 5, y: 6 },
  ],
}

test('what was extracted from one book moves from the project to that book; the rest stays', async () => {
  const db = await databaseAt(29)
  // Only light is listed as a book of the project. The content of colour moves to its book all the
  // same, but the project then includes light alone.
  await seed(db, { ...PROJECT_CANVAS, project_books: [{ project_id: 'p', book_id: 'light', added_at: 1 }] })

  await db.migrateTo(30)
  const columns = {
    canvas_clusters: 'id, book_id, project_id',
    canvas_nodes: 'id, book_id, project_id',
    canvas_edges: 'id, book_id, project_id',
    canvas_layout: 'scope_kind, scope_id, target_id, x, y, locked',
    project_included_books: 'project_id, book_id',
  }
  // c3, c4 and c5 stay for want of a source book, for a missing one, and for being deleted. An
  // edge moves only if both its nodes go to the same book: "n1 n2" does, "n1 n5" joins two books
  // and stays. The project's position for c1, 1 2 and locked, replaces the book's own 8 9, and n1
  // gains a copy under the book. The project's positions remain, and n6 gets no copy because it
  // does not move.
  expect(await read(db, columns)).toEqual({
    canvas_clusters: ['c1 light ', 'c2 colour ', 'c3  p', 'c4  p', 'c5  p'],
    canvas_nodes: ['n1 light ', 'n2 light ', 'n3  p', 'n4  p', 'n5 colour ', 'n6  p'],
    canvas_edges: ['n1 n2 light ', 'n1 n3  p', 'n1 n5  p', 'n5 n6  p'],
    canvas_layout: [
      'book light c1 1 2 1',
      'book light n1 3 4 0',
      'project p c1 1 2 1',
      'project p n1 3 4 0',
      'project p n6 5 6 0',
    ],
    project_included_books: ['p light'],
  })

  // The program may stop after the migration's commit, before its version is recorded.
  const moved = await everything(db)
  // Recreates that state: the rows are already moved, but the recorded version is still 29, so
  // version 30 runs a second time. It must then change neither schema nor rows, and must end with
  // 30 recorded again.
  await db.connection.execute('UPDATE schema_version SET version = 29')
  await db.migrateTo(30)
  expect(await everything(db)).toEqual(moved)
})

// stopAt names a table in which the migration updates at least one row, as the trigger fires on
// nothing else. With schema_version the stop comes when the version is recorded, with canvas_edges
// while the edges are being moved. Dropping a table drops its triggers too, so for a migration
// that rebuilds a table the trigger must sit on one that is kept.
test.each<{ version: number; stopAt: string; rows: Tables }>([
  {
    version: 20,
    stopAt: 'schema_version',
    rows: {
      books: BOOKS,
      canvas_clusters: [{ id: 'c1', book_id: 'light', created_at: 1 }],
      canvas_nodes: [{ id: 'n1', book_id: 'light', cluster_id: 'c1', label: 'Ray', created_at: 1 }],
      canvas_edges: [{ id: 'e1', book_id: 'light', source_node_id: 'n1', target_node_id: 'n1', created_at: 1 }],
    },
  },
  { version: 30, stopAt: 'canvas_edges', rows: PROJECT_CANVAS },
  {
    version: 35,
    stopAt: 'schema_version',
    rows: {
      books: BOOKS,
      book_kg_nodes: [{ id: 'k1', book_id: 'light', name: 'Ray', type: 'concept', created_at: 1, updated_at: 1 }],
    },
  },
])(
  'version $version, stopped midway, loses nothing and completes at the next start',
  async ({ version, stopAt, rows }) => {
    const stopped = await databaseAt(version - 1)
    // The second database gets the same rows and is never interrupted. It supplies the expected
    // result, so no list of rows has to be written out per version.
    const smooth = await databaseAt(version - 1)
    for (const db of [stopped, smooth]) await seed(db, rows)
    // ABORT undoes only the statement that hit the trigger and leaves the transaction open.
    // Undoing the earlier statements is therefore up to the code that runs the migration, and that
    // is what this test examines.
    await stopped.connection.execute(
      `CREATE TRIGGER stop BEFORE UPDATE ON ${stopAt} BEGIN SELECT RAISE(ABORT, 'stopped'); END`,
    )
    // Taken after the trigger is created, because the trigger is listed in the schema and would
    // otherwise count as a difference.
    const before = await everything(stopped)

    // The message is checked so that a migration failing for some other reason does not pass as
    // the intended stop.
    await expect(stopped.migrateTo(version)).rejects.toThrow('stopped')
    // Schema, rows and recorded version must be back as they were, including tables the migration
    // had already changed.
    expect(await everything(stopped)).toEqual(before)

    // The trigger has to go first: it would stop the second attempt as well, and the undisturbed
    // database has no such entry in its schema.
    await stopped.connection.execute('DROP TRIGGER stop')
    for (const db of [stopped, smooth]) await db.migrateTo(version)
    // The repeated attempt must leave no trace of the first, such as a temporary table or a
    // doubled row, since either would differ from the undisturbed database.
    expect(await everything(stopped)).toEqual(await everything(smooth))
  },
)
