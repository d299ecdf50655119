/*
 * Checks what migrations do to rows that are already stored. Each test opens a database at an
 * earlier version, inserts rows that fit the tables of that version, migrates, and compares what
 * is left. The starting version matters: a row inserted after a step has run shows what that step
 * does not touch. The addresses of moved feeds come from the migration's own list, so a new entry
 * there is tested without a change here.
 */
import { expect, test } from 'vitest'
import { databaseAt } from '../testing/databaseAt.ts'
import { MOVED_FEEDS } from './v98_v107.ts'

/**
 * Times for rows whose test doesn't look at them.
 */
const at = { created_at: 1, updated_at: 1 }

// An entry needs its own region or card to exist. If it names outline nodes, at least one must be
// left; a block that names none depends on the card it belongs to.
test('v92 removes what presents outline nodes or cards that are gone, and nothing else', async () => {
  const db = await databaseAt(91)
  await db.insert('outline_nodes', [{ id: 'claim', topic_id: 't', kind: 'claim', ...at }])
  await db.insert('canvas_regions', [{ id: 'region', scope_kind: 'project', scope_id: 'p', ...at }])
  await db.insert('canvas_cards', [
    { id: 'card', scope_kind: 'project', scope_id: 'p', ...at },
    { id: 'outdated card', scope_kind: 'project', scope_id: 'p', ...at },
  ])

  // Each row gives type, id, parent and outline nodes. Only the node 'claim' exists. The block
  // with 'deleted claim' and 'claim' stays because one of the two is left, while 'outdated card'
  // goes because its only node is gone. The free text on that card names no nodes and goes with
  // it, although the card's row in canvas_cards still exists.
  const presented = [
    ['region', 'region', null, ['claim']],
    ['region', 'no such region', null, ['claim']],
    ['card', 'card', 'region', ['claim']],
    ['card', 'outdated card', 'region', ['deleted claim']],
    ['card', 'no such card', 'region', ['claim']],
    ['block', 'half of its nodes left', 'card', ['deleted claim', 'claim']],
    ['block', 'free text', 'card', []],
    ['block', 'free text on an outdated card', 'outdated card', []],
    ['block', 'free text on no card', 'no such card', []],
  ] as const
  for (const [entity_type, entity_id, parent_entity_id, nodes] of presented) {
    const block = entity_type === 'block' ? { plan_block_key: entity_id, content_mode: 'auto' } : {}
    const binding = { topic_id: 't', entity_type, entity_id, parent_entity_id, outline_node_ids_json: nodes, ...block }
    await db.insert('canvas_presentation_bindings', [{ ...binding, last_outline_version: 1, ...at }])
    // One aspect for each binding, under the same type and id, so that both tables must end up
    // with the same four entries.
    await db.insert('canvas_presentation_aspects', [{ entity_type, entity_id, aspect: 'title', updated_at: 1 }])
  }

  await db.migrateTo(92)
  // Both sides are sorted before the comparison, so the order of the rows doesn't count.
  const left = ['free text', 'half of its nodes left', 'card', 'region']
  for (const table of ['canvas_presentation_bindings', 'canvas_presentation_aspects']) {
    expect((await db.rows(table)).map((row) => row.entity_id).sort()).toEqual([...left].sort())
  }
  // Only the presentation of 'outdated card' is removed; the card itself stays.
  expect(await db.rows('canvas_cards')).toHaveLength(2)
})

test('v95 keeps every lock and admits the style of a whole canvas', async () => {
  const db = await databaseAt(94)
  const lock = { entity_type: 'card', entity_id: 'c', aspect: 'title', locked: 1, last_ai_hash: 'h' }
  const style = { entity_type: 'canvas', entity_id: 't', aspect: 'style', locked: 0, last_ai_hash: null }
  const rest = { last_ai_value_json: '{"a":1}', updated_at: 5 }
  await db.insert('canvas_presentation_aspects', [{ ...lock, ...rest }])
  // Before version 95 the CHECK refuses this row. Without this step, the insert below could
  // succeed without proving that the migration changed anything.
  await expect(db.insert('canvas_presentation_aspects', [{ ...style, ...rest }])).rejects.toThrow('CHECK')

  await db.migrateTo(95)
  await db.insert('canvas_presentation_aspects', [{ ...style, ...rest }])
  // The comparison includes the order: the canvas row comes first although it was inserted last.
  // The lock must come through with its hash and value unchanged.
  expect(await db.rows('canvas_presentation_aspects')).toEqual([
    { ...style, ...rest },
    { ...lock, ...rest },
  ])
})

