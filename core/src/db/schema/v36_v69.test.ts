/*
 * Checks migrations between versions 44 and 68 against real rows. A test opens a database at a
 * version before the one it examines, inserts rows in the shape of that schema, migrates forward
 * and compares what the tables then hold. Rows that must change stand beside near misses that must
 * stay, so a condition that is too wide fails as surely as one that is too narrow. The last test
 * interrupts three migrations at the version update and expects the tables to be as they were
 * before.
 */
import { expect, test } from 'vitest'
import { databaseAt, type TestDatabase } from '../testing/databaseAt.ts'

/**
 * The title defaults to the id, and the path follows from the id, so books with different ids
 * never share a path.
 */
const book = (id: string, title = id, language = 'zh') => ({ id, file_path: `/${id}`, title, language, created_at: 1 })
const project = (id: string, name = id) => ({ id, name, created_at: 1, updated_at: 1 })

/**
 * Reads through the connection for queries that need chosen columns, joins or a fixed order.
 * Without ORDER BY the rows come in the order the engine finds them, and the comparisons depend on
 * that order.
 */
async function select(db: TestDatabase, sql: string) {
  return (await db.connection.select(sql)).map((row) => ({ ...row }))
}

test('v44 removes sources whose book or cluster is gone', async () => {
  const db = await databaseAt(43)
  await db.insert('books', [book('kept')])
  const source = { quote: '', cfi: null, created_at: 1 }
  const kept = { ...source, node_id: 'n1', book_id: 'kept', seq: 0 }
  // Both rows belong to node n1, so they need different seq values: the primary key is node_id
  // with seq. They differ otherwise only in whether their book exists.
  await db.insert('canvas_node_sources', [kept, { ...source, node_id: 'n1', book_id: 'gone', seq: 1 }])
  // A cluster marked as deleted still has its row. The migration asks only whether the id exists
  // in canvas_clusters, so the merged source of this cluster must survive, while that of the id
  // without a row goes.
  await db.insert('canvas_clusters', [{ id: 'hidden', book_id: 'kept', is_deleted: 1, created_at: 1 }])
  const merged = { cluster_id: 'hidden', message_id: 'm1', created_at: 1 }
  await db.insert('cluster_merged_sources', [merged, { ...merged, cluster_id: 'gone' }])
  await db.migrateTo(44)
  expect([await db.rows('canvas_node_sources'), await db.rows('cluster_merged_sources')]).toEqual([[kept], [merged]])
})

test('v45 shortens titles that had swallowed the text to their first line with a word in it', async () => {
  // One character over the limit of 120 in the migration's condition, so the title is picked up
  // for its length alone, without a line break.
  const long = '长'.repeat(121)
  // Each pair is the title before and after. In the first, the cut at the line break leaves a
  // carriage return at the end; trim removes only spaces, so that return and the space before it
  // stay. The second and third begin with blank lines, which are stripped before the cut, or the
  // result would be empty. The long title loses its outer spaces but keeps all 121 characters. The
  // last two have no line break and at most 120 characters, so even their outer whitespace stays.
  const titles = [
    [' On Light \r\nChapter 1\n', 'On Light \r'],
    ['\n光学\n第一章', '光学'],
    [' \t\r\n\n\u3000\u3000On Light\n\nChapter 1', 'On Light'],
    [`  ${long} `, long],
    ['\tLight', '\tLight'],
    [' Short ', ' Short '],
  ]
  const db = await databaseAt(44)
  await db.insert(
    'books',
    titles.map(([title], index) => book(`b${index}`, title)),
  )
  await db.migrateTo(45)
  // Compares by position, so the books have to come back in the order b0 to b5.
  expect((await db.rows('books')).map(({ title }) => title)).toEqual(titles.map(([, shortened]) => shortened))
})

