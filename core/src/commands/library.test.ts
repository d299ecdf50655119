/*
 * Checks that deleting a book or a topic, or moving a book, changes the right rows and leaves the
 * neighbours alone. The set-up fills two topics with parallel data, so that one side can be
 * changed while the other serves as the control. remains summarises what the tables hold for one
 * id, and placeOf tells where a book stands. Most tests compare these summaries before and after
 * an operation; the last group makes an operation fail at its end and expects the earlier state.
 */
import { beforeEach, expect, test } from 'vitest'
import { newestDatabase, type TestDatabase } from '../db/testing/databaseAt.ts'
import { deleteBookWithDegrade, deleteTopicWithDegrade, moveBookToTopic } from './library.ts'

let db: TestDatabase

/** Two topics, each with a book and a map; "light" has one more map, deleted earlier. Each book has its own map. */
beforeEach(async () => {
  db = await newestDatabase()
  const at = { created_at: 1, updated_at: 1 }
  await db.insert('topics', [
    { id: 'light', name: 'Light', ...at },
    { id: 'type', name: 'Type', ...at },
  ])
  // 'light-old' gets the same rows as a live map below. Deleting the topic must clear it too,
  // while moving a book must leave it as it is.
  await db.insert('projects', [
    { id: 'light-old', name: 'L', source_topic_id: 'light', is_deleted: 1, ...at },
    { id: 'light-map', name: 'L', source_topic_id: 'light', ...at },
    { id: 'type-map', name: 'T', source_topic_id: 'type', ...at },
  ])
  // 'optics' starts with the source 'user', so that a change to 'ai' is visible in the tests.
  await db.insert('books', [
    { id: 'optics', file_path: 'o', title: 'O', created_at: 1, topic_id: 'light', topic_source: 'user' },
    { id: 'letters', file_path: 'l', title: 'L', created_at: 1, topic_id: 'type' },
  ])
  for (const [book, project] of [
    ['optics', 'light-map'],
    ['optics', 'light-old'],
    ['letters', 'type-map'],
  ]) {
    // One id, such as 'optics@light-map', serves for the cluster, the node and the edge of a map,
    // so a test can look up dependent rows without reading ids first.
    const id = `${book}@${project}`
    const drawing = { id, project_id: project, created_at: 1 }
    await db.insert('project_books', [{ project_id: project, book_id: book, added_at: 1 }])
    await db.insert('project_included_books', [{ project_id: project, book_id: book, added_at: 1 }])
    await db.insert('canvas_clusters', [drawing])
    // A node in a topic's map names its book in content_book_id and leaves book_id unset. A search
    // by book_id therefore misses it, and placeOf has to look for it by the other column.
    await db.insert('canvas_nodes', [{ ...drawing, label: '', node_type: 'content', content_book_id: book }])
    await db.insert('canvas_edges', [{ ...drawing, source_node_id: id, target_node_id: id }])
    await db.insert('canvas_node_sources', [{ node_id: id, book_id: book, created_at: 1 }])
    await db.insert('canvas_layout', [
      { scope_kind: 'project', scope_id: project, target_kind: 'node', target_id: id, x: 0, y: 0 },
    ])
    await db.insert('synthesis_sources', [{ synth_node_id: id, book_id: book }])
    await db.insert('cluster_merged_sources', [{ cluster_id: id, message_id: 'm', created_at: 1 }])
    await db.insert('cluster_embeddings', [{ cluster_id: id, embedding: '', dim: 0, model: '', created_at: 1 }])
    await db.insert('project_node_overrides', [
      { project_id: project, original_node_id: id, kind: 'hide', created_at: 1 },
    ])
    await db.insert('project_node_inclusions', [
      { project_id: project, book_id: book, target_kind: 'node', target_id: id, added_at: 1 },
    ])
  }
  for (const book of ['optics', 'letters']) {
    // The book's own map has a book_id but no project, which is how deleteBookWithDegrade finds
    // it.
    const drawing = { id: book, book_id: book, created_at: 1 }
    await db.insert('canvas_clusters', [drawing])
    await db.insert('canvas_nodes', [{ ...drawing, label: '' }])
    await db.insert('canvas_edges', [{ ...drawing, source_node_id: book, target_node_id: book }])
    await db.insert('content_raw', [{ book_id: book, raw_text: 'text' }])
    await db.insert('chapter_chunks', [{ id: book, book_id: book, chapter_href: 'a', ...at }])
    await db.insert('paragraph_chunks', [{ id: book, book_id: book, chapter_chunk_id: book, text: 'text' }])
    await db.insert('chunk_fts', [{ tokens: 'text', chunk_id: book, book_id: book }])
  }
})

/** Returns a short summary of the rows that each table still has for a book or a project. */
async function remains(column: string, value: string): Promise<Record<string, unknown>> {
  // Asks the schema which tables have the column, so a table added later is covered without a
  // change here. `hides` tells whether rows of the table can be marked as deleted instead of being
  // removed.
  const tables = await db.connection.select<{ name: string; hides: number }>(
    `SELECT name, EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE name = 'is_deleted') AS hides
     FROM sqlite_master AS tables
     WHERE type = 'table' AND EXISTS (SELECT 1 FROM pragma_table_info(tables.name) WHERE name = ?)`,
    [column],
  )
  const found: Record<string, unknown> = {}
  for (const { name, hides } of tables) {
    // Table and column names cannot be bound as parameters, so they are put into the text. A table
    // without is_deleted yields 0, which counts as visible.
    const rows = await db.connection.select(
      `SELECT ${hides ? 'is_deleted' : '0'} AS hidden FROM ${name} WHERE ${column} = ?`,
      [value],
    )
    // Gives 'hidden' if all rows are marked as deleted, else the number of rows, marked ones
    // included: two rows with one marked give 2. The length is tested first because `every` is
    // true for an empty list, which would report empty tables as hidden.
    if (rows.length > 0) found[name] = rows.every(({ hidden }) => hidden) ? 'hidden' : rows.length
  }
  return found
}

