/*
 * Tests how commands are registered, checked and run, with the full set that index.ts registers on
 * import. Types are tested by the compiler alone, the rest by running commands by name. The
 * interface language and the database connection are shared by the whole module, so the tests must
 * put them back.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { text } from '../arguments.ts'
import { closeDb, dbExecute, dbSelect, openDb } from '../db/index.ts'
import { setUiLanguage } from '../language.ts'
import './index.ts'
import { db2, registerCommand, runCommand } from './registry.ts'

afterEach(() => setUiLanguage('zh'))

test('a misspelt command, a wrong field and a wrong type do not compile', () => {
  // This function is never called, because its calls would replace real handlers in the registry.
  // Each marked line must fail to compile, or the type check itself reports the unused marker.
  const neverRun = () => {
    // @ts-expect-error no such command
    runCommand('get_api_kye', { provider: 'deepseek' })
    // @ts-expect-error no such field
    runCommand('get_api_key', { supplier: 'deepseek' })
    // @ts-expect-error a field without a check
    registerCommand('set_api_key', { provider: text }, () => {})
    // @ts-expect-error the row promises a text
    registerCommand('get_api_key', { provider: text }, () => 5)
  }
  expect(neverRun).toBeTypeOf('function')
})

test('an unknown command is named in the language of the interface', async () => {
  const unknown = 'preview_switch' as 'get_api_key'
  await expect(runCommand(unknown)).rejects.toThrow('当前桌面版还不支持这个操作（preview_switch）')
  expect(await runCommand('set_ui_language', { lang: 'en' })).toBeNull()
  await expect(runCommand(unknown)).rejects.toThrow(
    "This desktop build doesn't support this operation yet (preview_switch)",
  )
  // An unknown language leads back to Chinese, even though English was set before.
  await runCommand('set_ui_language', { lang: 'fr' as 'en' })
  await expect(runCommand(unknown)).rejects.toThrow('当前桌面版')
})

test('a wrong argument is refused by name before anything happens', async () => {
  // The first statement is valid, so the path must point to index 1. No database is opened here,
  // so the message also shows that the check comes before any use of it.
  const wrong = { statements: [{ sql: 'SELECT 1', params: [] }, { sql: 5 }] } as never
  await expect(runCommand('db_execute_batch', wrong)).rejects.toThrow(
    'BAD_ARGS: db_execute_batch.statements[1].sql must be a text',
  )
  // Without arguments the command gets an empty record, so the missing field is named and not the
  // whole record.
  await expect(runCommand('get_api_key')).rejects.toThrow('BAD_ARGS: get_api_key.provider must be a text')
  await expect(runCommand('get_api_key', 'deepseek' as never)).rejects.toThrow('BAD_ARGS: get_api_key must be a record')
})

test('a batch waits for the job before it and runs with no other statement inside', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'quillmere-commands-'))
  try {
    openDb(folder)
    await dbExecute('CREATE TABLE notes (text TEXT)')
    // This job holds the queue for 20 ms and then fails. The batch and the count are queued behind
    // it without waiting, so a count of 2 proves that each started only after the one before had
    // ended.
    const before = db2(async () => {
      await new Promise((resolve) => setTimeout(resolve, 20))
      throw new Error('no matter')
    })
    const statement = { sql: 'INSERT INTO notes VALUES ($1)', params: ['a'] }
    const batch = runCommand('db_execute_batch', { statements: [statement, statement] })
    const counted = dbSelect('SELECT count(*) AS notes FROM notes')
    await expect(before).rejects.toThrow('no matter')
    expect(await batch).toBeNull()
    expect((await counted)[0]?.notes).toBe(2)
    expect(await runCommand('db_execute_batch')).toBeNull()
  } finally {
    closeDb()
    await rm(folder, { recursive: true })
  }
})
