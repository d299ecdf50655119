// Conversations are filed under "project:<id>" or "book:<id>", no longer under a book alone or a topic's name.

import type { Migration } from './migration.ts'

/** Returns SQL for the key of a book's conversation: the first project that took the book in, else the book itself. */
function conversationKey(bookId: string): string {
  return `COALESCE(
        (
          SELECT 'project:' || project_id
          FROM project_books
          WHERE book_id = ${bookId}
          ORDER BY added_at, project_id
          LIMIT 1
        ),
        'book:' || ${bookId}
      )`
}

/** The project of each topic name. A name that two projects have is left out: nothing tells which of them is meant. */
const WITH_TOPIC_PROJECTS = `WITH topic_projects (topic_key, project_key, project_id) AS (
      SELECT 'topic:' || name, 'project:' || min(id), min(id) FROM projects GROUP BY name HAVING count(*) = 1
    )`

// Books of one project numbered their evidence separately, so numbers may clash in the ledger: the first one stays.
//
// A project may have a conversation of its own beside that of its topic's name. Then the two become one: the messages
// and all other records join the project's, and what is left of the topic's, its empty row and its summary, goes.
export const V54: Migration = {
  version: 54,
  sql: `
    PRAGMA foreign_keys = OFF;
    BEGIN;

    ALTER TABLE ai_conversations RENAME TO ai_conversations_old;
    CREATE TABLE ai_conversations (
      id              TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL,
      role            TEXT NOT NULL CHECK (role IN ('user', 'assistant')),
      content         TEXT NOT NULL,
      created_at      INTEGER NOT NULL,
      citations       TEXT
    );
    INSERT INTO ai_conversations (id, conversation_id, role, content, created_at, citations)
    SELECT
      id,
      ${conversationKey('ai_conversations_old.book_id')},
      role, content, created_at, citations
    FROM ai_conversations_old;
    DROP TABLE ai_conversations_old;
    CREATE INDEX idx_ai_conv_conv ON ai_conversations (conversation_id, created_at);

    ALTER TABLE chat_evidence RENAME TO chat_evidence_old;
    CREATE TABLE chat_evidence (
      conversation_id  TEXT NOT NULL,
      e_id             INTEGER NOT NULL,
      chunk_id         TEXT NOT NULL,
      source_index     INTEGER NOT NULL,
      quote            TEXT NOT NULL,
      supports         TEXT NOT NULL,
      evidence_book_id TEXT,
      book_title       TEXT,
      chapter_title    TEXT,
      cfi_start        TEXT NOT NULL DEFAULT '',
      cfi_end          TEXT NOT NULL DEFAULT '',
      created_at       INTEGER NOT NULL,
      PRIMARY KEY (conversation_id, e_id)
    );
    INSERT OR IGNORE INTO chat_evidence (
      conversation_id, e_id, chunk_id, source_index, quote, supports,
      evidence_book_id, book_title, chapter_title, cfi_start, cfi_end, created_at
    )
    SELECT
      ${conversationKey('chat_evidence_old.conversation_book_id')},
      e_id, chunk_id, source_index, quote, supports,
      evidence_book_id, book_title, chapter_title, cfi_start, cfi_end, created_at
    FROM chat_evidence_old;
    DROP TABLE chat_evidence_old;
    CREATE INDEX idx_chat_evidence_conv ON chat_evidence (conversation_id, e_id);

    ALTER TABLE chat_evidence_conflicts RENAME TO chat_evidence_conflicts_old;
    CREATE TABLE chat_evidence_conflicts (
      conversation_id TEXT NOT NULL,
      a               INTEGER NOT NULL,
      b               INTEGER NOT NULL,
      note            TEXT,
      PRIMARY KEY (conversation_id, a, b)
    );
    INSERT OR IGNORE INTO chat_evidence_conflicts (conversation_id, a, b, note)
    SELECT
      ${conversationKey('chat_evidence_conflicts_old.conversation_book_id')},
      a, b, note
    FROM chat_evidence_conflicts_old;
    DROP TABLE chat_evidence_conflicts_old;

    ${WITH_TOPIC_PROJECTS}
    UPDATE OR IGNORE agent_conversations
    SET id = project_key, scope_kind = 'project', scope_id = project_id
    FROM topic_projects
    WHERE id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    DELETE FROM agent_conversations WHERE id IN (SELECT topic_key FROM topic_projects);

    ${WITH_TOPIC_PROJECTS}
    UPDATE agent_messages SET conversation_id = project_key FROM topic_projects WHERE conversation_id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    UPDATE agent_tasks SET conversation_id = project_key FROM topic_projects WHERE conversation_id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    UPDATE agent_evidence SET conversation_id = project_key FROM topic_projects WHERE conversation_id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    UPDATE agent_research_sessions
    SET conversation_id = project_key
    FROM topic_projects
    WHERE conversation_id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    UPDATE OR IGNORE agent_rolling_summaries
    SET conversation_id = project_key
    FROM topic_projects
    WHERE conversation_id = topic_key;

    ${WITH_TOPIC_PROJECTS}
    DELETE FROM agent_rolling_summaries WHERE conversation_id IN (SELECT topic_key FROM topic_projects);

    UPDATE schema_version SET version = 54;
    COMMIT;
    PRAGMA foreign_keys = ON;
  `,
}
