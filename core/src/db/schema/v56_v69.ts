// Full-text search over the books' passages, and all conversations become one.

import type { Migration } from './migration.ts'

export const V56_TO_V69: readonly Migration[] = [
  {
    version: 56,
    sql: `
      CREATE VIRTUAL TABLE IF NOT EXISTS chunk_fts USING fts5 (tokens, chunk_id UNINDEXED, book_id UNINDEXED);
    `,
  },
  {
    version: 57,
    sql: `
      ALTER TABLE paragraph_chunks ADD COLUMN context_text TEXT;
    `,
  },
  {
    version: 58,
    sql: `
      ALTER TABLE agent_search_candidates ADD COLUMN origin TEXT;
    `,
  },
  {
    version: 59,
    sql: `
      ALTER TABLE mm_book_status ADD COLUMN language_backfilled INTEGER NOT NULL DEFAULT 0;
    `,
  },
  {
    version: 60,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN outline_json TEXT;
    `,
  },
  {
    version: 61,
    sql: `
      UPDATE agent_research_sessions SET status = 'completed' WHERE status = 'complete';
    `,
  },
  {
    version: 62,
    sql: `
      ALTER TABLE paragraph_chunks ADD COLUMN struct_group_id TEXT;
    `,
  },
  {
    version: 63,
    sql: `
      UPDATE paragraph_chunks
      SET context_text = NULL
      WHERE context_text IS NOT NULL AND book_id IN (SELECT id FROM books WHERE language = 'en');
    `,
  },
  {
    // The index holds the words of each passage's context, which version 63 has removed. The application indexes what
    // is missing.
    version: 64,
    sql: `
      DELETE FROM chunk_fts;
    `,
  },
  {
    version: 65,
    sql: `
      ALTER TABLE agent_research_sessions ADD COLUMN closure_reason TEXT;
      ALTER TABLE agent_research_sessions ADD COLUMN submission_origin TEXT;
    `,
  },
  {
    version: 66,
    sql: `
      ALTER TABLE agent_search_candidates ADD COLUMN context_note TEXT;
    `,
  },
  {
    version: 67,
    sql: `
      ALTER TABLE agent_search_attempts ADD COLUMN gap_fingerprint TEXT;
    `,
  },
  {
    // Summaries are keyed by conversation, so those of several cannot live on under one key.
    version: 68,
    sql: `
      PRAGMA foreign_keys = OFF;
      BEGIN;

      ALTER TABLE ai_conversations ADD COLUMN env TEXT;
      ALTER TABLE ai_conversations ADD COLUMN legacy_conversation_id TEXT;
      UPDATE ai_conversations SET legacy_conversation_id = conversation_id, conversation_id = 'global:main';

      INSERT OR IGNORE INTO agent_conversations (id, created_at, updated_at)
      SELECT 'global:main', now_ms, now_ms FROM (SELECT CAST(strftime('%s', 'now') AS INTEGER) * 1000 AS now_ms);

      ALTER TABLE agent_messages ADD COLUMN legacy_conversation_id TEXT;
      UPDATE agent_messages SET legacy_conversation_id = conversation_id, conversation_id = 'global:main';
      UPDATE agent_tasks SET conversation_id = 'global:main';
      UPDATE agent_research_sessions SET conversation_id = 'global:main';
      UPDATE agent_evidence SET conversation_id = 'global:main' WHERE conversation_id IS NOT NULL;
      DELETE FROM agent_rolling_summaries;
      DELETE FROM agent_conversations WHERE id <> 'global:main';

      UPDATE schema_version SET version = 68;
      COMMIT;
      PRAGMA foreign_keys = ON;
    `,
  },
  {
    version: 69,
    sql: `
      ALTER TABLE agent_messages ADD COLUMN env TEXT;
    `,
  },
]
