/*
 * Runs the chapter writer and the context update on a test database, then reads the tables and the
 * full-text index back. writeChapter builds a small chapter whose passages and sentences share
 * their ids; found queries the index, and ids lists the rows of a table. The database is made anew
 * before each test, so no rows carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newestDatabase, type TestDatabase } from '../db/testing/databaseAt.ts'
import { ftsTokenize } from '../fts/chunkTokens.ts'
import { updateChunkContextsBatch, writeChapterPhase1 } from './chapterChunks.ts'

let db: TestDatabase

beforeEach(async () => {
  db = await newestDatabase()
  await db.insert('books', [{ id: 'book', file_path: 'b', title: 'B', created_at: 1 }])
})
afterEach(() => vi.restoreAllMocks())

/** Writes a chapter with one passage for each text. */
function writeChapter(chapterHref: string, version: string, texts: readonly string[]): Promise<void> {
  // The version is part of the id, so two writes of chapter 'one' share the href but no id:
  // 'one.old.0' and 'one.new.0'. Old rows therefore vanish only if they are deleted by book and
  // href.
  const id = `${chapterHref}.${version}`
  const passage = { bookId: 'book', charCount: 1 }
  return writeChapterPhase1(
    db.connection,
    { id, chapterHref, summaryOrder: 1, ...passage },
    texts.map((text, seq) => ({ id: `${id}.${seq}`, chapterChunkId: id, text, seq, ...passage })),
    texts.map((text, ordinal) => ({
      id: `${id}.${ordinal}`,
      bookId: 'book',
      chapterHref,
      chunkId: `${id}.${ordinal}`,
      ordinal,
      text,
      cfiRange: 'epubcfi(/6/2)',
      createdAt: 1,
    })),
  )
}

async function found(query: string): Promise<string[]> {
  // Puts each token in quotes of its own: the tokens `a b` become `"a" "b"`, which matches
  // passages that hold both, wherever they stand.
  const words = ftsTokenize(query).replaceAll(' ', '" "')
  const rows = await db.connection.select('SELECT chunk_id FROM chunk_fts WHERE chunk_fts MATCH ? ORDER BY 1', [
    `"${words}"`,
  ])
  return rows.map(({ chunk_id }) => chunk_id)
}

async function ids(table: string): Promise<string[]> {
  return (await db.rows(table)).map(({ id }) => id)
}

test('a chapter that is written again replaces the old one, and no other', async () => {
  await writeChapter('one', 'old', ['光的折射', 'Light bends', 'and bends'])
  await writeChapter('two', 'old', ['Light again'])
  await writeChapter('one', 'new', ['光的反射', 'Light returns'])
  const passages = ['one.new.0', 'one.new.1', 'two.old.0']
  // 'bends' stood in two passages of the old chapter, so index rows left behind would show up
  // under `bends`.
  expect({
    chapters: await ids('chapter_chunks'),
    passages: await ids('paragraph_chunks'),
    sentences: await ids('sentences'),
    indexed: (await db.rows('chunk_fts')).length,
    light: await found('LIGHT'),
    bends: await found('bends'),
    reflection: await found('反射'),
  }).toEqual({
    chapters: ['one.new', 'two.old'],
    passages,
    sentences: passages,
    indexed: 3,
    light: ['one.new.1', 'two.old.0'],
    bends: [],
    reflection: ['one.new.0'],
  })
})

test('a passage is found by its context, but not by the title of its book', async () => {
  await writeChapter('one', 'a', ['He measured it', 'It bends', 'And so on'])
  const context = (seq: number, contextText: string) => ({ chunkId: `one.a.${seq}`, bookId: 'book', contextText })
  await updateChunkContextsBatch(db.connection, [
    context(0, 'replaced below'),
    context(0, '本段出自《Opticks》, on prisms'),
    context(1, 'Of prisms, from 《Opticks》'),
    { chunkId: 'gone', bookId: 'book', contextText: 'prisms' },
  ])
  // The later of the two contexts for passage 0 wins, so 'replaced' finds nothing. 'opticks' finds
  // passage 1 but not passage 0, whose context names the book in the opening phrase 本段出自《…》.
  expect([await found('prisms'), await found('opticks'), await found('measured'), await found('replaced')]).toEqual([
    ['one.a.0', 'one.a.1'],
    ['one.a.1'],
    ['one.a.0'],
    [],
  ])
  // Passages 0 and 1 lose their index rows before they are indexed again; without that there would
  // be five rows.
  expect((await db.rows('chunk_fts')).length).toBe(3)
})

test('passages can also be stored in a library without the full-text index', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await db.connection.execute('DROP TABLE chunk_fts')
  await writeChapter('one', 'a', ['Light'])
  await updateChunkContextsBatch(db.connection, [{ chunkId: 'one.a.0', bookId: 'book', contextText: 'Of light' }])
  expect((await db.rows('paragraph_chunks'))[0]).toMatchObject({ text: 'Light', context_text: 'Of light' })
  // One warning for the chapter and one for the context: each call looks for the index table once.
  expect(warn.mock.calls).toEqual(Array(2).fill(['[fts] chunk_fts 表不存在，跳过本次 FTS 写入（等待迁移完成）']))
})