// Book 'b' is there at version 99 and gets its created_at, 1700, as the time it was first opened.
// The book 'later' arrives at 106, after that step, and stays null, so it still counts as new. The
// feed items are inserted just before 107, which is the step that changes them.
test('books and feed items from before the upgrade are not shown as new', async () => {
  const db = await databaseAt(99)
  await db.insert('books', [{ id: 'b', file_path: '/b.epub', title: 'Light', created_at: 1700 }])
  await db.migrateTo(106)
  await db.insert('books', [{ id: 'later', file_path: '/c.epub', title: 'Colour', created_at: 1800 }])
  await db.insert('feeds', [{ id: 'f', title: 'News', url: 'https://example.org/feed', created_at: 1 }])
  for (const status of ['archived', 'ignored', 'saved', 'seen', 'unseen']) {
    await db.insert('feed_items', [{ id: status, feed_id: 'f', guid: status, title: status, fetched_at: 1, status }])
  }

  await db.migrateTo(107)
  expect((await db.rows('books')).map((book) => [book.id, book.first_opened_at])).toEqual([
    ['b', 1700],
    ['later', null],
  ])
  const statuses = (await db.rows('feed_items')).map((item) => item.status)
  // The ids equal the original statuses, so the last 'seen' is the item that was 'unseen'. The
  // other four keep their status.
  expect(statuses).toEqual(['archived', 'ignored', 'saved', 'seen', 'seen'])
})

// Runs once for each moved feed. What the user chose, such as title and folder, must survive, and
// so must the feed's id, which its items refer to.
test.each(MOVED_FEEDS)('v106 follows a feed from $from to its new address', async ({ from, to }) => {
  const db = await databaseAt(105)
  const feed = { id: 'f', title: 'My name for it', site_url: 'https://example.org', folder_id: 'folder', created_at: 1 }
  // What was learned from the old address. An etag or modification date describes the resource it
  // came with, so it must not be sent to another address, and the failures counted there say
  // nothing about the new one.
  const fetched = { etag: 'e', last_modified: 'm', last_fetched_at: 9, last_error: 'HTTP 404', fail_count: 7 }
  await db.insert('feeds', [{ ...feed, ...fetched, url: from }])
  await db.insert('feed_items', [{ id: 'i', feed_id: 'f', guid: 'g', title: 'Item', fetched_at: 9 }])
  await db.migrateTo(106)

  const unfetched = { etag: null, last_modified: null, last_fetched_at: null, last_error: null, fail_count: 0 }
  // The array has one element, so the feed must be changed in place, not added a second time.
  // Columns not named here may hold anything.
  expect(await db.rows('feeds')).toEqual([expect.objectContaining({ ...feed, ...unfetched, url: to })])
  expect(await db.rows('feed_items')).toHaveLength(1)
})

// Moving the old feed here would leave two feeds with the same address, so both must stay as they
// are.
test('v106 leaves the feeds of someone who follows the old and the new address', async () => {
  const db = await databaseAt(105)
  // Old and new addresses alternate: the first pair becomes f0 and f1, the second f2 and f3.
  const addresses = MOVED_FEEDS.flatMap(({ from, to }) => [from, to])
  await db.insert(
    'feeds',
    addresses.map((url, index) => ({ id: `f${index}`, title: url, url, etag: 'e', created_at: 1 })),
  )
  // Whole rows are compared, so a cleared etag would fail the test just as a changed address
  // would.
  const before = await db.rows('feeds')
  await db.migrateTo(106)
  expect(await db.rows('feeds')).toEqual(before)
})