test('v46 and v49 fold the trees of islands with five live clusters; only the roots stay on the island', async () => {
  const db = await databaseAt(45)
  // A cluster without a parent is a root. Only roots start the count of version 46; descendants
  // count for the island of their root, whatever their own island_id says.
  const cluster = (id: string, island: string | null, parent: string | null = null, deleted = 0) => ({
    id,
    book_id: 'b1',
    island_id: island,
    parent_cluster_id: parent,
    is_deleted: deleted,
    created_at: 1,
  })
  // Island big counts five, five.1, five.1.1, five-leaf and five-stump, which makes 5 and passes
  // the test for more than 4. The deleted five-stump.1 is left out. Island small counts four,
  // four.1, four.2 and four-stump, which makes 4. The live four-stump.1.1 is not reached, because
  // the walk stops at its deleted parent; if it were counted, small would have 5 and fold too.
  await db.insert('canvas_clusters', [
    cluster('five', 'big'),
    cluster('five.1', 'elsewhere', 'five'),
    cluster('five.1.1', null, 'five.1'),
    cluster('five-leaf', 'big'),
    cluster('five-stump', 'big'),
    cluster('five-stump.1', null, 'five-stump', 1),
    cluster('four', 'small'),
    cluster('four.1', 'small', 'four'),
    cluster('four.2', null, 'four'),
    cluster('four-stump', 'small'),
    cluster('four-stump.1', null, 'four-stump', 1),
    cluster('four-stump.1.1', null, 'four-stump.1'),
  ])
  // Goes on through 49, which clears the island of clusters with a parent. Version 46 has to run
  // first with those values still present, to show that the stray island of five.1 does not affect
  // the count.
  await db.migrateTo(49)
  const onIsland = await select(db, 'SELECT id, island_id, collapsed FROM canvas_clusters WHERE island_id IS NOT NULL')
  // On the big island only five folds: five-leaf has no child, and the one child of five-stump is
  // deleted. The children five.1 and four.1 had an island before and are absent here, since 49 has
  // cleared it.
  expect(onIsland).toEqual([
    { id: 'five', island_id: 'big', collapsed: 1 },
    { id: 'five-leaf', island_id: 'big', collapsed: 0 },
    { id: 'five-stump', island_id: 'big', collapsed: 0 },
    { id: 'four', island_id: 'small', collapsed: 0 },
    { id: 'four-stump', island_id: 'small', collapsed: 0 },
  ])
  // Looks at all clusters, with or without an island, since the query above would miss a child
  // that had been folded by mistake.
  expect(await select(db, 'SELECT id FROM canvas_clusters WHERE collapsed = 1')).toEqual([{ id: 'five' }])
})

test('v48 gives every free node a card on an island where the node was shown', async () => {
  const db = await databaseAt(47)
  // Position and lock are all nonzero here, so that the reset to zero inside the new card can be
  // seen.
  const node = { book_id: 'b1', position_x: 120, position_y: 40, position_locked: 1, created_at: 7 }
  const place = { target_kind: 'node', target_id: 'placed' }
  await db.insert('canvas_clusters', [{ id: 'old', book_id: 'b1', created_at: 1 }])
  // The first three nodes are free. The others each break one condition of the migration: one has
  // a cluster, one is of type content and one is deleted. The node named project has a blank label
  // and belongs to a project instead of a book, which the island must copy because its table
  // demands exactly one of the two owners.
  await db.insert('canvas_nodes', [
    { ...node, id: 'free', label: ' Light ' },
    { ...node, id: 'placed', label: 'Colour' },
    { ...node, id: 'project', label: '  ', book_id: null, project_id: 'p1' },
    { ...node, id: 'x-clustered', label: 'x', cluster_id: 'old' },
    { ...node, id: 'x-content', label: 'x', node_type: 'content' },
    { ...node, id: 'x-deleted', label: 'x', is_deleted: 1 },
  ])
  // The node placed has two positions. The book sorts before project, so min(scope_kind) selects
  // 300 and 500, although the project row was inserted first. The third row is the place of a
  // cluster that shares the id free; if target_kind were not checked, that node would land at 3
  // and 4 instead of its own 120 and 40.
  await db.insert('canvas_layout', [
    { ...place, scope_kind: 'project', scope_id: 'p1', x: 1, y: 2 },
    { ...place, scope_kind: 'book', scope_id: 'b1', x: 300, y: 500 },
    { ...place, target_kind: 'cluster', target_id: 'free', scope_kind: 'book', scope_id: 'b1', x: 3, y: 4 },
  ])
  await db.migrateTo(48)
  // The sum called moved was 120 + 40 + 1 = 161 before the migration. It is 0 afterwards, as the
  // node now sits at the origin of its card and the island carries the position.
  const wrapped = await select(
    db,
    `SELECT node.id, node.order_index, node.position_x + node.position_y + node.position_locked AS moved,
       cluster.title, cluster.archetype, cluster.cluster_source, cluster.created_at,
       island.title AS island, island.book_id, island.project_id, island.position_x AS x, island.position_y AS y
     FROM canvas_nodes AS node
     JOIN canvas_clusters AS cluster ON cluster.id = node.cluster_id AND cluster.id <> 'old'
     JOIN canvas_islands AS island ON island.id = cluster.island_id
     ORDER BY node.id`,
  )
  const card = { order_index: 0, moved: 0, archetype: 'card', cluster_source: 'user', created_at: 7 }
  // A blank label gives a card without a title, but an island with the placeholder, since the
  // title of an island may not be null.
  expect(wrapped).toEqual([
    { ...card, id: 'free', title: 'Light', island: 'Light', book_id: 'b1', project_id: null, x: 120, y: 40 },
    { ...card, id: 'placed', title: 'Colour', island: 'Colour', book_id: 'b1', project_id: null, x: 300, y: 500 },
    { ...card, id: 'project', title: null, island: '未命名', book_id: null, project_id: 'p1', x: 120, y: 40 },
  ])
  // Three islands for three free nodes, and four clusters because the old one is still there. More
  // would mean that an excluded node had been wrapped.
  expect([(await db.rows('canvas_islands')).length, (await db.rows('canvas_clusters')).length]).toEqual([3, 4])
  // DISTINCT leaves a single row only if all three excluded nodes still have the same x.
  expect(await select(db, "SELECT DISTINCT position_x FROM canvas_nodes WHERE id LIKE 'x-%'")).toEqual([
    { position_x: 120 },
  ])
})

