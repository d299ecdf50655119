// The research canvas gains islands, which group top-level clusters, and its clusters become cards.

import type { Migration } from './migration.ts'

export const V36_TO_V49: readonly Migration[] = [
  {
    version: 36,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_islands (
        id              TEXT PRIMARY KEY,
        book_id         TEXT,
        project_id      TEXT,
        title           TEXT NOT NULL DEFAULT '',
        position_x      REAL NOT NULL DEFAULT 0,
        position_y      REAL NOT NULL DEFAULT 0,
        position_locked INTEGER NOT NULL DEFAULT 0,
        created_at      INTEGER NOT NULL,
        CHECK ((book_id IS NOT NULL) + (project_id IS NOT NULL) = 1)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_islands_book ON canvas_islands (book_id);
      CREATE INDEX IF NOT EXISTS idx_canvas_islands_project ON canvas_islands (project_id);
      ALTER TABLE canvas_clusters ADD COLUMN island_id TEXT;
      CREATE INDEX IF NOT EXISTS idx_canvas_clusters_island ON canvas_clusters (island_id);
    `,
  },
  {
    version: 37,
    sql: `
      ALTER TABLE canvas_islands ADD COLUMN title_locked INTEGER NOT NULL DEFAULT 0;
    `,
  },
  {
    version: 38,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN headline TEXT;
      ALTER TABLE canvas_clusters ADD COLUMN archetype TEXT;
      ALTER TABLE canvas_nodes ADD COLUMN slot TEXT;
      ALTER TABLE canvas_nodes ADD COLUMN order_index INTEGER;
    `,
  },
  {
    version: 39,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN card_expanded INTEGER NOT NULL DEFAULT 0;
    `,
  },
  // Version 40 belonged to a discarded development build. The number stays unused.
  {
    version: 41,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN loop_note TEXT;
    `,
  },
  {
    version: 42,
    sql: `
      CREATE TABLE IF NOT EXISTS cluster_embeddings (
        cluster_id TEXT PRIMARY KEY,
        embedding  BLOB NOT NULL,
        dim        INTEGER NOT NULL,
        model      TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        FOREIGN KEY (cluster_id) REFERENCES canvas_clusters(id) ON DELETE CASCADE
      );
      ALTER TABLE canvas_clusters ADD COLUMN user_edited INTEGER NOT NULL DEFAULT 0;
      ALTER TABLE canvas_clusters ADD COLUMN sort_key REAL;
    `,
  },
  {
    version: 43,
    sql: `
      CREATE TABLE IF NOT EXISTS cluster_merged_sources (
        cluster_id TEXT NOT NULL,
        message_id TEXT NOT NULL,
        created_at INTEGER NOT NULL,
        PRIMARY KEY (cluster_id, message_id)
      );
      CREATE INDEX IF NOT EXISTS idx_cluster_merged_sources_msg ON cluster_merged_sources (message_id);
    `,
  },
  {
    version: 44,
    sql: `
      DELETE FROM canvas_node_sources WHERE book_id IS NOT NULL AND book_id NOT IN (SELECT id FROM books);
      DELETE FROM cluster_merged_sources WHERE cluster_id NOT IN (SELECT id FROM canvas_clusters);
    `,
  },
  {
    // Imports without a title of their own have the beginning of the text as their title. The first line with a word in
    // it becomes the title: blank lines before it are removed first. The characters are tab, return, space and two
    // wider spaces.
    version: 45,
    sql: `
      UPDATE books
      SET title = ltrim(title, char(10, 9, 13, 32, 160, 12288))
      WHERE instr(ltrim(title, char(9, 13, 32, 160, 12288)), char(10)) = 1;
      UPDATE books
      SET title = trim(
        CASE WHEN instr(title, char(10)) > 0 THEN substr(title, 1, instr(title, char(10)) - 1) ELSE title END
      )
      WHERE instr(title, char(10)) > 0 OR length(title) > 120;
    `,
  },
  {
    // Islands of five or more clusters open with their trees folded. The plus sign keeps the engine to the index on the
    // parent: otherwise it builds one of its own for every cluster, which takes 20 seconds on 20,000.
    version: 46,
    sql: `
      ALTER TABLE canvas_clusters ADD COLUMN collapsed INTEGER NOT NULL DEFAULT 0;
      WITH RECURSIVE
        cluster_descendants (cluster_id, island_id) AS (
          SELECT id, island_id
          FROM canvas_clusters
          WHERE parent_cluster_id IS NULL AND is_deleted = 0 AND island_id IS NOT NULL
          UNION ALL
          SELECT child.id, parent.island_id
          FROM cluster_descendants AS parent
          JOIN canvas_clusters AS child ON child.parent_cluster_id = parent.cluster_id
          WHERE +child.is_deleted = 0
        ),
        big_islands AS (
          SELECT island_id FROM cluster_descendants GROUP BY island_id HAVING count(*) > 4
        )
      UPDATE canvas_clusters
      SET collapsed = 1
      WHERE parent_cluster_id IS NULL
        AND is_deleted = 0
        AND island_id IN (SELECT island_id FROM big_islands)
        AND EXISTS (
          SELECT 1
          FROM canvas_clusters AS child
          WHERE child.parent_cluster_id = canvas_clusters.id AND child.is_deleted = 0
        );
    `,
  },
  {
    version: 47,
    sql: `
      CREATE TABLE chat_evidence (
        conversation_book_id TEXT NOT NULL,
        e_id                 INTEGER NOT NULL,
        chunk_id             TEXT NOT NULL,
        source_index         INTEGER NOT NULL,
        quote                TEXT NOT NULL,
        supports             TEXT NOT NULL,
        evidence_book_id     TEXT,
        book_title           TEXT,
        chapter_title        TEXT,
        cfi_start            TEXT NOT NULL DEFAULT '',
        cfi_end              TEXT NOT NULL DEFAULT '',
        created_at           INTEGER NOT NULL,
        PRIMARY KEY (conversation_book_id, e_id)
      );
      CREATE TABLE chat_evidence_conflicts (
        conversation_book_id TEXT NOT NULL,
        a                    INTEGER NOT NULL,
        b                    INTEGER NOT NULL,
        note                 TEXT,
        PRIMARY KEY (conversation_book_id, a, b)
      );
      CREATE INDEX idx_chat_evidence_conv ON chat_evidence (conversation_book_id, e_id);
    `,
  },
  {
    // Every free node gets a card and an island of its own, where the user sees it now. Of a node's places on several
    // canvases the engine reads x and y from the row with the smallest scope_kind, that of the book.
    version: 48,
    sql: `
      CREATE TEMP TABLE _free_wrap AS
      SELECT
        node.id AS node_id,
        node.book_id,
        node.project_id,
        node.label,
        node.created_at,
        COALESCE(place.x, node.position_x) AS pos_x,
        COALESCE(place.y, node.position_y) AS pos_y,
        lower(hex(randomblob(16))) AS cid,
        lower(hex(randomblob(16))) AS iid
      FROM canvas_nodes AS node
      LEFT JOIN (
        SELECT target_id, x, y, min(scope_kind) FROM canvas_layout WHERE target_kind = 'node' GROUP BY target_id
      ) AS place ON place.target_id = node.id
      WHERE node.cluster_id IS NULL AND node.is_deleted = 0 AND node.node_type <> 'content';

      INSERT INTO canvas_islands (
        id, book_id, project_id, title, position_x, position_y, position_locked, created_at, title_locked
      )
      SELECT
        iid, book_id, project_id, COALESCE(NULLIF(trim(label), ''), '未命名'), pos_x, pos_y, 0, created_at, 0
      FROM _free_wrap;

      INSERT INTO canvas_clusters (
        id, book_id, project_id, title, archetype, cluster_source, island_id,
        position_x, position_y, position_locked, created_at
      )
      SELECT
        cid, book_id, project_id, NULLIF(trim(label), ''), 'card', 'user', iid,
        0, 0, 0, created_at
      FROM _free_wrap;

      UPDATE canvas_nodes
      SET cluster_id = free.cid, order_index = 0, position_x = 0, position_y = 0, position_locked = 0
      FROM _free_wrap AS free
      WHERE canvas_nodes.id = free.node_id;

      DROP TABLE _free_wrap;
    `,
  },
  {
    version: 49,
    sql: `
      UPDATE canvas_clusters SET island_id = NULL WHERE parent_cluster_id IS NOT NULL AND island_id IS NOT NULL;
    `,
  },
]
