// Remembers each task that the service has accepted, and so charges for, until its text is stored. Whoever asks for the
// same recording meanwhile, also after a restart, waits for that task and pays for no second one.

import { AWAITED_TASK, TASK_LIFE_MS } from '@quillmere/core/awaitedTranscription.ts'
import { dbExecute, dbSelect } from '../db/index.ts'

interface AwaitedTask {
  id: string
  bookId: string
  submittedAt: number
}

/** Stores the task. If that fails, the caller still waits for it. */
export async function keepTask(source: string, id: string, bookId: string): Promise<void> {
  const task: AwaitedTask = { id, bookId, submittedAt: Date.now() }
  await dbExecute('INSERT OR REPLACE INTO settings (key, value) VALUES (?, ?)', [
    AWAITED_TASK + source,
    JSON.stringify(task),
  ]).catch((error) => console.warn('[transcribe] the number of a task was not stored:', error))
}

export async function findTask(source: string): Promise<{ id: string; isOld: boolean } | null> {
  const [row] = await dbSelect<{ value: string }>('SELECT value FROM settings WHERE key = ?', [AWAITED_TASK + source])
  if (!row) return null
  const { id, submittedAt }: AwaitedTask = JSON.parse(row.value)
  return { id, isOld: Date.now() - submittedAt > TASK_LIFE_MS }
}

/** Returns the source under which a task for this book was submitted: an episode may have moved to another address. */
export async function awaitedSource(bookId: string): Promise<string | undefined> {
  const [row] = await dbSelect<{ key: string }>(
    `SELECT key FROM settings WHERE key GLOB ? AND json_extract(value, '$.bookId') = ?`,
    [`${AWAITED_TASK}*`, bookId],
  )
  return row?.key.slice(AWAITED_TASK.length)
}

export async function forgetTask(source: string): Promise<void> {
  await dbExecute('DELETE FROM settings WHERE key = ?', [AWAITED_TASK + source])
}
