// The last of the former assistant's columns, then the canvas on which topics are outlined and written.
// Nothing in the program uses these tables any more; libraries that hold rows in them keep them.
// There is no version 80 and no version 87, and 80 stays free: a withdrawn build left databases at that number.

import type { Migration } from './migration.ts'

/**
 * Brings a library forward through an ordered list of steps, each pairing a version number with
 * the SQL that reaches it. Order matters: 81 and 89 add columns to tables that 75 and 83 create.
 * CREATE ... IF NOT EXISTS tolerates a second run, but ADD COLUMN fails once the column exists; a
 * NOT NULL column added to filled tables needs its default. Most tables refer to each other by
 * bare ids, whereas outline nodes and links declare foreign keys, so with enforcement on, deleting
 * a node takes its subtree and links along. Link uniqueness is directional: (n1, n2, k) and (n2,
 * n1, k) can coexist.
 */
export const V70_TO_V90: readonly Migration[] = [
  {
    version: 70,
    sql: `
      ALTER TABLE agent_conversations ADD COLUMN title TEXT;
      ALTER TABLE agent_conversations ADD COLUMN last_active_at INTEGER;
    `,
  },
  {
    version: 71,
    sql: `
      ALTER TABLE agent_messages ADD COLUMN scope TEXT;
    `,
  },
  {
    version: 72,
    sql: `
      CREATE TABLE IF NOT EXISTS agent_tool_traces (
        tool_call_id        TEXT PRIMARY KEY,
        research_session_id TEXT NOT NULL,
        tool_name           TEXT NOT NULL,
        args                TEXT NOT NULL,
        result              TEXT NOT NULL,
        evidence_aliases    TEXT NOT NULL,
        created_at          INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_agent_tool_traces_session ON agent_tool_traces (research_session_id);
      CREATE INDEX IF NOT EXISTS idx_agent_tool_traces_created ON agent_tool_traces (created_at);
    `,
  },
  {
    version: 73,
    sql: `
      ALTER TABLE ai_conversations ADD COLUMN imported_books TEXT;
    `,
  },
  {
    version: 74,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN node_kind TEXT NOT NULL DEFAULT 'claim';
    `,
  },
  {
    version: 75,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_materials (
        id                TEXT PRIMARY KEY,
        cluster_id        TEXT NOT NULL,
        content           TEXT NOT NULL,
        role              TEXT,
        source_message_id TEXT,
        origin            TEXT,
        order_index       REAL,
        created_at        INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_materials_cluster ON canvas_materials (cluster_id);
    `,
  },
  {
    version: 76,
    sql: `
      ALTER TABLE canvas_islands ADD COLUMN order_index REAL;
      ALTER TABLE canvas_islands ADD COLUMN kind TEXT NOT NULL DEFAULT 'chapter';
    `,
  },
  {
    version: 77,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_change_sets (
        id                 TEXT PRIMARY KEY,
        task_id            TEXT,
        topic_id           TEXT NOT NULL,
        status             TEXT NOT NULL,
        based_on_version   INTEGER NOT NULL DEFAULT 0,
        source_message_ids TEXT,
        summary_json       TEXT,
        created_at         INTEGER NOT NULL
      );

      CREATE TABLE IF NOT EXISTS canvas_change_ops (
        change_set_id       TEXT NOT NULL,
        seq                 INTEGER NOT NULL,
        op_type             TEXT NOT NULL,
        target_id           TEXT,
        payload_json        TEXT,
        risk                TEXT,
        reason              TEXT,
        status              TEXT NOT NULL,
        applied_result_json TEXT,
        PRIMARY KEY (change_set_id, seq)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_change_ops_set ON canvas_change_ops (change_set_id);
    `,
  },
  {
    version: 78,
    sql: `
      ALTER TABLE projects ADD COLUMN outline_version INTEGER NOT NULL DEFAULT 0;
    `,
  },
  {
    version: 79,
    sql: `
      ALTER TABLE ai_conversations ADD COLUMN outline_change TEXT;
    `,
  },
  {
    version: 81,
    sql: `
      ALTER TABLE canvas_materials ADD COLUMN block_json TEXT;
    `,
  },
  {
    // The article over the whole topic has an empty island, not NULL: the unique constraint would let NULLs repeat.
    version: 82,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_articles (
        id          TEXT PRIMARY KEY,
        topic_id    TEXT NOT NULL,
        island_id   TEXT NOT NULL DEFAULT '',
        title       TEXT NOT NULL DEFAULT '',
        content     TEXT NOT NULL DEFAULT '',
        status      TEXT NOT NULL DEFAULT 'generating',
        instruction TEXT NOT NULL DEFAULT '',
        created_at  INTEGER NOT NULL,
        updated_at  INTEGER NOT NULL,
        UNIQUE (topic_id, island_id)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_articles_topic ON canvas_articles (topic_id);
    `,
  },
  {
    version: 83,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_cards (
        id         TEXT PRIMARY KEY,
        scope_kind TEXT NOT NULL,
        scope_id   TEXT NOT NULL,
        x          REAL NOT NULL DEFAULT 0,
        y          REAL NOT NULL DEFAULT 0,
        title      TEXT NOT NULL DEFAULT '',
        doc_json   TEXT NOT NULL DEFAULT '',
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_cards_scope ON canvas_cards (scope_kind, scope_id);
    `,
  },
  {
    version: 84,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_components (
        id          TEXT PRIMARY KEY,
        name        TEXT NOT NULL,
        height      INTEGER NOT NULL DEFAULT 160,
        fields_json TEXT NOT NULL DEFAULT '[]',
        body        TEXT NOT NULL,
        source      TEXT NOT NULL,
        created_at  INTEGER NOT NULL
      );
    `,
  },
  {
    version: 85,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_templates (
        id         TEXT PRIMARY KEY,
        name       TEXT NOT NULL DEFAULT '',
        slot_model TEXT NOT NULL DEFAULT 'list',
        source     TEXT NOT NULL DEFAULT '',
        created_at INTEGER NOT NULL
      );
    `,
  },
  {
    version: 86,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_regions (
        id          TEXT PRIMARY KEY,
        scope_kind  TEXT NOT NULL,
        scope_id    TEXT NOT NULL,
        name        TEXT NOT NULL DEFAULT '',
        slot_model  TEXT NOT NULL DEFAULT 'list',
        source      TEXT NOT NULL DEFAULT '',
        x           REAL NOT NULL DEFAULT 0,
        y           REAL NOT NULL DEFAULT 0,
        params_json TEXT NOT NULL DEFAULT '{}',
        slots_json  TEXT NOT NULL DEFAULT '[]',
        rows        INTEGER NOT NULL DEFAULT 1,
        cols        INTEGER NOT NULL DEFAULT 1,
        created_at  INTEGER NOT NULL,
        updated_at  INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_regions_scope ON canvas_regions (scope_kind, scope_id);
    `,
  },
  {
    version: 88,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_card_media (
        id         TEXT PRIMARY KEY,
        card_id    TEXT NOT NULL,
        hash       TEXT NOT NULL,
        kind       TEXT NOT NULL,
        ext        TEXT NOT NULL,
        mime       TEXT NOT NULL DEFAULT '',
        file_name  TEXT NOT NULL DEFAULT '',
        size       INTEGER NOT NULL DEFAULT 0,
        created_at INTEGER NOT NULL
      );
      CREATE UNIQUE INDEX IF NOT EXISTS idx_canvas_card_media_dedup ON canvas_card_media (card_id, hash);
      CREATE INDEX IF NOT EXISTS idx_canvas_card_media_card ON canvas_card_media (card_id);
    `,
  },
  {
    version: 89,
    sql: `
      ALTER TABLE canvas_cards ADD COLUMN collapsed INTEGER NOT NULL DEFAULT 0;
    `,
  },
  {
    version: 90,
    sql: `
      CREATE TABLE IF NOT EXISTS outline_nodes (
        id               TEXT PRIMARY KEY,
        topic_id         TEXT NOT NULL,
        parent_id        TEXT NULL REFERENCES outline_nodes(id) ON DELETE CASCADE,
        kind             TEXT NOT NULL,
        position         INTEGER NOT NULL DEFAULT 0,
        text             TEXT NOT NULL DEFAULT '',
        body             TEXT NULL,
        confidence       TEXT NULL,
        attrs_json       TEXT NOT NULL DEFAULT '{}',
        source_kind      TEXT NULL,
        source_chunk_id  TEXT NULL,
        source_label     TEXT NOT NULL DEFAULT '',
        canvas_region_id TEXT NULL,
        canvas_card_id   TEXT NULL,
        created_at       INTEGER NOT NULL,
        updated_at       INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_outline_nodes_topic ON outline_nodes (topic_id);
      CREATE INDEX IF NOT EXISTS idx_outline_nodes_parent ON outline_nodes (parent_id);

      CREATE TABLE IF NOT EXISTS outline_links (
        id         TEXT PRIMARY KEY,
        topic_id   TEXT NOT NULL,
        a_node_id  TEXT NOT NULL REFERENCES outline_nodes(id) ON DELETE CASCADE,
        b_node_id  TEXT NOT NULL REFERENCES outline_nodes(id) ON DELETE CASCADE,
        kind       TEXT NOT NULL,
        note       TEXT NOT NULL DEFAULT '',
        created_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_outline_links_topic ON outline_links (topic_id);
      CREATE UNIQUE INDEX IF NOT EXISTS idx_outline_links_pair ON outline_links (a_node_id, b_node_id, kind);

      CREATE TABLE IF NOT EXISTS outline_versions (
        id            TEXT PRIMARY KEY,
        topic_id      TEXT NOT NULL,
        seq           INTEGER NOT NULL,
        note          TEXT NOT NULL DEFAULT '',
        author        TEXT NOT NULL,
        ops_json      TEXT NOT NULL DEFAULT '[]',
        snapshot_json TEXT NOT NULL,
        created_at    INTEGER NOT NULL
      );
      CREATE UNIQUE INDEX IF NOT EXISTS idx_outline_versions_seq ON outline_versions (topic_id, seq);
    `,
  },
]