test('v51 and v52 repair databases that lack the agent tables or hold another ledger', async () => {
  // Selecting by tbl_name brings in the indexes along with their tables. The stored SQL text is
  // compared too, so a repaired table must have the same definition and not merely the same name.
  const schema = (db: TestDatabase) =>
    select(
      db,
      "SELECT name, sql FROM sqlite_master WHERE tbl_name LIKE 'agent%' OR tbl_name LIKE 'chat%' ORDER BY name",
    )
  const db = await databaseAt(50)
  // Produces both kinds of damage in one database: missing agent tables for version 51, and an
  // evidence table with a different primary key for version 52. Dropping the ledger takes its
  // index with it, so the index has to return as well.
  await db.connection.execute(`
    DROP TABLE agent_messages;
    DROP TABLE agent_evidence;
    DROP TABLE chat_evidence;
    CREATE TABLE chat_evidence (id TEXT PRIMARY KEY);
    INSERT INTO chat_evidence VALUES ('e1');
  `)
  await db.migrateTo(52)
  // The reference is another database brought to 52 without the damage.
  expect(await schema(db)).toEqual(await schema(await databaseAt(52)))
  // The row e1 goes with the table that held it, as version 52 drops the ledger before it creates
  // it again.
  expect(await db.rows('chat_evidence')).toEqual([])
})

/**
 * Kind and scope are null unless given, which lets a test tell a conversation that a migration
 * scoped from one it left alone.
 */
const conversation = (id: string, kind: string | null = null, scope: string | null = null) => ({
  id,
  scope_kind: kind,
  scope_id: scope,
  created_at: 1,
  updated_at: 1,
})
/**
 * The fields suit agent_messages and, by version 67, ai_conversations too; the test of version 68
 * uses it for both.
 */
const message = (id: string, conversationId: string) => ({
  id,
  conversation_id: conversationId,
  role: 'user',
  content: `Question ${id}`,
  created_at: 1,
})

