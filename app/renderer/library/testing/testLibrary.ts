// For tests: a desktop shell with a real database and the main process's own library commands.

import type { CommandName } from '@quillmere/core/bridge/commands.ts'
import type { BatchStatement, Row } from '@quillmere/core/db/connection.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { vi } from 'vitest'
import { openTestDatabase } from '../../db/testing/testDatabase.ts'
import { browserPlatform } from '../../platform/browser.ts'
import { setPlatform } from '../../platform/index.ts'

// The modules' names are variables, so that Node's types stay out of the interface's.
const modules = ['db/transaction.ts', 'commands/library.ts'].map((path) => `@quillmere/core/${path}`)
const [{ inTransaction }, library] = await Promise.all(modules.map((path) => import(path)))

export const database = await openTestDatabase()
const db = database.connection
const enqueue = serialQueue()

// biome-ignore lint/suspicious/noExplicitAny: each takes the arguments of its row in the table of commands
const commands: Partial<Record<CommandName, (args: any) => Promise<unknown>>> = {
  db_execute_batch: ({ statements }: { statements: BatchStatement[] }) =>
    inTransaction(db, async () => {
      for (const { sql, params } of statements) await db.execute(sql, params)
    }),
  set_ui_language: async () => {},
  relay_set_lang: async () => {},
  delete_book_with_degrade: ({ input }) => library.deleteBookWithDegrade(db, input.bookId),
  delete_topic_with_degrade: ({ topicId }) => library.deleteTopicWithDegrade(db, topicId),
  move_book_to_topic: ({ input }) => library.moveBookToTopic(db, input),
}

/** Starts over with these sources, each completed by what a row needs. */
export async function resetLibrary(books: Row[] = []): Promise<void> {
  vi.stubGlobal('velto', {})
  for (const table of ['books', 'topics', 'settings']) await db.execute(`DELETE FROM ${table}`)
  await database.insert(
    'books',
    books.map((book, index) => ({ file_path: book.id, title: book.id, created_at: index + 1, ...book })),
  )
}

setPlatform({
  ...browserPlatform,
  openDatabase: async () => ({
    execute: (sql, params) => enqueue(() => db.execute(sql, params)),
    select: (sql, params) => enqueue(() => db.select(sql, params)),
    close: () => {},
  }),
  async invoke(command, args) {
    const run = commands[command]
    if (!run) throw new Error(`no ${command}`)
    return ((await enqueue(() => run(args))) ?? null) as never
  },
})
