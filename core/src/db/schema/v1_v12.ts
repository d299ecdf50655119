// The library: its items, reading positions and excerpts, their text cut into searchable passages, and topics.

import type { Migration } from './migration.ts'

/**
 * Builds the library's SQLite schema as a list of steps in rising version order, each pairing a
 * number with the SQL that leads to it. Order matters, since later steps alter or refer to earlier
 * tables: 6 adds columns to the sentences of 5, and 7 drops what 2 and 3 created. CREATE and DROP
 * tolerate a repeat, but ADD COLUMN fails if the column exists, so 6, 9 and 10 cannot simply run
 * twice. Where foreign keys are enforced, deleting a book cascades to its dependent rows, while a
 * topic still referred to by a book, node or relation cannot be deleted.
 */
export const SCHEMA_V1_V12: readonly Migration[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE IF NOT EXISTS books (
        id          TEXT PRIMARY KEY,
        file_path   TEXT NOT NULL UNIQUE,
        title       TEXT NOT NULL,
        author      TEXT NOT NULL DEFAULT '',
        language    TEXT NOT NULL DEFAULT 'en',
        cover_data  TEXT,
        format      TEXT NOT NULL DEFAULT 'epub',
        total_chars INTEGER,
        toc         TEXT,
        created_at  INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS reading_progress (
        book_id          TEXT PRIMARY KEY REFERENCES books(id) ON DELETE CASCADE,
        cfi_position     TEXT,
        progress_percent REAL NOT NULL DEFAULT 0,
        current_chapter  TEXT,
        last_read_at     INTEGER
      );
      CREATE TABLE IF NOT EXISTS translations (
        id               TEXT PRIMARY KEY,
        book_id          TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        source_text      TEXT NOT NULL,
        target_text      TEXT NOT NULL,
        context_sentence TEXT,
        cfi_position     TEXT,
        highlight_type   TEXT NOT NULL DEFAULT 'translated',
        provider         TEXT,
        created_at       INTEGER NOT NULL,
        is_flashcard     INTEGER NOT NULL DEFAULT 0
      );
      CREATE TABLE IF NOT EXISTS settings (
        key   TEXT PRIMARY KEY,
        value TEXT NOT NULL
      );
    `,
  },
  {
    version: 2,
    sql: `
      CREATE TABLE IF NOT EXISTS mind_map_nodes (
        id           TEXT PRIMARY KEY,
        book_id      TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        parent_id    TEXT,
        label        TEXT NOT NULL,
        detail       TEXT,
        source_quote TEXT,
        cfi_hint     TEXT,
        node_type    TEXT NOT NULL,
        node_source  TEXT NOT NULL DEFAULT 'ai',
        chapter_ref  TEXT,
        is_locked    INTEGER NOT NULL DEFAULT 0,
        is_deleted   INTEGER NOT NULL DEFAULT 0,
        sort_order   INTEGER NOT NULL DEFAULT 0,
        position_x   REAL,
        position_y   REAL,
        created_at   INTEGER NOT NULL,
        updated_at   INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS mind_map_meta (
        book_id               TEXT PRIMARY KEY REFERENCES books(id) ON DELETE CASCADE,
        book_type             TEXT,
        root_locked           INTEGER NOT NULL DEFAULT 0,
        last_generated_at     INTEGER,
        generated_chapters    TEXT,
        update_interval_pages INTEGER NOT NULL DEFAULT 5,
        created_at            INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS mind_map_pending_batches (
        id           TEXT PRIMARY KEY,
        book_id      TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chapter_href TEXT NOT NULL,
        text_content TEXT NOT NULL,
        cfi_start    TEXT,
        cfi_end      TEXT,
        status       TEXT NOT NULL DEFAULT 'pending',
        retry_count  INTEGER NOT NULL DEFAULT 0,
        error_msg    TEXT,
        created_at   INTEGER NOT NULL,
        updated_at   INTEGER NOT NULL
      );
    `,
  },
  {
    version: 3,
    sql: `
      CREATE INDEX IF NOT EXISTS idx_mmn_book_deleted_sort ON mind_map_nodes (book_id, is_deleted, sort_order);
      CREATE INDEX IF NOT EXISTS idx_mmpb_book_status_created ON mind_map_pending_batches (book_id, status, created_at);
    `,
  },
  {
    // The key has moved to the system's key ring.
    version: 4,
    sql: `
      DELETE FROM settings WHERE key = 'deepseek_api_key';
    `,
  },
  {
    version: 5,
    sql: `
      CREATE TABLE IF NOT EXISTS sentences (
        id           TEXT PRIMARY KEY,
        book_id      TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chapter_href TEXT NOT NULL,
        ordinal      INTEGER NOT NULL,
        text         TEXT NOT NULL,
        cfi_range    TEXT NOT NULL,
        created_at   INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_sentences_book_chapter ON sentences (book_id, chapter_href, ordinal);

      CREATE TABLE IF NOT EXISTS mm_nodes (
        id          TEXT PRIMARY KEY,
        book_id     TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        parent_id   TEXT,
        label       TEXT NOT NULL,
        detail      TEXT,
        node_type   TEXT NOT NULL,
        node_source TEXT NOT NULL DEFAULT 'ai',
        chapter_ref TEXT,
        sort_order  INTEGER NOT NULL DEFAULT 0,
        is_locked   INTEGER NOT NULL DEFAULT 0,
        is_deleted  INTEGER NOT NULL DEFAULT 0,
        created_at  INTEGER NOT NULL,
        updated_at  INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_mm_nodes_book_deleted ON mm_nodes (book_id, is_deleted, sort_order);
      CREATE INDEX IF NOT EXISTS idx_mm_nodes_chapter ON mm_nodes (book_id, chapter_ref);

      CREATE TABLE IF NOT EXISTS node_sentences (
        node_id     TEXT NOT NULL REFERENCES mm_nodes(id) ON DELETE CASCADE,
        sentence_id TEXT NOT NULL REFERENCES sentences(id) ON DELETE CASCADE,
        seq         INTEGER NOT NULL DEFAULT 0,
        PRIMARY KEY (node_id, sentence_id)
      );
      CREATE INDEX IF NOT EXISTS idx_node_sentences_node ON node_sentences (node_id, seq);

      CREATE TABLE IF NOT EXISTS chapter_read_status (
        book_id        TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chapter_href   TEXT NOT NULL,
        read_seconds   INTEGER NOT NULL DEFAULT 0,
        is_read        INTEGER NOT NULL DEFAULT 0,
        last_active_at INTEGER NOT NULL,
        PRIMARY KEY (book_id, chapter_href)
      );
      CREATE INDEX IF NOT EXISTS idx_chapter_read_status_book ON chapter_read_status (book_id, is_read);

      CREATE TABLE IF NOT EXISTS mm_book_status (
        book_id         TEXT PRIMARY KEY REFERENCES books(id) ON DELETE CASCADE,
        phase1_done     INTEGER NOT NULL DEFAULT 0,
        phase2_done     INTEGER NOT NULL DEFAULT 0,
        phase2_progress TEXT,
        last_error      TEXT,
        created_at      INTEGER NOT NULL,
        updated_at      INTEGER NOT NULL
      );
    `,
  },
  {
    version: 6,
    sql: `
      CREATE TABLE IF NOT EXISTS chapter_chunks (
        id                TEXT PRIMARY KEY,
        book_id           TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chapter_href      TEXT NOT NULL,
        chapter_title     TEXT,
        char_count        INTEGER NOT NULL DEFAULT 0,
        cfi_start         TEXT,
        cfi_end           TEXT,
        summary_order     INTEGER NOT NULL DEFAULT 0,
        extraction_status TEXT NOT NULL DEFAULT 'pending',
        created_at        INTEGER NOT NULL,
        updated_at        INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_chapter_chunks_book ON chapter_chunks (book_id, chapter_href);
      CREATE INDEX IF NOT EXISTS idx_chapter_chunks_status ON chapter_chunks (book_id, extraction_status);

      CREATE TABLE IF NOT EXISTS paragraph_chunks (
        id               TEXT PRIMARY KEY,
        book_id          TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chapter_chunk_id TEXT NOT NULL REFERENCES chapter_chunks(id) ON DELETE CASCADE,
        text             TEXT NOT NULL,
        char_count       INTEGER NOT NULL DEFAULT 0,
        cfi_start        TEXT,
        cfi_end          TEXT,
        seq              INTEGER NOT NULL DEFAULT 0
      );
      CREATE INDEX IF NOT EXISTS idx_paragraph_chunks_chapter ON paragraph_chunks (chapter_chunk_id, seq);

      ALTER TABLE sentences ADD COLUMN chunk_id TEXT;
      ALTER TABLE sentences ADD COLUMN seq_in_chunk INTEGER;
      CREATE INDEX IF NOT EXISTS idx_sentences_chunk ON sentences (chunk_id, seq_in_chunk);
    `,
  },
  {
    version: 7,
    sql: `
      DROP INDEX IF EXISTS idx_mmn_book_deleted_sort;
      DROP INDEX IF EXISTS idx_mmpb_book_status_created;
      DROP TABLE IF EXISTS mind_map_pending_batches;
      DROP TABLE IF EXISTS mind_map_nodes;
      DROP TABLE IF EXISTS mind_map_meta;
    `,
  },
  {
    // The book is repeated beside each vector so that a search within one book needs no join.
    version: 8,
    sql: `
      CREATE TABLE IF NOT EXISTS chunk_embeddings (
        chunk_id   TEXT PRIMARY KEY REFERENCES paragraph_chunks(id) ON DELETE CASCADE,
        book_id    TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        embedding  BLOB NOT NULL,
        dim        INTEGER NOT NULL,
        model      TEXT NOT NULL,
        created_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_chunk_embeddings_book ON chunk_embeddings (book_id);
    `,
  },
  {
    version: 9,
    sql: `
      ALTER TABLE mm_book_status ADD COLUMN embedding_status TEXT DEFAULT 'pending';
      ALTER TABLE mm_book_status ADD COLUMN embedding_model TEXT;
    `,
  },
  {
    version: 10,
    sql: `
      CREATE TABLE IF NOT EXISTS topics (
        id         TEXT PRIMARY KEY,
        name       TEXT NOT NULL UNIQUE,
        summary    TEXT,
        created_at INTEGER NOT NULL,
        updated_at INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS content_raw (
        book_id  TEXT PRIMARY KEY REFERENCES books(id) ON DELETE CASCADE,
        raw_text TEXT NOT NULL
      );

      ALTER TABLE books ADD COLUMN source_url TEXT;
      ALTER TABLE books ADD COLUMN tags TEXT NOT NULL DEFAULT '[]';
      ALTER TABLE books ADD COLUMN topic_id TEXT REFERENCES topics(id);
      ALTER TABLE books ADD COLUMN ai_summary TEXT;
      ALTER TABLE mm_book_status ADD COLUMN lightweight_ai_done INTEGER NOT NULL DEFAULT 0;
      ALTER TABLE mm_book_status ADD COLUMN kg_done INTEGER NOT NULL DEFAULT 0;
      ALTER TABLE mm_book_status ADD COLUMN kg_progress TEXT NOT NULL DEFAULT '{}';

      CREATE INDEX IF NOT EXISTS idx_books_format ON books (format);
      CREATE INDEX IF NOT EXISTS idx_books_topic_id ON books (topic_id);
      CREATE INDEX IF NOT EXISTS idx_topics_name ON topics (name);
    `,
  },
  {
    version: 11,
    sql: `
      CREATE TABLE IF NOT EXISTS kg_nodes (
        id           TEXT PRIMARY KEY,
        topic_id     TEXT NOT NULL REFERENCES topics(id),
        name         TEXT NOT NULL,
        type         TEXT NOT NULL CHECK (type IN ('concept', 'claim', 'evidence', 'action', 'theme')),
        summary      TEXT NOT NULL DEFAULT '',
        confidence   REAL NOT NULL DEFAULT 1.0,
        created_by   TEXT NOT NULL DEFAULT 'ai',
        is_confirmed INTEGER NOT NULL DEFAULT 0,
        is_deleted   INTEGER NOT NULL DEFAULT 0,
        created_at   INTEGER NOT NULL,
        updated_at   INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS kg_node_sources (
        node_id  TEXT NOT NULL REFERENCES kg_nodes(id) ON DELETE CASCADE,
        book_id  TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        chunk_id TEXT REFERENCES paragraph_chunks(id) ON DELETE SET NULL,
        excerpt  TEXT,
        PRIMARY KEY (node_id, book_id)
      );
      CREATE TABLE IF NOT EXISTS kg_relations (
        id           TEXT PRIMARY KEY,
        topic_id     TEXT NOT NULL REFERENCES topics(id),
        from_node_id TEXT NOT NULL REFERENCES kg_nodes(id),
        to_node_id   TEXT NOT NULL REFERENCES kg_nodes(id),
        type         TEXT NOT NULL CHECK (type IN ('contains', 'supports', 'similar', 'tension', 'applies_to')),
        explanation  TEXT NOT NULL DEFAULT '',
        confidence   REAL NOT NULL DEFAULT 1.0,
        created_by   TEXT NOT NULL DEFAULT 'ai',
        is_confirmed INTEGER NOT NULL DEFAULT 0,
        is_deleted   INTEGER NOT NULL DEFAULT 0,
        created_at   INTEGER NOT NULL,
        updated_at   INTEGER NOT NULL
      );
      CREATE TABLE IF NOT EXISTS kg_relation_sources (
        relation_id TEXT NOT NULL REFERENCES kg_relations(id) ON DELETE CASCADE,
        book_id     TEXT NOT NULL REFERENCES books(id) ON DELETE CASCADE,
        PRIMARY KEY (relation_id, book_id)
      );
      CREATE INDEX IF NOT EXISTS idx_kg_nodes_topic ON kg_nodes (topic_id, type) WHERE is_deleted = 0;
      CREATE INDEX IF NOT EXISTS idx_kg_relations_from ON kg_relations (from_node_id) WHERE is_deleted = 0;
      CREATE INDEX IF NOT EXISTS idx_kg_relations_to ON kg_relations (to_node_id) WHERE is_deleted = 0;
      CREATE INDEX IF NOT EXISTS idx_kg_node_src_book ON kg_node_sources (book_id);
    `,
  },
  {
    version: 12,
    sql: `
      CREATE TABLE IF NOT EXISTS kg_node_embeddings (
        node_id    TEXT PRIMARY KEY REFERENCES kg_nodes(id) ON DELETE CASCADE,
        embedding  BLOB NOT NULL,
        dim        INTEGER NOT NULL,
        model      TEXT NOT NULL DEFAULT 'BAAI/bge-m3',
        created_at INTEGER NOT NULL
      );
      CREATE INDEX IF NOT EXISTS idx_kg_node_emb_node ON kg_node_embeddings (node_id);
    `,
  },
]
