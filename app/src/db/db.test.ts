/*
 * Tests the connection, its queue, batches and the rewriting of placeholders on a real database
 * file. Each test gets its own folder with one table and one row, 'light' with 3 books, which the
 * later expectations build on. The connection belongs to the module, so it must be closed after
 * each test, or the next openDb would return the old one.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { BatchStatement } from '@quillmere/core/db/connection.ts'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { executeBatch } from './batch.ts'
import { closeDb, dbExecute, dbSelect, enqueue, executor, getDb, openDb } from './index.ts'
import { rewritePlaceholders } from './placeholders.ts'

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-db-'))
  // None of these folders exist, so this also shows that openDb creates the whole path.
  openDb(join(folder, 'not', 'there', 'yet'))
  await dbExecute('CREATE TABLE shelves (name TEXT UNIQUE, books INTEGER)')
  // The numbers decide, not the order in the text: $2 takes 'light' and $1 takes 3.
  await dbExecute('INSERT INTO shelves VALUES ($2, $1)', [3, 'light'])
})
afterEach(async () => {
  closeDb()
  await rm(folder, { recursive: true })
})

const shelves = async () => (await dbSelect('SELECT name, books FROM shelves ORDER BY name')).map((row) => ({ ...row }))

// Only the dollar sign is replaced, so $12 keeps both digits. A doubled quote reads as two quoted
// texts side by side, which leaves its $1 alone. A dollar sign with no digit after it stays. The
// apostrophe in a comment must not open a quoted text, or the placeholder after it would be
// missed.
test.each([
  ['SELECT $1, $12', 'SELECT ?1, ?12'],
  ["SELECT $1, '$1', \"$1\", `$1`, 'it''s $1', $2", "SELECT ?1, '$1', \"$1\", `$1`, 'it''s $1', ?2"],
  ['SELECT $name, $', 'SELECT $name, $'],
  ["-- don't\nSELECT $1, '$2'", "-- don't\nSELECT ?1, '$2'"],
  ["/* don't */ SELECT $1", "/* don't */ SELECT ?1"],
])('the placeholders of %s reach the engine in its own form', (sql, expected) => {
  expect(rewritePlaceholders(sql)).toBe(expected)
})

test('statements fail before the database is opened and after it is closed', async () => {
  // While a connection is open, the folder passed to openDb is ignored.
  expect(openDb('elsewhere')).toBe(getDb())
  closeDb()
  expect(() => getDb()).toThrow('Database not loaded')
  await expect(dbSelect('SELECT 1')).rejects.toThrow('Database not loaded')
  // Even an empty batch fails, because the transaction asks for the connection before it looks at
  // the statements.
  await expect(executeBatch([])).rejects.toThrow('Database not loaded')
  openDb(join(folder, 'not', 'there', 'yet'))
  expect(await shelves()).toEqual([{ name: 'light', books: 3 }])
})

test('jobs run one after the other, even if one fails', async () => {
  const steps: string[] = []
  // The job leaves its transaction open for 20 ms. If the insert below slipped in, the ROLLBACK
  // would undo it and one row would remain instead of two.
  const slow = enqueue(async () => {
    await executor().execute('BEGIN')
    await new Promise((resolve) => setTimeout(resolve, 20))
    await executor().execute('ROLLBACK')
    steps.push('slow')
    throw new Error('too late')
  })
  const next = dbExecute('INSERT INTO shelves VALUES (?, ?)', ['time', 1]).then(() => steps.push('next'))
  await expect(slow).rejects.toThrow('too late')
  await next
  expect([steps, (await shelves()).length]).toEqual([['slow', 'next'], 2])
})

test('no other statement runs in the middle of a batch', async () => {
  await executeBatch([])
  // The value true is stored as 1, so adding one gives 2 for 'time' and 4 for 'light'. An expected
  // count of 0 is checked like any other number and does not mean that no check is wanted.
  await executeBatch([
    { sql: 'INSERT INTO shelves VALUES ($1, $2)', params: ['time', true] },
    { sql: 'UPDATE shelves SET books = books + 1', params: [], expected_rows: 2 },
    { sql: "DELETE FROM shelves WHERE name = 'none'", params: [], expected_rows: 0 },
  ])
  expect(await shelves()).toEqual([
    { name: 'light', books: 4 },
    { name: 'time', books: 2 },
  ])
})

const UNFIT = '参数只支持 null / 数字 / 字符串，数组与对象请先序列化成字符串'
// Each bad statement runs second, and the messages count from 1, so all of them name statement 2.
test.each<[string, object, string]>([
  ['a list as a parameter', { sql: 'SELECT ?', params: [[1]] }, `第 2 条语句：${UNFIT}`],
  ['bytes as a parameter', { sql: 'SELECT ?', params: [new Uint8Array(1)] }, `第 2 条语句：${UNFIT}`],
  [
    'a statement that fails',
    { sql: 'INSERT INTO shelves VALUES (?, 1)', params: ['light'] },
    '第 2 条语句失败：UNIQUE constraint failed: shelves.name',
  ],
  [
    'another number of rows',
    { sql: 'UPDATE shelves SET books = 0 WHERE name = ?', params: ['none'], expected_rows: 1 },
    '第 2 条语句 CAS 未命中：预期影响 1 行，实际影响 0 行',
  ],
])('%s undoes the whole batch', async (_name, statement, message) => {
  // This statement succeeds and sets 9 before the second one fails, so reading 3 afterwards proves
  // that it was undone.
  const first: BatchStatement = { sql: 'UPDATE shelves SET books = ?', params: [9] }
  await expect(executeBatch([first, statement as BatchStatement])).rejects.toThrow(new Error(message))
  expect(await shelves()).toEqual([{ name: 'light', books: 3 }])
  // The same statement must now succeed, which shows that the failed batch left no transaction
  // open.
  await executeBatch([first])
})

test('no SQL statement can write to another file', async () => {
  const other = join(folder, 'other.db')
  await expect(dbExecute(`VACUUM INTO '${other}'`)).rejects.toThrow(/authoriz/)
  await expect(dbExecute('ATTACH ? AS other', [other])).rejects.toThrow(/authoriz/)
  // A plain VACUUM must still work, although VACUUM INTO and ATTACH are refused.
  await dbExecute('VACUUM')
  expect(await readdir(folder)).toEqual(['not'])
})

test('deleted text is also erased from the database file', async () => {
  await dbExecute("INSERT INTO shelves VALUES ('sk-secret', 1), ('after', 2)")
  await dbExecute('DELETE FROM shelves WHERE books = 1')
  // The file is read only after closing, when the writes have reached it. Reading it as latin1
  // turns each byte into one character, so the text can be searched for in binary data.
  closeDb()
  expect(await readFile(join(folder, 'not/there/yet/tarnel-qox.db'), 'latin1')).not.toContain('sk-secret')
})

// SQLite takes an empty file for a new database, so only the log beside it shows that there was
// data. The second case has no log, and its null passes through the last comparison unchanged.
test.each([
  ['an empty file beside its log', '', 'the last writes'],
  ['a file that is no database', 'x'.repeat(5000), null],
])('%s is reported as damaged, and kept', async (_case, content, log) => {
  // The setup has already opened a database, which openDb would return without looking at the
  // damaged file.
  closeDb()
  const path = join(folder, 'tarnel-qox.db')
  await writeFile(path, content)
  if (log) await writeFile(`${path}-wal`, log)
  expect(() => openDb(folder)).toThrow(`LIBRARY_DAMAGED: ${path}`)
  expect([await readFile(path, 'utf8'), log && (await readFile(`${path}-wal`, 'utf8'))]).toEqual([content, log])
})
