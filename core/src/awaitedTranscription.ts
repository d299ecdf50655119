// The settings that remember which transcriptions are awaited. The service goes on with them after the application has
// ended, and they are paid for.

/**
 * The first part of a setting's key; the fingerprint of the recording follows. The setting holds the running task as
 * JSON, in which `bookId` names the source that waits for the text.
 */
export const AWAITED_TASK = 'awaited_transcription:'

/** Run this after a source was deleted, and at the start: a task can be accepted while its source is being deleted. */
export const FORGET_TASKS_OF_DELETED_BOOKS = `DELETE FROM settings
  WHERE key GLOB '${AWAITED_TASK}*' AND json_extract(value, '$.bookId') NOT IN (SELECT id FROM books)`
