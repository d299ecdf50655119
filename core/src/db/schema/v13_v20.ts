// The research canvas with its clusters, nodes and edges, and the projects that gather several books on one canvas.

import type { Migration } from './migration.ts'

/**
 * Plain columns are added in place, but new constraints need a rebuild: rename the table, create
 * it anew, copy, drop the old one. In v20, foreign keys go off before BEGIN, since the engine
 * ignores that switch inside a transaction. The version is stored before COMMIT, so it changes
 * together with the tables. The indexes come after the drops, because renamed tables keep their
 * indexes and some names are used again. The CHECK adds two truth values: a copied row with only a
 * book gives 1 + 0 = 1 and passes, while both owners give 2 and none gives 0.
 */
export const SCHEMA_V13_V20: readonly Migration[] = [
  {
    version: 13,
    sql: `
      CREATE TABLE IF NOT EXISTS book_kg_nodes (
        id                   TEXT PRIMARY KEY,
        book_id              TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        name                 TEXT NOT NULL,
        type                 TEXT NOT NULL CHECK (type IN ('entity', 'concept', 'event', 'claim')),
        description          TEXT,
        chapter_ref          TEXT,
        confidence           REAL NOT NULL DEFAULT 0.5,
        cross_para_potential TEXT NOT NULL DEFAULT 'low' CHECK (cross_para_potential IN ('high', 'low')),
        occurrence_count     INTEGER NOT NULL DEFAULT 1,
        argument_strength    REAL NOT NULL DEFAULT 0,
        is_deleted           INTEGER NOT NULL DEFAULT 0,
        created_at           INTEGER NOT NULL,
        updated_at           INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_book_kg_nodes_book ON book_kg_nodes (book_id, is_deleted);
      CREATE INDEX IF NOT EXISTS idx_book_kg_nodes_type ON book_kg_nodes (book_id, type) WHERE is_deleted = 0;

      CREATE TABLE IF NOT EXISTS book_kg_edges (
        id                TEXT PRIMARY KEY,
        book_id           TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        source_node_id    TEXT NOT NULL REFERENCES book_kg_nodes(id) ON DELETE CASCADE,
        target_node_id    TEXT NOT NULL REFERENCES book_kg_nodes(id) ON DELETE CASCADE,
        rel_type          TEXT NOT NULL CHECK (rel_type IN ('属于', '支撑', '论述', '导致', '对立')),
        confidence        REAL NOT NULL DEFAULT 0.5,
        segment_id        TEXT,
        chapter_href      TEXT,
        char_offset_start INTEGER,
        char_offset_end   INTEGER,
        text_excerpt      TEXT,
        cfi               TEXT,
        created_at        INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_book_kg_edges_book ON book_kg_edges (book_id);
      CREATE INDEX IF NOT EXISTS idx_book_kg_edges_source ON book_kg_edges (source_node_id);
      CREATE INDEX IF NOT EXISTS idx_book_kg_edges_target ON book_kg_edges (target_node_id);

      CREATE TABLE IF NOT EXISTS book_kg_meta (
        book_id            TEXT PRIMARY KEY REFERENCES books(id) ON DELETE CASCADE,
        status             TEXT NOT NULL DEFAULT 'pending' CHECK (status IN ('pending', 'processing', 'done', 'error')),
        phase1_done        INTEGER NOT NULL DEFAULT 0,
        phase2_done        INTEGER NOT NULL DEFAULT 0,
        total_segments     INTEGER NOT NULL DEFAULT 0,
        processed_segments INTEGER NOT NULL DEFAULT 0,
        layout_type        TEXT,
        root_node_id       TEXT,
        layout_json        TEXT,
        error_msg          TEXT,
        started_at         INTEGER,
        completed_at       INTEGER,
        created_at         INTEGER NOT NULL,
        updated_at         INTEGER NOT NULL
      );
    `,
  },
  {
    version: 14,
    sql: `
      CREATE TABLE IF NOT EXISTS ai_conversations (
        id         TEXT PRIMARY KEY,
        book_id    TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        role       TEXT NOT NULL CHECK (role IN ('user', 'assistant')),
        content    TEXT NOT NULL,
        created_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_ai_conv_book ON ai_conversations (book_id, created_at);
    `,
  },
  {
    version: 15,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_clusters (
        id                TEXT PRIMARY KEY,
        book_id           TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        source_message_id TEXT,
        source_quote      TEXT,
        position_x        REAL NOT NULL DEFAULT 0,
        position_y        REAL NOT NULL DEFAULT 0,
        position_locked   INTEGER NOT NULL DEFAULT 0,
        created_at        INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_clusters_book ON canvas_clusters (book_id);

      CREATE TABLE IF NOT EXISTS canvas_nodes (
        id              TEXT PRIMARY KEY,
        book_id         TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        cluster_id      TEXT REFERENCES canvas_clusters(id) ON DELETE CASCADE,
        label           TEXT NOT NULL,
        position_x      REAL NOT NULL DEFAULT 0,
        position_y      REAL NOT NULL DEFAULT 0,
        position_locked INTEGER NOT NULL DEFAULT 0,
        created_at      INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_nodes_book ON canvas_nodes (book_id);
      CREATE INDEX IF NOT EXISTS idx_canvas_nodes_cluster ON canvas_nodes (cluster_id);

      CREATE TABLE IF NOT EXISTS canvas_edges (
        id                 TEXT PRIMARY KEY,
        book_id            TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        source_node_id     TEXT NOT NULL REFERENCES canvas_nodes(id) ON DELETE CASCADE,
        target_node_id     TEXT NOT NULL REFERENCES canvas_nodes(id) ON DELETE CASCADE,
        relationship_label TEXT,
        relationship_type  TEXT,
        evidence_quote     TEXT,
        edge_source        TEXT NOT NULL DEFAULT 'batch',
        created_at         INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_edges_book ON canvas_edges (book_id);
    `,
  },
  {
    version: 16,
    sql: `
      CREATE TABLE IF NOT EXISTS daily_reading_stats (
        day            TEXT PRIMARY KEY,
        active_seconds INTEGER NOT NULL DEFAULT 0,
        updated_at     INTEGER NOT NULL
      );
    `,
  },
  {
    version: 17,
    sql: `
      ALTER TABLE canvas_nodes ADD COLUMN detail_json TEXT;
    `,
  },
  {
    version: 18,
    sql: `
      ALTER TABLE ai_conversations ADD COLUMN citations TEXT;
    `,
  },
  {
    // Edges may end at clusters from now on, so they lose the reference to nodes. The copy runs with foreign keys
    // enforced and leaves out edges whose book is gone: one of them would stop every start, and no canvas shows them.
    version: 19,
    sql: `
      ALTER TABLE canvas_nodes ADD COLUMN node_source TEXT NOT NULL DEFAULT 'ai';
      ALTER TABLE canvas_clusters ADD COLUMN title TEXT;
      ALTER TABLE canvas_clusters ADD COLUMN cluster_source TEXT NOT NULL DEFAULT 'ai';

      ALTER TABLE canvas_edges RENAME TO canvas_edges_old;
      CREATE TABLE canvas_edges (
        id                 TEXT PRIMARY KEY,
        book_id            TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        source_node_id     TEXT NOT NULL,
        target_node_id     TEXT NOT NULL,
        source_kind        TEXT NOT NULL DEFAULT 'node',
        target_kind        TEXT NOT NULL DEFAULT 'node',
        relationship_label TEXT,
        relationship_type  TEXT,
        evidence_quote     TEXT,
        edge_source        TEXT NOT NULL DEFAULT 'batch',
        created_at         INTEGER NOT NULL
      );
      INSERT INTO canvas_edges (
        id, book_id, source_node_id, target_node_id,
        relationship_label, relationship_type, evidence_quote, edge_source, created_at
      )
      SELECT
        id, book_id, source_node_id, target_node_id,
        relationship_label, relationship_type, evidence_quote, edge_source, created_at
      FROM canvas_edges_old
      WHERE book_id IN (SELECT id FROM books);
      DROP TABLE canvas_edges_old;
      CREATE INDEX IF NOT EXISTS idx_canvas_edges_book ON canvas_edges (book_id);
    `,
  },
  {
    // A canvas row belongs to a book or to a project and outlives its book. Renaming a table carries references to it
    // along, so clusters take their old name before the new nodes refer to them.
    version: 20,
    sql: `
      PRAGMA foreign_keys = OFF;
      BEGIN;
      ALTER TABLE canvas_clusters RENAME TO canvas_clusters_old;
      ALTER TABLE canvas_nodes RENAME TO canvas_nodes_old;
      ALTER TABLE canvas_edges RENAME TO canvas_edges_old;

      CREATE TABLE canvas_clusters (
        id                TEXT PRIMARY KEY,
        book_id           TEXT,
        project_id        TEXT,
        source_message_id TEXT,
        source_quote      TEXT,
        title             TEXT,
        cluster_source    TEXT NOT NULL DEFAULT 'ai',
        position_x        REAL NOT NULL DEFAULT 0,
        position_y        REAL NOT NULL DEFAULT 0,
        position_locked   INTEGER NOT NULL DEFAULT 0,
        is_deleted        INTEGER NOT NULL DEFAULT 0,
        created_at        INTEGER NOT NULL,
        CHECK ((book_id IS NOT NULL) + (project_id IS NOT NULL) = 1)
      );
      INSERT INTO canvas_clusters (
        id, book_id, source_message_id, source_quote, title, cluster_source,
        position_x, position_y, position_locked, created_at
      )
      SELECT
        id, book_id, source_message_id, source_quote, title, cluster_source,
        position_x, position_y, position_locked, created_at
      FROM canvas_clusters_old;

      CREATE TABLE canvas_nodes (
        id                   TEXT PRIMARY KEY,
        book_id              TEXT,
        project_id           TEXT,
        cluster_id           TEXT REFERENCES canvas_clusters(id) ON DELETE CASCADE,
        label                TEXT NOT NULL,
        detail_json          TEXT,
        node_source          TEXT NOT NULL DEFAULT 'ai',
        position_x           REAL NOT NULL DEFAULT 0,
        position_y           REAL NOT NULL DEFAULT 0,
        position_locked      INTEGER NOT NULL DEFAULT 0,
        is_deleted           INTEGER NOT NULL DEFAULT 0,
        derived_from_node_id TEXT,
        created_at           INTEGER NOT NULL,
        CHECK ((book_id IS NOT NULL) + (project_id IS NOT NULL) = 1)
      );
      INSERT INTO canvas_nodes (
        id, book_id, cluster_id, label, detail_json, node_source,
        position_x, position_y, position_locked, created_at
      )
      SELECT
        id, book_id, cluster_id, label, detail_json, node_source,
        position_x, position_y, position_locked, created_at
      FROM canvas_nodes_old;

      CREATE TABLE canvas_edges (
        id                 TEXT PRIMARY KEY,
        book_id            TEXT,
        project_id         TEXT,
        source_node_id     TEXT NOT NULL,
        target_node_id     TEXT NOT NULL,
        source_kind        TEXT NOT NULL DEFAULT 'node',
        target_kind        TEXT NOT NULL DEFAULT 'node',
        relationship_label TEXT,
        relationship_type  TEXT,
        evidence_quote     TEXT,
        edge_source        TEXT NOT NULL DEFAULT 'batch',
        is_deleted         INTEGER NOT NULL DEFAULT 0,
        created_at         INTEGER NOT NULL,
        CHECK ((book_id IS NOT NULL) + (project_id IS NOT NULL) = 1)
      );
      INSERT INTO canvas_edges (
        id, book_id, source_node_id, target_node_id, source_kind, target_kind,
        relationship_label, relationship_type, evidence_quote, edge_source, created_at
      )
      SELECT
        id, book_id, source_node_id, target_node_id, source_kind, target_kind,
        relationship_label, relationship_type, evidence_quote, edge_source, created_at
      FROM canvas_edges_old;

      DROP TABLE canvas_clusters_old;
      DROP TABLE canvas_nodes_old;
      DROP TABLE canvas_edges_old;

      CREATE TABLE projects (
        id              TEXT PRIMARY KEY,
        name            TEXT NOT NULL,
        source_topic_id TEXT,
        created_at      INTEGER NOT NULL,
        updated_at      INTEGER NOT NULL
      );
      CREATE TABLE project_books (
        project_id TEXT NOT NULL,
        book_id    TEXT NOT NULL,
        added_at   INTEGER NOT NULL,
        PRIMARY KEY (project_id, book_id)
      );
      CREATE TABLE canvas_layout (
        scope_kind  TEXT NOT NULL,
        scope_id    TEXT NOT NULL,
        target_kind TEXT NOT NULL,
        target_id   TEXT NOT NULL,
        x           REAL NOT NULL,
        y           REAL NOT NULL,
        locked      INTEGER NOT NULL DEFAULT 0,
        PRIMARY KEY (scope_kind, scope_id, target_kind, target_id)
      );
      CREATE TABLE project_node_overrides (
        project_id          TEXT NOT NULL,
        original_node_id    TEXT NOT NULL,
        kind                TEXT NOT NULL,
        replacement_node_id TEXT,
        created_at          INTEGER NOT NULL,
        PRIMARY KEY (project_id, original_node_id)
      );
      CREATE TABLE synthesis_sources (
        synth_node_id TEXT NOT NULL,
        book_id       TEXT NOT NULL,
        PRIMARY KEY (synth_node_id, book_id)
      );

      CREATE INDEX idx_canvas_nodes_book_live ON canvas_nodes (book_id, is_deleted);
      CREATE INDEX idx_canvas_nodes_project ON canvas_nodes (project_id);
      CREATE INDEX idx_canvas_nodes_cluster ON canvas_nodes (cluster_id);
      CREATE INDEX idx_canvas_clusters_book ON canvas_clusters (book_id);
      CREATE INDEX idx_canvas_clusters_project ON canvas_clusters (project_id);
      CREATE INDEX idx_canvas_edges_book ON canvas_edges (book_id);
      CREATE INDEX idx_canvas_edges_project ON canvas_edges (project_id);
      CREATE INDEX idx_project_books_book ON project_books (book_id);
      CREATE INDEX idx_synthesis_sources_book ON synthesis_sources (book_id);

      UPDATE schema_version SET version = 20;
      COMMIT;
      PRAGMA foreign_keys = ON;
    `,
  },
]
