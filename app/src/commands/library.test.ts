/*
 * Runs the library commands by name against a migrated database in a temporary folder, so that the
 * argument checks, the queue and the SQL are tested together. Importing library.ts registers the
 * commands as a side effect, and without it runCommand would not find them.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { migrate } from '@quillmere/core/db/migrate.ts'
import { expect, test } from 'vitest'
import { closeDb, dbExecute, dbSelect, openDb } from '../db/index.ts'
import './library.ts'
import { runCommand } from './registry.ts'

test('the interface can move a source to another topic and delete it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillmere-library-'))
  try {
    await migrate(openDb(folder))
    await dbExecute(`INSERT INTO topics (id, name, created_at, updated_at) VALUES ('light', 'Light', 1, 1);
      INSERT INTO books (id, file_path, title, created_at, topic_id) VALUES ('a', 'a', 'A', 1, 'light'), ('b', 'b', 'B', 1, 'light')`)
    const books = async () =>
      (await dbSelect('SELECT id, topic_id, topic_source FROM books')).map((row) => Object.values(row))

    // The cast lets a value past the compiler that the check at run time must refuse.
    const wrong = { bookId: 'a', source: 'me' as 'user' }
    await expect(runCommand('move_book_to_topic', { input: wrong })).rejects.toThrow('input.source must be')
    // The topicId is left out, so the handler passes null and book a leaves its topic. Book b must
    // stay as it was.
    await runCommand('move_book_to_topic', { input: { bookId: 'a', source: 'user' } })
    expect(await books()).toEqual([
      ['a', null, 'user'],
      ['b', 'light', 'ai'],
    ])
    await runCommand('delete_topic_with_degrade', { topicId: 'light' })
    await runCommand('delete_book_with_degrade', { input: { bookId: 'a' } })
    // Deleting the topic has kept book b and only cleared its topic.
    expect(await books()).toEqual([['b', null, 'ai']])
  } finally {
    closeDb()
    await rm(folder, { recursive: true })
  }
})