test('v53 keeps all research; of several open sessions of a task the one used last stays open', async () => {
  const db = await databaseAt(52)
  const session = (id: string, task: string, status: string, updated: number) => ({
    research_session_id: id,
    task_id: task,
    conversation_id: 'c1',
    status,
    created_at: 1,
    updated_at: updated,
  })
  const state = {
    research_session_id: 's1',
    question_id: 'q1',
    status: 'resolved',
    attempt_history: '[1]',
    normalized_result: '{}',
    evidence_ids: '["e1"]',
    updated_at: 3,
  }
  const evidence = {
    id: 'e1',
    research_session_id: 's1',
    conversation_id: 'c1',
    question_id: 'q1',
    source_type: 'book',
    relation: 'supports',
    payload: '{"quote":"q"}',
    created_at: 4,
  }
  // Task t1 has two active sessions, and s2 at 30 was used after s1 at 20, so s1 is to be
  // cancelled. Session s3 has the latest time, 40, but is complete, so it must neither change nor
  // count as the open one. The only session of t2 stays active.
  const sessions = [
    session('s1', 't1', 'active', 20),
    session('s2', 't1', 'active', 30),
    session('s3', 't1', 'complete', 40),
    session('s4', 't2', 'active', 10),
  ]
  // The conversation goes in first, as the sessions and the evidence refer to it by id.
  await db.insert('agent_conversations', [conversation('c1')])
  await db.insert('agent_research_sessions', sessions)
  await db.insert('agent_research_state', [state])
  await db.insert('agent_evidence', [evidence])
  await db.migrateTo(53)

  // Columns that the sessions have after version 53 and lacked before. Old rows get null in each
  // of them.
  const added = {
    contract: null,
    budget_limits: null,
    elapsed_ms: null,
    termination_reason: null,
    pending_decision_ref: null,
  }
  const tables = ['agent_research_sessions', 'agent_research_state', 'agent_evidence']
  expect(await Promise.all(tables.map(db.rows))).toEqual([
    sessions.map((row) => ({ ...row, ...added, status: row.research_session_id === 's1' ? 'cancelled' : row.status })),
    [state],
    [{ ...evidence, candidate_ref: null }],
  ])

  // Fails if a rebuilt table still refers to the renamed old one.
  await db.connection.execute("DELETE FROM agent_conversations WHERE id = 'c1'")
  // One deletion has to empty all three tables. The state row names no conversation, only its
  // session, so it can go only after the session has gone.
  expect(await Promise.all(tables.map(db.rows))).toEqual([[], [], []])
})

test('v54 files chats and their evidence under the first project of the book, or the book', async () => {
  const db = await databaseAt(53)
  const chat = (id: string, bookId: string) => ({ id, book_id: bookId, role: 'user', content: id, created_at: 1 })
  const evidence = (bookId: string, number: number) => ({
    conversation_book_id: bookId,
    e_id: number,
    chunk_id: `${bookId}-${number}`,
    source_index: 0,
    quote: 'q',
    supports: 's',
    created_at: 1,
  })
  await db.insert(
    'books',
    ['shared', 'second', 'alone'].map((id) => book(id)),
  )
  // The project named first joined the shared book at 10, before a-later at 20. By id, a-later
  // would come first, so the expected result shows that added_at decides.
  await db.insert('project_books', [
    { project_id: 'a-later', book_id: 'shared', added_at: 20 },
    { project_id: 'first', book_id: 'shared', added_at: 10 },
    { project_id: 'first', book_id: 'second', added_at: 30 },
  ])
  // Books deleted while foreign keys were off have left their chats behind.
  await db.connection.execute('PRAGMA foreign_keys = OFF')
  // One chat for each case: a book in two projects, a book in one, a book in none, and a book that
  // no longer exists. The last two are filed under the book id itself.
  await db.insert('ai_conversations', [
    chat('m1', 'shared'),
    chat('m2', 'second'),
    chat('m3', 'alone'),
    chat('m4', 'gone'),
  ])
  // Both books end up in project:first, where number 1 occurs twice. The expected ledger holds
  // shared-1 under that number and not second-1, while second-2 has a free number and is kept.
  await db.insert('chat_evidence', [evidence('shared', 1), evidence('second', 1), evidence('second', 2)])
  await db.insert('chat_evidence_conflicts', [{ conversation_book_id: 'second', a: 1, b: 2, note: 'n' }])
  await db.migrateTo(54)
  expect([
    await select(db, 'SELECT id, conversation_id, content FROM ai_conversations ORDER BY id'),
    await select(db, 'SELECT conversation_id, e_id, chunk_id FROM chat_evidence ORDER BY e_id'),
    await db.rows('chat_evidence_conflicts'),
  ]).toEqual([
    [
      { id: 'm1', conversation_id: 'project:first', content: 'm1' },
      { id: 'm2', conversation_id: 'project:first', content: 'm2' },
      { id: 'm3', conversation_id: 'book:alone', content: 'm3' },
      { id: 'm4', conversation_id: 'book:gone', content: 'm4' },
    ],
    [
      { conversation_id: 'project:first', e_id: 1, chunk_id: 'shared-1' },
      { conversation_id: 'project:first', e_id: 2, chunk_id: 'second-2' },
    ],
    [{ conversation_id: 'project:first', a: 1, b: 2, note: 'n' }],
  ])
})

