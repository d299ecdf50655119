// Deletes a source or a topic from the library, or moves a source to another topic. Earlier releases drew maps of
// them in tables without references, so each operation changes many tables, in one transaction.

import { type Executor, inTransaction } from '../db/transaction.ts'
import { chunkFtsTableExists } from '../fts/chunkIndex.ts'

export interface BookMove {
  bookId: string
  /** Null takes the book out of every topic. */
  topicId: string | null
  /**
   * Stored as the book's topic_source, even when the topic itself stays the same.
   */
  source: 'user' | 'ai'
}

export async function deleteBookWithDegrade(db: Executor, bookId: string): Promise<void> {
  // Has to precede the transaction. With foreign keys off, deleting the book would leave its
  // chapters and raw text behind.
  await enforceForeignKeys(db)
  await inTransaction(db, async () => {
    // Read before the book is deleted, as its chapters go with it. A book without chapters has no
    // passages in the index, so the DELETE there, which reads the whole index, is skipped.
    const [chapter] = await db.select('SELECT 1 FROM chapter_chunks WHERE book_id = ? LIMIT 1', [bookId])
    const statements = [
      ...(chapter && (await chunkFtsTableExists(db)) ? ['DELETE FROM chunk_fts WHERE book_id = ?'] : []),
      'UPDATE canvas_nodes SET is_deleted = 1 WHERE book_id = ? AND is_deleted = 0',
      'UPDATE canvas_clusters SET is_deleted = 1 WHERE book_id = ? AND is_deleted = 0',
      'UPDATE canvas_edges SET is_deleted = 1 WHERE book_id = ? AND is_deleted = 0',
      'DELETE FROM project_books WHERE book_id = ?',
      'DELETE FROM canvas_node_sources WHERE book_id = ?',
      'DELETE FROM books WHERE id = ?',
    ]
    // Each statement has exactly one placeholder, for the book's id. A new statement must keep to
    // that.
    for (const sql of statements) await db.execute(sql, [bookId])
  })
}

/** The topic's books stay in the library, without a topic. */
export async function deleteTopicWithDegrade(db: Executor, topicId: string): Promise<void> {
  // Does not filter on is_deleted, so maps that were deleted earlier are removed as well.
  const projects = 'SELECT id FROM projects WHERE source_topic_id = ?'
  const clusters = `SELECT id FROM canvas_clusters WHERE project_id IN (${projects})`
  await enforceForeignKeys(db)
  await inTransaction(db, async () => {
    // The order matters: the subqueries find rows through canvas_nodes, canvas_clusters and
    // projects, so these are emptied after the tables that depend on them. Likewise the books are
    // released while their topic_id still names the topic.
    const statements = [
      `DELETE FROM synthesis_sources WHERE synth_node_id IN
         (SELECT id FROM canvas_nodes WHERE project_id IN (${projects}))`,
      `DELETE FROM canvas_layout WHERE scope_kind = 'project' AND scope_id IN (${projects})`,
      `DELETE FROM project_node_inclusions WHERE project_id IN (${projects})`,
      `DELETE FROM project_node_overrides WHERE project_id IN (${projects})`,
      `DELETE FROM project_books WHERE project_id IN (${projects})`,
      `DELETE FROM canvas_edges WHERE project_id IN (${projects})`,
      `DELETE FROM cluster_merged_sources WHERE cluster_id IN (${clusters})`,
      `DELETE FROM cluster_embeddings WHERE cluster_id IN (${clusters})`,
      `DELETE FROM canvas_clusters WHERE project_id IN (${projects})`,
      `DELETE FROM canvas_nodes WHERE project_id IN (${projects})`,
      'DELETE FROM projects WHERE source_topic_id = ?',
      "UPDATE books SET topic_id = NULL, topic_source = 'ai' WHERE topic_id = ?",
      'DELETE FROM topics WHERE id = ?',
    ]
    for (const sql of statements) await db.execute(sql, [topicId])
  })
}

export async function moveBookToTopic(db: Executor, { bookId, topicId, source }: BookMove): Promise<void> {
  await inTransaction(db, async () => {
    // Keeps the old topic, which the UPDATE below overwrites but which is needed to find the map
    // to leave.
    const [book] = await db.select<{ topic_id: string | null }>('SELECT topic_id FROM books WHERE id = ?', [bookId])
    if (!book) return
    await db.execute('UPDATE books SET topic_id = ?, topic_source = ? WHERE id = ?', [topicId, source, bookId])
    // With the topic unchanged, only the source is updated. Going on would take the book out of
    // its map and hide its nodes there.
    if (book.topic_id === topicId) return

    // Null if the book had no topic or the topic has no live map; then there is nothing to leave.
    const left = book.topic_id && (await projectOfTopic(db, book.topic_id))
    if (left) {
      await db.execute('DELETE FROM project_books WHERE project_id = ? AND book_id = ?', [left, bookId])
      await db.execute('DELETE FROM project_included_books WHERE project_id = ? AND book_id = ?', [left, bookId])
      await db.execute(
        "UPDATE canvas_nodes SET is_deleted = 1 WHERE project_id = ? AND node_type = 'content' AND content_book_id = ?",
        [left, bookId],
      )
    }
    // A topic without a live map still receives the book, but no membership is recorded.
    const joined = topicId && (await projectOfTopic(db, topicId))
    if (joined) {
      await db.execute('INSERT OR IGNORE INTO project_books (project_id, book_id, added_at) VALUES (?, ?, ?)', [
        joined,
        bookId,
        Date.now(),
      ])
    }
  })
}

/**
 * Returns the id of a map of the topic that is not deleted, or null. For a topic with 'light-old'
 * deleted and 'light-map' live, that is 'light-map'.
 */
async function projectOfTopic(db: Executor, topicId: string): Promise<string | null> {
  const [project] = await db.select<{ id: string }>(
    'SELECT id FROM projects WHERE source_topic_id = ? AND is_deleted = 0 LIMIT 1',
    [topicId],
  )
  return project?.id ?? null
}

/** Foreign keys delete most rows of a book together with it. The engine ignores this switch inside a transaction. */
async function enforceForeignKeys(db: Executor): Promise<void> {
  // The setting belongs to the connection and stays on after the operation.
  await db.execute('PRAGMA foreign_keys = ON')
}
