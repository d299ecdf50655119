// Research sessions record how they ended, and their searches and turns get tables of their own.

import type { Migration } from './migration.ts'

// Two other tables refer to the sessions. When the sessions' table is renamed, their references follow to the old name,
// which is then dropped. So both tables are rebuilt, in this order, to refer to the new sessions.
//
// A task can have only one open session now. Runs that were started again after a crash left several: the one used last
// stays open, the others count as cancelled.
export const V53: Migration = {
  version: 53,
  sql: `
    PRAGMA foreign_keys = OFF;
    BEGIN;

    ALTER TABLE agent_research_sessions RENAME TO agent_research_sessions_old;
    CREATE TABLE agent_research_sessions (
      research_session_id  TEXT PRIMARY KEY,
      task_id              TEXT NOT NULL,
      conversation_id      TEXT NOT NULL REFERENCES agent_conversations(id) ON DELETE CASCADE,
      status               TEXT NOT NULL DEFAULT 'active' CHECK (
        status IN ('active', 'complete', 'completed', 'answer_pending', 'partial', 'blocked', 'cancelled')
      ),
      created_at           INTEGER NOT NULL,
      updated_at           INTEGER NOT NULL,
      contract             TEXT,
      budget_limits        TEXT,
      elapsed_ms           INTEGER,
      termination_reason   TEXT,
      pending_decision_ref TEXT
    );
    INSERT INTO agent_research_sessions (
      research_session_id, task_id, conversation_id, status, created_at, updated_at
    )
    SELECT
      research_session_id,
      task_id,
      conversation_id,
      CASE WHEN status = 'active' AND row_number() OVER latest_first > 1 THEN 'cancelled' ELSE status END,
      created_at,
      updated_at
    FROM agent_research_sessions_old
    WINDOW latest_first AS (
      PARTITION BY task_id, status ORDER BY updated_at DESC, created_at DESC, research_session_id
    );
    DROP TABLE agent_research_sessions_old;
    CREATE INDEX idx_agent_research_sessions_task ON agent_research_sessions (task_id);
    CREATE UNIQUE INDEX idx_agent_research_sessions_active ON agent_research_sessions (task_id)
      WHERE status IN ('active', 'answer_pending');

    ALTER TABLE agent_research_state RENAME TO agent_research_state_old;
    CREATE TABLE agent_research_state (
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
    INSERT INTO agent_research_state (
      research_session_id, question_id, status, attempt_history, normalized_result, evidence_ids, updated_at
    )
    SELECT research_session_id, question_id, status, attempt_history, normalized_result, evidence_ids, updated_at
    FROM agent_research_state_old;
    DROP TABLE agent_research_state_old;

    ALTER TABLE agent_evidence RENAME TO agent_evidence_old;
    CREATE TABLE agent_evidence (
      id                  TEXT PRIMARY KEY,
      research_session_id TEXT REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      conversation_id     TEXT REFERENCES agent_conversations(id) ON DELETE CASCADE,
      question_id         TEXT,
      source_type         TEXT NOT NULL CHECK (source_type IN ('book', 'web')),
      relation            TEXT CHECK (relation IS NULL OR relation IN ('supports', 'contradicts')),
      payload             TEXT NOT NULL,
      created_at          INTEGER NOT NULL,
      candidate_ref       TEXT
    );
    INSERT INTO agent_evidence (
      id, research_session_id, conversation_id, question_id, source_type, relation, payload, created_at
    )
    SELECT id, research_session_id, conversation_id, question_id, source_type, relation, payload, created_at
    FROM agent_evidence_old;
    DROP TABLE agent_evidence_old;
    CREATE INDEX idx_agent_evidence_session ON agent_evidence (research_session_id);
    CREATE INDEX idx_agent_evidence_question ON agent_evidence (question_id);
    CREATE UNIQUE INDEX idx_agent_evidence_candidate ON agent_evidence (candidate_ref)
      WHERE candidate_ref IS NOT NULL;

    CREATE TABLE IF NOT EXISTS agent_research_transcript (
      research_session_id TEXT NOT NULL REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      turn_index          INTEGER NOT NULL,
      ordinal             INTEGER NOT NULL,
      kind                TEXT NOT NULL CHECK (kind IN ('assistant', 'tool_result')),
      payload             TEXT NOT NULL,
      created_at          INTEGER NOT NULL,
      PRIMARY KEY (research_session_id, turn_index, ordinal)
    );

    CREATE TABLE IF NOT EXISTS agent_search_attempts (
      action_id           TEXT PRIMARY KEY,
      research_session_id TEXT NOT NULL REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      turn_index          INTEGER NOT NULL,
      tool                TEXT NOT NULL,
      query               TEXT NOT NULL,
      query_fingerprint   TEXT NOT NULL,
      target_refs         TEXT NOT NULL DEFAULT '[]',
      status              TEXT NOT NULL CHECK (status IN ('running', 'completed', 'empty', 'failed', 'rejected')),
      error_code          TEXT,
      raw_result          TEXT,
      created_at          INTEGER NOT NULL,
      updated_at          INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS idx_agent_search_attempts_session
      ON agent_search_attempts (research_session_id, query_fingerprint);

    CREATE TABLE IF NOT EXISTS agent_search_candidates (
      candidate_ref       TEXT PRIMARY KEY,
      action_id           TEXT NOT NULL REFERENCES agent_search_attempts(action_id) ON DELETE CASCADE,
      research_session_id TEXT NOT NULL REFERENCES agent_research_sessions(research_session_id) ON DELETE CASCADE,
      source_type         TEXT NOT NULL CHECK (source_type IN ('book', 'web')),
      citable             INTEGER NOT NULL DEFAULT 1,
      result_id           TEXT,
      snippet             TEXT NOT NULL,
      source_facts        TEXT NOT NULL,
      alias_ordinal       INTEGER NOT NULL,
      created_at          INTEGER NOT NULL,
      UNIQUE (research_session_id, alias_ordinal)
    );
    CREATE INDEX IF NOT EXISTS idx_agent_search_candidates_result
      ON agent_search_candidates (research_session_id, result_id);

    UPDATE schema_version SET version = 53;
    COMMIT;
    PRAGMA foreign_keys = ON;
  `,
}