test('v54 turns topic names into projects, merges their conversations, and keeps ambiguous names', async () => {
  const db = await databaseAt(53)
  const summary = (id: string, state: string) => ({
    conversation_id: id,
    summary_schema_version: 1,
    summarizer_version: '1',
    state,
    updated_at: 1,
  })
  // Light matches one project, and Sound matches p2, whose conversation is already in the list, so
  // the two must merge. Twice matches two projects and None matches no project; both keep their
  // topic names.
  const names = ['topic:Light', 'topic:Sound', 'project:p2', 'topic:Twice', 'topic:None']
  // The second project named Twice is deleted but still makes the name ambiguous. If only live
  // projects counted, the conversation would move to p3.
  await db.insert('projects', [
    project('p1', 'Light'),
    project('p2', 'Sound'),
    project('p3', 'Twice'),
    { ...project('p4', 'Twice'), is_deleted: 1 },
  ])
  await db.insert(
    'agent_conversations',
    names.map((name) => conversation(name)),
  )
  await db.insert(
    'agent_messages',
    names.map((name, index) => message(`m${index}`, name)),
  )
  // Each summary stores the name of its conversation as its state, so the result reveals which one
  // survived a merge. For p2 it is the one that already belonged to the project.
  await db.insert(
    'agent_rolling_summaries',
    names.map((name) => summary(name, name)),
  )
  await db.migrateTo(54)
  // The message of the topic Sound moves to project:p2 next to the one already there. That
  // conversation keeps its null scope, while project:p1, which had no conversation before, gets
  // kind and scope. The empty foreign key check shows that no row points to a conversation that is
  // gone.
  expect([
    await db.rows('agent_conversations'),
    await db.rows('agent_messages'),
    await select(db, 'SELECT conversation_id, state FROM agent_rolling_summaries ORDER BY 1'),
    await select(db, 'PRAGMA foreign_key_check'),
  ]).toEqual([
    [
      conversation('project:p1', 'project', 'p1'),
      conversation('project:p2'),
      conversation('topic:None'),
      conversation('topic:Twice'),
    ],
    [
      message('m0', 'project:p1'),
      message('m1', 'project:p2'),
      message('m2', 'project:p2'),
      message('m3', 'topic:Twice'),
      message('m4', 'topic:None'),
    ],
    [
      { conversation_id: 'project:p1', state: 'topic:Light' },
      { conversation_id: 'project:p2', state: 'project:p2' },
      { conversation_id: 'topic:None', state: 'topic:None' },
      { conversation_id: 'topic:Twice', state: 'topic:Twice' },
    ],
    [],
  ])
})

test('v63 and v64 have English passages indexed anew without their context', async () => {
  const db = await databaseAt(62)
  // Each language also serves as the id of its book, chapter and passage. The tag en-US is there
  // because the match is exact: its passage keeps the context.
  const languages = ['en', 'en-US', 'zh']
  await db.insert(
    'books',
    languages.map((language) => book(language, language, language)),
  )
  await db.insert(
    'chapter_chunks',
    languages.map((id) => ({ id, book_id: id, chapter_href: 'c', created_at: 1, updated_at: 1 })),
  )
  const passages = languages.map((id) => ({ id, book_id: id, chapter_chunk_id: id, text: 't', context_text: 'c' }))
  await db.insert('paragraph_chunks', passages)
  // An index entry built from context and text together. It has to go along with the context, or
  // searches would still match words that the passage no longer holds.
  await db.insert('chunk_fts', [{ tokens: 'c t', chunk_id: 'en', book_id: 'en' }])
  await db.migrateTo(64)
  expect([await select(db, 'SELECT id, text, context_text FROM paragraph_chunks'), await db.rows('chunk_fts')]).toEqual(
    [
      [
        { id: 'en', text: 't', context_text: null },
        { id: 'en-US', text: 't', context_text: 'c' },
        { id: 'zh', text: 't', context_text: 'c' },
      ],
      [],
    ],
  )
})

