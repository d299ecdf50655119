// Stores the length and the text of a source. The text goes to the database in pieces: as one message, the text of a
// huge book would keep the window from answering for seconds. The pieces wait in a temporary table, so that a source
// has its whole text or none, whenever the program ends.

import { execute, executeAll } from '../../db/query.ts'

const PIECE_CHARS = 2 ** 19

const JOIN_PIECES = `INSERT INTO content_raw (book_id, raw_text)
  SELECT book_id, group_concat(text, '' ORDER BY start) FROM temp.text_pieces WHERE book_id = ? GROUP BY book_id
  ON CONFLICT (book_id) DO UPDATE SET raw_text = excluded.raw_text`

/** Leaves the stored text as it is when `rawText` is empty. */
export async function saveFullText(bookId: string, totalChars: number, rawText = ''): Promise<void> {
  await execute('CREATE TEMP TABLE IF NOT EXISTS text_pieces (book_id TEXT, start INTEGER, text TEXT)')
  try {
    for (let start = 0, end = 0; start < rawText.length; start = end) {
      end = start + PIECE_CHARS
      // No piece ends within a character that takes two places: its halves would not survive the way to the database.
      if ((rawText.codePointAt(end - 1) ?? 0) > 0xffff) end++
      await execute('INSERT INTO temp.text_pieces VALUES (?, ?, ?)', [bookId, start, rawText.slice(start, end)])
    }
    await executeAll([
      { sql: 'UPDATE books SET total_chars = ? WHERE id = ?', params: [totalChars, bookId] },
      { sql: JOIN_PIECES, params: [bookId] },
    ])
  } finally {
    await execute('DELETE FROM temp.text_pieces WHERE book_id = ?', [bookId])
  }
}
