// Waits again for the transcriptions that the end of an earlier run cut off: the service has gone on with them, and
// they are paid for. Nothing new is submitted.

import { AWAITED_TASK, TASK_LIFE_MS } from '@quillmere/core/awaitedTranscription.ts'
import { execute, select } from '../../db/query.ts'
import { getAllBooks } from '../libraryService.ts'
import { useBookStore } from '../useBookStore.ts'

/** The first screens must not wait. */
const START_DELAY_MS = 5000

/** Returns the function that stops it before it has begun. */
export function startResumingTranscriptions(): () => void {
  const resume = () => resumeTranscriptions().catch((error) => console.warn('[transcription]', error))
  const timer = setTimeout(() => void resume(), START_DELAY_MS)
  return () => clearTimeout(timer)
}

export async function resumeTranscriptions(): Promise<void> {
  await forgetOldTasksOfDeletedBooks()
  const rows = await select<{ bookId: string }>(
    "SELECT json_extract(value, '$.bookId') AS bookId FROM settings WHERE key GLOB ?",
    [`${AWAITED_TASK}*`],
  )
  const awaited = new Set(rows.map(({ bookId }) => bookId))
  if (awaited.size === 0) return
  for (const book of await getAllBooks()) {
    if (awaited.has(book.id) && !book.transcriptReady) void useBookStore.getState().runTranscription(book)
  }
}

/**
 * The text of a recent task is still at the service. If the user imports the deleted recording again, it is fetched
 * instead of paid for twice.
 */
async function forgetOldTasksOfDeletedBooks(): Promise<void> {
  await execute(
    `DELETE FROM settings WHERE key GLOB ? AND json_extract(value, '$.submittedAt') < ?
      AND json_extract(value, '$.bookId') NOT IN (SELECT id FROM books)`,
    [`${AWAITED_TASK}*`, Date.now() - TASK_LIFE_MS],
  )
}