test('v68 joins all conversations in one and remembers where each message came from', async () => {
  const db = await databaseAt(67)
  // The target global:main already exists here, so the migration has to join it without creating a
  // duplicate.
  await db.insert('agent_conversations', [conversation('project:p1'), conversation('global:main')])
  await db.insert('agent_messages', [message('m1', 'project:p1')])
  // The message sits under book:b1, for which agent_conversations has no row, and must be moved
  // all the same.
  await db.insert('ai_conversations', [message('m2', 'book:b1')])
  const evidence = { question_id: null, source_type: 'web', payload: '{}', created_at: 1 }
  // Evidence without a conversation must stay without one: the null of e2 is not replaced by the
  // common conversation.
  await db.insert('agent_evidence', [
    { ...evidence, id: 'e1', conversation_id: 'project:p1' },
    { ...evidence, id: 'e2', conversation_id: null },
  ])
  await db.migrateTo(68)
  expect([
    await db.rows('agent_conversations'),
    await db.rows('agent_messages'),
    await db.rows('ai_conversations'),
    await select(db, 'SELECT id, conversation_id FROM agent_evidence'),
  ]).toEqual([
    [conversation('global:main')],
    [{ ...message('m1', 'global:main'), legacy_conversation_id: 'project:p1' }],
    [{ ...message('m2', 'global:main'), citations: null, env: null, legacy_conversation_id: 'book:b1' }],
    [
      { id: 'e1', conversation_id: 'global:main' },
      { id: 'e2', conversation_id: null },
    ],
  ])
})

// Each version runs as a test of its own with a new database, so an interrupted run leaves nothing
// behind for the next.
test.each([53, 54, 68])(
  'v%i stopped at its last step changes nothing, and the next start completes it',
  async (version) => {
    const db = await databaseAt(52)
    await db.insert('books', [book('b1')])
    await db.insert('ai_conversations', [{ id: 'm1', book_id: 'b1', role: 'user', content: 'Why?', created_at: 1 }])
    await db.insert('agent_conversations', [conversation('c1')])
    await db.insert('agent_messages', [message('m2', 'c1')])
    // Stops just before the version under test. The rows inserted at 52 pass through the
    // migrations in between, so they have the shape that this version expects.
    await db.migrateTo(version - 1)
    // The version number is updated after the other work of the migration. Aborting there leaves
    // the most to roll back, and a migration that committed its steps early would be caught.
    await db.connection.execute(
      "CREATE TRIGGER stop BEFORE UPDATE ON schema_version BEGIN SELECT RAISE(ABORT, 'disk full'); END",
    )
    // Takes the definition and all rows of every table, found through sqlite_master, so temporary
    // or renamed tables left in the main schema would show up as well. Indexes are not compared.
    const everything = async () => {
      const tables = await select(db, "SELECT name, sql FROM sqlite_master WHERE type = 'table' ORDER BY name")
      return Promise.all(
        tables.map(async ({ name, sql }) => ({ name, sql, rows: await select(db, `SELECT * FROM ${name}`) })),
      )
    }
    const before = await everything()
    // The pattern allows nothing but the original message, so an error raised while rolling back
    // may not replace or wrap it.
    await expect(db.migrateTo(version)).rejects.toThrow(/^disk full$/)
    expect(await everything()).toEqual(before)

    // The same database goes on without the trigger. Leftovers of the failed attempt would get in
    // the way of this second run.
    await db.connection.execute('DROP TRIGGER stop')
    await db.migrateTo(69)
    // Only id and content are checked, because the migrations up to 69 change the conversation of
    // these messages and add columns.
    expect([
      await select(db, 'SELECT version FROM schema_version'),
      await db.rows('ai_conversations'),
      await db.rows('agent_messages'),
    ]).toEqual([
      [{ version: 69 }],
      [expect.objectContaining({ id: 'm1', content: 'Why?' })],
      [expect.objectContaining({ id: 'm2', content: 'Question m2' })],
    ])
  },
)
