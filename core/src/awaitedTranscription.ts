// The settings that remember which transcriptions are awaited. The service goes on with them after the application has
// ended, and they are paid for.

/**
 * The first part of a setting's key; the fingerprint of the recording follows. The setting holds the running task as
 * JSON, in which `bookId` names the source that waits for the text.
 */
export const AWAITED_TASK = 'awaited_transcription:'

/** The age at which a task is given up: the service keeps no result for so long. */
export const TASK_LIFE_MS = 2 * 86_400_000
