// The tables of the former research agent. Version 99 drops them; until then later versions reshape them.

import type { Migration } from './migration.ts'

/**
 * Deleting a conversation takes its messages, summary, sessions and evidence with it, and a
 * deleted session takes its question states and evidence, as long as foreign keys are switched on.
 * Tasks, operations, pending decisions and terminal states hold plain ids without a reference, so
 * they outlive the conversation they came from. The state of a question is keyed by session and
 * question together: the same question_id may occur in two sessions but only once in each.
 * Evidence may lack a session or a conversation, but here it must name a question and a relation;
 * version 53 loosens both. IF NOT EXISTS leaves a table that is already there untouched, even one
 * of another shape.
 */
export const V50: Migration = {
  version: 50,
  sql: `
    CREATE TABLE IF NOT EXISTS agent_conversations (
      id         TEXT PRIMARY KEY,
      scope_kind TEXT,
      scope_id   TEXT,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL
    );

    CREATE TABLE IF NOT EXISTS agent_messages (
      id              TEXT PRIMARY KEY,
      conversation_id TEXT NOT NULL REFERENCES agent_conversations(id) ON DELETE CASCADE,
      role            TEXT NOT NULL CHECK (role IN ('user', 'assistant')),
      content         TEXT NOT NULL,
      created_at      INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_messages_conv ON agent_messages (conversation_id, created_at);

    CREATE TABLE IF NOT EXISTS agent_rolling_summaries (
      conversation_id            TEXT PRIMARY KEY REFERENCES agent_conversations(id) ON DELETE CASCADE,
      version                    INTEGER NOT NULL DEFAULT 0,
      summary_schema_version     INTEGER NOT NULL,
      summarizer_version         TEXT NOT NULL,
      status                     TEXT NOT NULL DEFAULT 'current' CHECK (
        status IN ('current', 'stale', 'rebuilding', 'failed')
      ),
      covered_through_message_id TEXT NOT NULL DEFAULT '',
      source_hash                TEXT NOT NULL DEFAULT '',
      state                      TEXT NOT NULL DEFAULT '{}',
      updated_at                 INTEGER NOT NULL
    );

    CREATE TABLE IF NOT EXISTS agent_tasks (
      task_id         TEXT PRIMARY KEY,
      run_id          TEXT NOT NULL,
      conversation_id TEXT NOT NULL,
      request         TEXT NOT NULL,
      contract        TEXT NOT NULL,
      created_at      INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_tasks_conv ON agent_tasks (conversation_id);

    CREATE TABLE IF NOT EXISTS agent_operations (
      operation_id    TEXT PRIMARY KEY,
      idempotency_key TEXT NOT NULL,
      task_id         TEXT NOT NULL,
      run_id          TEXT NOT NULL,
      phase           TEXT NOT NULL,
      status          TEXT NOT NULL CHECK (status IN ('running', 'completed')),
      attempt         INTEGER NOT NULL DEFAULT 0,
      result          TEXT,
      updated_at      INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_operations_task ON agent_operations (task_id);

    CREATE TABLE IF NOT EXISTS agent_pending_decisions (
      id          TEXT PRIMARY KEY,
      task_id     TEXT NOT NULL,
      payload     TEXT NOT NULL,
      resolved_at INTEGER,
      created_at  INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_pending_task ON agent_pending_decisions (task_id, created_at);

    CREATE TABLE IF NOT EXISTS agent_research_sessions (
      research_session_id TEXT PRIMARY KEY,
      task_id             TEXT NOT NULL,
      conversation_id     TEXT NOT NULL REFERENCES agent_conversations(id) ON DELETE CASCADE,
      status              TEXT NOT NULL DEFAULT 'active' CHECK (
        status IN ('active', 'complete', 'blocked', 'cancelled')
      ),
      created_at          INTEGER NOT NULL,
      updated_at          INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_research_sessions_task ON agent_research_sessions (task_id);

    CREATE TABLE IF NOT EXISTS agent_research_state (
      research_session_id TEXT NOT NULL REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      question_id         TEXT NOT NULL,
      status              TEXT NOT NULL DEFAULT 'pending' CHECK (
        status IN ('pending', 'in_progress', 'resolved', 'blocked')
      ),
      attempt_history     TEXT NOT NULL DEFAULT '[]',
      normalized_result   TEXT,
      evidence_ids        TEXT NOT NULL DEFAULT '[]',
      updated_at          INTEGER NOT NULL,
      PRIMARY KEY (research_session_id, question_id)
    );

    CREATE TABLE IF NOT EXISTS agent_evidence (
      id                  TEXT PRIMARY KEY,
      research_session_id TEXT REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      conversation_id     TEXT REFERENCES agent_conversations(id) ON DELETE CASCADE,
      question_id         TEXT NOT NULL,
      source_type         TEXT NOT NULL CHECK (source_type IN ('book', 'web')),
      relation            TEXT NOT NULL CHECK (relation IN ('supports', 'contradicts')),
      payload             TEXT NOT NULL,
      created_at          INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_evidence_session ON agent_evidence (research_session_id);
    CREATE INDEX IF NOT EXISTS idx_agent_evidence_question ON agent_evidence (question_id);

    CREATE TABLE IF NOT EXISTS agent_terminal_states (
      task_id      TEXT PRIMARY KEY,
      payload      TEXT NOT NULL,
      completed_at INTEGER NOT NULL
    );
  `,
}
