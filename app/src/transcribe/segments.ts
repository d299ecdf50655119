// Stores the sentences of a transcript in the database.

import type { TranscriptCleanup, TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import { enqueue } from '../db/index.ts'
import { transaction } from '../db/transaction.ts'

/** Replaces the book's old transcript completely, or changes nothing if that fails. */
export function writeSegments(bookId: string, segments: readonly TranscriptSegment[]): Promise<void> {
  // The rows are deleted and written again inside one transaction, so a failing INSERT also brings
  // back the old rows.
  return enqueue(() =>
    transaction(async (db) => {
      // Takes earlier cleanup results along, and rows past the end of a shorter transcript. An
      // empty `segments` leaves the book without rows.
      await db.execute('DELETE FROM transcript_segments WHERE book_id = ?', [bookId])
      for (const { idx, beginMs, endMs, text, speakerId } of segments) {
        await db.execute(
          'INSERT INTO transcript_segments (book_id, idx, start_ms, end_ms, text, speaker_id) VALUES (?, ?, ?, ?, ?, ?)',
          [bookId, idx, beginMs, endMs, text, speakerId],
        )
      }
    }),
  )
}

/**
 * Adds the cleaned text and paragraph to sentences that are already stored, found by book and
 * `idx`. An `idx` without a row changes nothing and raises no error.
 */
export function writeCleanup(bookId: string, updates: readonly TranscriptCleanup[]): Promise<void> {
  return enqueue(() =>
    transaction(async (db) => {
      for (const { idx, cleanText, paragraph } of updates) {
        await db.execute('UPDATE transcript_segments SET clean_text = ?, paragraph = ? WHERE book_id = ? AND idx = ?', [
          ...[cleanText, paragraph, bookId, idx],
        ])
      }
    }),
  )
}
