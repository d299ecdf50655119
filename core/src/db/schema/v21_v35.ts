// One live project for each topic, what of a book a project shows, transcripts, and the sources of canvas nodes.

import type { Migration } from './migration.ts'

/**
 * SQL text, not a number: the engine works it out when a migration runs, so rows carry the time of
 * the upgrade. strftime gives whole seconds as text, hence the cast, and the product is in
 * milliseconds with 000 as its last three digits: second 1700000000 becomes 1700000000000.
 */
const NOW_MS = "CAST(strftime('%s', 'now') AS INTEGER) * 1000"

/** Each project that version 21 dissolves, with the one that its topic keeps. */
const MERGED_PROJECTS = `(
        SELECT dissolved.id AS dissolved_id, kept.id AS kept_id
        FROM projects AS dissolved JOIN projects AS kept USING (source_topic_id)
        WHERE dissolved.is_deleted = 1 AND kept.is_deleted = 0
      )`

export const SCHEMA_V21_V35: readonly Migration[] = [
  {
    // Earlier versions let a topic have two projects. The first project, which the topic opened, takes over what the
    // others hold. Where two rows clash, the row of the first project counts, and the other stays with the dissolved
    // project.
    version: 21,
    sql: `
      ALTER TABLE projects ADD COLUMN is_deleted INTEGER NOT NULL DEFAULT 0;

      UPDATE projects SET is_deleted = 1
      WHERE source_topic_id IS NOT NULL
        AND rowid NOT IN (SELECT min(rowid) FROM projects GROUP BY source_topic_id);

      UPDATE canvas_clusters SET project_id = kept_id FROM ${MERGED_PROJECTS} WHERE project_id = dissolved_id;
      UPDATE canvas_nodes SET project_id = kept_id FROM ${MERGED_PROJECTS} WHERE project_id = dissolved_id;
      UPDATE canvas_edges SET project_id = kept_id FROM ${MERGED_PROJECTS} WHERE project_id = dissolved_id;
      UPDATE OR IGNORE project_books SET project_id = kept_id FROM ${MERGED_PROJECTS} WHERE project_id = dissolved_id;
      UPDATE OR IGNORE project_node_overrides SET project_id = kept_id FROM ${MERGED_PROJECTS} WHERE project_id = dissolved_id;
      UPDATE OR IGNORE canvas_layout SET scope_id = kept_id FROM ${MERGED_PROJECTS}
      WHERE scope_kind = 'project' AND scope_id = dissolved_id;

      CREATE UNIQUE INDEX idx_projects_topic_live ON projects (source_topic_id)
      WHERE source_topic_id IS NOT NULL AND is_deleted = 0;
    `,
  },
  {
    // Topics were only assigned by the user before this version.
    version: 22,
    sql: `
      ALTER TABLE topics ADD COLUMN source TEXT NOT NULL DEFAULT 'ai';
      ALTER TABLE books ADD COLUMN topic_source TEXT NOT NULL DEFAULT 'ai';
      UPDATE topics SET source = 'user';
      UPDATE books SET topic_source = 'user' WHERE topic_id IS NOT NULL;
    `,
  },
  {
    // Projects still show what they showed before: everything of their member books.
    version: 23,
    sql: `
      CREATE TABLE IF NOT EXISTS project_node_inclusions (
        project_id  TEXT NOT NULL,
        book_id     TEXT NOT NULL,
        target_kind TEXT NOT NULL,
        target_id   TEXT NOT NULL,
        added_at    INTEGER NOT NULL,
        PRIMARY KEY (project_id, target_kind, target_id)
      );
      CREATE INDEX IF NOT EXISTS idx_pni_project ON project_node_inclusions (project_id);

      INSERT OR IGNORE INTO project_node_inclusions (project_id, book_id, target_kind, target_id, added_at)
      SELECT member.project_id, node.book_id, 'node', node.id, ${NOW_MS}
      FROM project_books AS member JOIN canvas_nodes AS node USING (book_id)
      WHERE node.is_deleted = 0;
      INSERT OR IGNORE INTO project_node_inclusions (project_id, book_id, target_kind, target_id, added_at)
      SELECT member.project_id, cluster.book_id, 'cluster', cluster.id, ${NOW_MS}
      FROM project_books AS member JOIN canvas_clusters AS cluster USING (book_id)
      WHERE cluster.is_deleted = 0;
    `,
  },
  {
    version: 24,
    sql: `
      ALTER TABLE canvas_nodes ADD COLUMN node_type TEXT NOT NULL DEFAULT 'concept';
      ALTER TABLE canvas_nodes ADD COLUMN content_book_id TEXT;
      CREATE INDEX IF NOT EXISTS idx_canvas_nodes_content_book ON canvas_nodes (content_book_id);
    `,
  },
  {
    version: 25,
    sql: `
      DROP INDEX IF EXISTS idx_node_sentences_node;
      DROP TABLE IF EXISTS node_sentences;
      DROP INDEX IF EXISTS idx_mm_nodes_book_deleted;
      DROP INDEX IF EXISTS idx_mm_nodes_chapter;
      DROP TABLE IF EXISTS mm_nodes;
    `,
  },
  {
    // Each run of the extraction makes one cluster, whose id names the batch.
    version: 26,
    sql: `
      ALTER TABLE canvas_nodes ADD COLUMN birth_batch_id TEXT;
      ALTER TABLE canvas_nodes ADD COLUMN merge_group_id TEXT;
      ALTER TABLE canvas_nodes ADD COLUMN merge_is_primary INTEGER NOT NULL DEFAULT 0;
      UPDATE canvas_nodes SET birth_batch_id = cluster_id;
      CREATE INDEX IF NOT EXISTS idx_canvas_nodes_merge_group ON canvas_nodes (merge_group_id);
      CREATE INDEX IF NOT EXISTS idx_canvas_nodes_birth_batch ON canvas_nodes (birth_batch_id);
    `,
  },
  {
    version: 27,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_merge_suggestions (
        id               TEXT PRIMARY KEY,
        book_id          TEXT,
        project_id       TEXT,
        existing_node_id TEXT NOT NULL,
        new_node_id      TEXT NOT NULL,
        verdict          TEXT NOT NULL,
        action           TEXT NOT NULL,
        status           TEXT NOT NULL DEFAULT 'pending',
        merge_group_id   TEXT,
        dup_blocks       TEXT,
        created_at       INTEGER NOT NULL,
        CHECK ((book_id IS NOT NULL) + (project_id IS NOT NULL) = 1)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_merge_sugg_book ON canvas_merge_suggestions (book_id, status);
    `,
  },
  {
    version: 28,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN source_book_id TEXT;
      UPDATE canvas_clusters
      SET source_book_id = (SELECT book_id FROM ai_conversations WHERE id = source_message_id)
      WHERE source_book_id IS NULL AND source_message_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS idx_canvas_clusters_source_book ON canvas_clusters (source_book_id);
    `,
  },
  {
    version: 29,
    sql: `
      ALTER TABLE books ADD COLUMN media_path TEXT;
      CREATE TABLE IF NOT EXISTS transcript_segments (
        book_id    TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        idx        INTEGER NOT NULL,
        start_ms   INTEGER NOT NULL,
        end_ms     INTEGER NOT NULL,
        text       TEXT NOT NULL,
        clean_text TEXT,
        paragraph  INTEGER,
        PRIMARY KEY (book_id, idx)
      );
      CREATE INDEX IF NOT EXISTS idx_transcript_segments_book ON transcript_segments (book_id);
    `,
  },
  {
    // Everything that was extracted from one book moves from the project to that book, where every project with the
    // book can show it. The project keeps its own coordinates. A second run finds nothing left to move.
    version: 30,
    sql: `
      BEGIN;
      CREATE TABLE IF NOT EXISTS project_included_books (
        project_id TEXT NOT NULL,
        book_id    TEXT NOT NULL,
        added_at   INTEGER NOT NULL,
        PRIMARY KEY (project_id, book_id)
      );
      CREATE INDEX IF NOT EXISTS idx_pib_project ON project_included_books (project_id);

      CREATE TEMP TABLE _mig_cluster AS
      SELECT id AS cluster_id, project_id AS old_project_id, source_book_id AS book_id
      FROM canvas_clusters
      WHERE is_deleted = 0 AND project_id IS NOT NULL AND source_book_id IN (SELECT id FROM books);

      CREATE TEMP TABLE _mig_node AS
      SELECT node.id AS node_id, moving.book_id, moving.old_project_id
      FROM canvas_nodes AS node JOIN _mig_cluster AS moving USING (cluster_id)
      WHERE node.is_deleted = 0 AND node.project_id IS NOT NULL AND node.node_type = 'concept';

      CREATE TEMP TABLE _mig_edge AS
      SELECT edge.id AS edge_id, source.book_id
      FROM canvas_edges AS edge
      JOIN _mig_node AS source ON source.node_id = edge.source_node_id
      JOIN _mig_node AS target ON target.node_id = edge.target_node_id AND target.book_id = source.book_id
      WHERE edge.is_deleted = 0 AND edge.project_id IS NOT NULL;

      INSERT OR REPLACE INTO canvas_layout (scope_kind, scope_id, target_kind, target_id, x, y, locked)
      SELECT 'book', moving.book_id, 'cluster', target_id, x, y, locked
      FROM canvas_layout JOIN _mig_cluster AS moving ON old_project_id = scope_id AND cluster_id = target_id
      WHERE scope_kind = 'project' AND target_kind = 'cluster';
      INSERT OR REPLACE INTO canvas_layout (scope_kind, scope_id, target_kind, target_id, x, y, locked)
      SELECT 'book', moving.book_id, 'node', target_id, x, y, locked
      FROM canvas_layout JOIN _mig_node AS moving ON old_project_id = scope_id AND node_id = target_id
      WHERE scope_kind = 'project' AND target_kind = 'node';

      UPDATE canvas_clusters SET book_id = moving.book_id, project_id = NULL
      FROM _mig_cluster AS moving WHERE id = cluster_id;
      UPDATE canvas_nodes SET book_id = moving.book_id, project_id = NULL
      FROM _mig_node AS moving WHERE id = node_id;
      UPDATE canvas_edges SET book_id = moving.book_id, project_id = NULL
      FROM _mig_edge AS moving WHERE id = edge_id;

      INSERT OR IGNORE INTO project_included_books (project_id, book_id, added_at)
      SELECT project_id, book_id, ${NOW_MS} FROM project_books;

      DROP TABLE _mig_cluster;
      DROP TABLE _mig_node;
      DROP TABLE _mig_edge;
      COMMIT;
    `,
  },
  {
    version: 31,
    sql: `
      ALTER TABLE canvas_edges ADD COLUMN source_handle TEXT;
      ALTER TABLE canvas_edges ADD COLUMN target_handle TEXT;
    `,
  },
  {
    version: 32,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_node_sources (
        node_id    TEXT NOT NULL,
        book_id    TEXT NOT NULL,
        quote      TEXT NOT NULL DEFAULT '',
        cfi        TEXT,
        seq        INTEGER NOT NULL DEFAULT 0,
        created_at INTEGER NOT NULL,
        PRIMARY KEY (node_id, seq)
      );
      CREATE INDEX IF NOT EXISTS idx_cns_node ON canvas_node_sources (node_id, seq);
      CREATE INDEX IF NOT EXISTS idx_cns_book ON canvas_node_sources (book_id);
    `,
  },
  {
    version: 33,
    sql: `
      ALTER TABLE transcript_segments ADD COLUMN speaker_id INTEGER;
    `,
  },
  {
    version: 34,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN parent_cluster_id TEXT;
      CREATE INDEX IF NOT EXISTS idx_canvas_clusters_parent ON canvas_clusters (parent_cluster_id);
    `,
  },
  {
    version: 35,
    sql: `
      PRAGMA foreign_keys = OFF;
      BEGIN;
      DROP TABLE IF EXISTS kg_node_embeddings;
      DROP TABLE IF EXISTS kg_node_sources;
      DROP TABLE IF EXISTS kg_relation_sources;
      DROP TABLE IF EXISTS kg_relations;
      DROP TABLE IF EXISTS kg_nodes;
      DROP TABLE IF EXISTS book_kg_edges;
      DROP TABLE IF EXISTS book_kg_nodes;
      DROP TABLE IF EXISTS book_kg_meta;
      UPDATE schema_version SET version = 35;
      COMMIT;
      PRAGMA foreign_keys = ON;
    `,
  },
]
