// The page state of the wiki, the feeds and the marker of unread books come in, the former assistant goes out.

import type { Migration } from './migration.ts'

/** Feeds of the built-in directory that have moved. The directory must list each under exactly its new address. */
export const MOVED_FEEDS = [
  { from: 'https://openai.com/blog/rss.xml', to: 'https://openai.com/news/rss.xml' },
  { from: 'https://www.deepmind.com/blog/rss.xml', to: 'https://deepmind.google/blog/rss.xml' },
] as const

export const V98_TO_V107: readonly Migration[] = [
  {
    // The root is part of the key because two wiki folders can hold the same relative path.
    version: 98,
    sql: `
      CREATE TABLE IF NOT EXISTS wiki_page_state (
        root            TEXT NOT NULL,
        rel             TEXT NOT NULL,
        last_seen_hash  TEXT NOT NULL,
        edited_by_user  INTEGER NOT NULL DEFAULT 0,
        edited_by_ai    INTEGER NOT NULL DEFAULT 0,
        review_snapshot TEXT NULL,
        reviewed_at     INTEGER NULL,
        updated_at      INTEGER NOT NULL,
        PRIMARY KEY (root, rel)
      );
    `,
  },
  {
    // Foreign keys are enforced here: every table goes before those that it refers to.
    version: 99,
    sql: `
      DROP TABLE IF EXISTS agent_search_candidates;
      DROP TABLE IF EXISTS agent_search_attempts;
      DROP TABLE IF EXISTS agent_research_transcript;
      DROP TABLE IF EXISTS agent_research_state;
      DROP TABLE IF EXISTS agent_evidence;
      DROP TABLE IF EXISTS agent_tool_traces;
      DROP TABLE IF EXISTS agent_research_sessions;
      DROP TABLE IF EXISTS agent_messages;
      DROP TABLE IF EXISTS agent_rolling_summaries;
      DROP TABLE IF EXISTS agent_tasks;
      DROP TABLE IF EXISTS agent_operations;
      DROP TABLE IF EXISTS agent_pending_decisions;
      DROP TABLE IF EXISTS agent_terminal_states;
      DROP TABLE IF EXISTS agent_conversations;
      DROP TABLE IF EXISTS chat_evidence_conflicts;
      DROP TABLE IF EXISTS chat_evidence;
      DROP TABLE IF EXISTS ai_conversations;
    `,
  },
  {
    version: 100,
    sql: `
      ALTER TABLE books ADD COLUMN first_opened_at INTEGER;
    `,
  },
  {
    // Books from before the marker count as opened. This is a version of its own, so that version 100 can be replayed.
    version: 101,
    sql: `
      UPDATE books SET first_opened_at = created_at WHERE first_opened_at IS NULL;
    `,
  },
  {
    version: 102,
    sql: `
      CREATE TABLE IF NOT EXISTS feeds (
        id              TEXT PRIMARY KEY,
        title           TEXT NOT NULL,
        url             TEXT NOT NULL UNIQUE,
        site_url        TEXT,
        icon_data_url   TEXT,
        interval_min    INTEGER NOT NULL DEFAULT 60,
        enabled         INTEGER NOT NULL DEFAULT 1,
        etag            TEXT,
        last_modified   TEXT,
        last_fetched_at INTEGER,
        last_error      TEXT,
        fail_count      INTEGER NOT NULL DEFAULT 0,
        created_at      INTEGER NOT NULL
      );

      CREATE TABLE IF NOT EXISTS feed_items (
        id            TEXT PRIMARY KEY,
        feed_id       TEXT NOT NULL REFERENCES feeds(id) ON DELETE CASCADE,
        guid          TEXT NOT NULL,
        title         TEXT NOT NULL,
        link          TEXT,
        summary       TEXT,
        content_html  TEXT,
        published_at  INTEGER,
        fetched_at    INTEGER NOT NULL,
        status        TEXT NOT NULL DEFAULT 'unseen',
        saved_book_id TEXT,
        UNIQUE (feed_id, guid)
      );
      CREATE INDEX IF NOT EXISTS idx_feed_items_status_fetched ON feed_items (status, fetched_at);
      CREATE INDEX IF NOT EXISTS idx_feed_items_feed ON feed_items (feed_id, published_at DESC);
    `,
  },
  {
    version: 103,
    sql: `
      ALTER TABLE books ADD COLUMN feed_id TEXT;
    `,
  },
  {
    version: 104,
    sql: `
      CREATE TABLE IF NOT EXISTS feed_folders (
        id         TEXT PRIMARY KEY,
        name       TEXT NOT NULL,
        sort_order INTEGER NOT NULL,
        created_at INTEGER NOT NULL
      );
    `,
  },
  {
    version: 105,
    sql: `
      ALTER TABLE feeds ADD COLUMN folder_id TEXT;
    `,
  },
  { version: 106, sql: MOVED_FEEDS.map(({ from, to }) => moveFeed(from, to)).join('\n') },
  {
    // Items from before the upgrade are not shown as new.
    version: 107,
    sql: `
      UPDATE feed_items SET status = 'seen' WHERE status = 'unseen';
    `,
  },
]

/** Resets the fetch state, as for a new feed. If the user follows both addresses, both feeds stay. */
function moveFeed(from: string, to: string): string {
  return `
    UPDATE feeds
    SET url = '${to}', etag = NULL, last_modified = NULL, last_fetched_at = NULL, last_error = NULL, fail_count = 0
    WHERE url = '${from}' AND NOT EXISTS (SELECT 1 FROM feeds WHERE url = '${to}');
  `
}