test('deleting a book deletes its text and hides it in every map', async () => {
  const others = await remains('book_id', 'letters')
  await deleteBookWithDegrade(db.connection, 'optics')
  // The hidden rows are those of the book's own map. Each 2 stands for one row in either map of
  // 'light'. Tables such as content_raw and chapter_chunks are absent because their rows go with
  // the row in books.
  expect(await remains('book_id', 'optics')).toEqual({
    canvas_clusters: 'hidden',
    canvas_edges: 'hidden',
    canvas_nodes: 'hidden',
    project_included_books: 2,
    project_node_inclusions: 2,
    synthesis_sources: 2,
  })
  expect(await remains('book_id', 'letters')).toEqual(others)
  expect((await db.rows('books')).map(({ id }) => id)).toEqual(['letters'])
})

test('deleting a topic deletes all its maps and keeps its books', async () => {
  const others = await remains('project_id', 'type-map')
  await deleteTopicWithDegrade(db.connection, 'light')
  for (const project of ['light-map', 'light-old']) {
    expect(await remains('project_id', project)).toEqual({ project_included_books: 1 })
    expect(await remains('scope_id', project)).toEqual({})
    // The tables with a cluster_id have no project to search by, so they are checked through the
    // id that the set-up gave the cluster.
    expect(await remains('cluster_id', `optics@${project}`)).toEqual({})
    expect(await remains('synth_node_id', `optics@${project}`)).toEqual({})
  }
  expect(await remains('project_id', 'type-map')).toEqual(others)
  expect([(await db.rows('topics')).length, (await db.rows('projects')).length]).toEqual([1, 1])
  expect(await placeOf('optics')).toEqual({ topic: null, source: 'ai', maps: [], shownIn: [] })
})

/**
 * The starting place of 'optics'. 'light-old' is listed because placeOf does not ask whether a map
 * is deleted.
 */
const inLight = {
  topic: 'light',
  source: 'user',
  maps: ['light-map', 'light-old'],
  shownIn: ['light-map', 'light-old'],
}
// 'light-old' stays in each result, since a move only leaves the live map. 'type-map' joins `maps`
// but not `shownIn`: the move records the membership and draws no node.
test.each([
  ['another topic', 'type', { topic: 'type', source: 'ai', maps: ['light-old', 'type-map'], shownIn: ['light-old'] }],
  ['no topic', null, { topic: null, source: 'ai', maps: ['light-old'], shownIn: ['light-old'] }],
  ['the topic it has', 'light', { ...inLight, source: 'ai' }],
])('a book that moves to %s changes maps with it', async (_name, topicId, expected) => {
  await moveBookToTopic(db.connection, { bookId: 'optics', topicId, source: 'ai' })
  expect(await placeOf('optics')).toEqual(expected)
})

test('moving a deleted book, or moving a book to a deleted topic, changes nothing', async () => {
  await moveBookToTopic(db.connection, { bookId: 'gone', topicId: 'light', source: 'user' })
  // The new topic is written to the book first, so the foreign key stops the move before any map
  // is touched.
  await expect(moveBookToTopic(db.connection, { bookId: 'optics', topicId: 'gone', source: 'ai' })).rejects.toThrow(
    'FOREIGN KEY',
  )
  expect([await remains('book_id', 'gone'), await placeOf('optics')]).toEqual([{}, inLight])
})

// Each operation is wrapped in a function because `db` is still unset when this table is built.
test.each([
  ['deleting a book', 'DELETE ON books', () => deleteBookWithDegrade(db.connection, 'optics')],
  ['deleting a topic', 'DELETE ON topics', () => deleteTopicWithDegrade(db.connection, 'light')],
  [
    'moving a book',
    'INSERT ON project_books',
    () => moveBookToTopic(db.connection, { bookId: 'optics', topicId: 'type', source: 'ai' }),
  ],
])('%s that fails at its last step changes nothing', async (_name, lastStep, run) => {
  const before = [await remains('book_id', 'optics'), await remains('project_id', 'light-map'), await placeOf('optics')]
  // ABORT undoes just the statement that meets the trigger. The earlier statements have succeeded
  // by then, so the old state returns only if the whole transaction is rolled back.
  await db.connection.execute(`CREATE TRIGGER stop BEFORE ${lastStep} BEGIN SELECT RAISE(ABORT, 'disk full'); END`)
  await expect(run()).rejects.toThrow('disk full')
  expect([
    await remains('book_id', 'optics'),
    await remains('project_id', 'light-map'),
    await placeOf('optics'),
  ]).toEqual(before)
})

async function placeOf(bookId: string) {
  const [book] = await db.connection.select('SELECT topic_id, topic_source FROM books WHERE id = ?', [bookId])
  const maps = await db.connection.select('SELECT project_id FROM project_books WHERE book_id = ? ORDER BY 1', [bookId])
  const shownIn = await db.connection.select(
    'SELECT project_id FROM canvas_nodes WHERE content_book_id = ? AND is_deleted = 0 ORDER BY 1',
    [bookId],
  )
  return {
    topic: book?.topic_id,
    source: book?.topic_source,
    maps: maps.map((row) => row.project_id),
    shownIn: shownIn.map((row) => row.project_id),
  }
}
