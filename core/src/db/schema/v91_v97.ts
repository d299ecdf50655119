// How a topic's outline was laid out on its canvas, and the library of styles, templates and components for it.
// Nothing in the program uses these tables any more; libraries that hold rows in them keep them.

import type { Migration } from './migration.ts'

/**
 * Ties regions, cards and blocks on a canvas to outline nodes through bindings, and keeps a lock
 * and the last AI value for each aspect of them. The bindings' closing CHECK fixes each type's
 * shape: regions and cards name exactly one node, and only blocks carry a plan key and content
 * mode. Version 92 deletes bindings first and aspects last, because an aspect survives only while
 * its binding does; a block naming ["n1","n2"] stays if n2 still exists. Version 95 rebuilds the
 * aspects table since SQLite cannot alter a CHECK in place, and recreates the index that dropping
 * the old table removed.
 */
export const V91_TO_V97: readonly Migration[] = [
  {
    version: 91,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_presentations (
        topic_id        TEXT PRIMARY KEY,
        version         INTEGER NOT NULL DEFAULT 0 CHECK (version >= 0),
        last_plan_id    TEXT NULL,
        last_plan_hash  TEXT NULL,
        outline_version INTEGER NOT NULL CHECK (outline_version >= 1),
        last_note       TEXT NOT NULL,
        catalog_version INTEGER NOT NULL CHECK (catalog_version >= 1),
        updated_at      INTEGER NOT NULL CHECK (updated_at >= 0)
      );

      CREATE TABLE IF NOT EXISTS canvas_presentation_bindings (
        topic_id              TEXT NOT NULL,
        entity_type           TEXT NOT NULL CHECK (entity_type IN ('region', 'card', 'block')),
        entity_id             TEXT NOT NULL,
        parent_entity_id      TEXT NULL,
        outline_node_ids_json TEXT NOT NULL DEFAULT '[]'
          CHECK (json_valid(outline_node_ids_json) AND json_type(outline_node_ids_json) = 'array'),
        plan_block_key        TEXT NULL,
        content_mode          TEXT NULL
          CHECK (content_mode IS NULL OR content_mode IN ('auto', 'overridden', 'suppressed', 'detached')),
        last_outline_version  INTEGER NOT NULL CHECK (last_outline_version >= 1),
        created_at            INTEGER NOT NULL CHECK (created_at >= 0),
        updated_at            INTEGER NOT NULL CHECK (updated_at >= 0),
        PRIMARY KEY (entity_type, entity_id),
        CHECK (
          (entity_type = 'region' AND parent_entity_id IS NULL AND plan_block_key IS NULL AND content_mode IS NULL
            AND json_array_length(outline_node_ids_json) = 1)
          OR (entity_type = 'card' AND parent_entity_id IS NOT NULL AND plan_block_key IS NULL
            AND content_mode IS NULL AND json_array_length(outline_node_ids_json) = 1)
          OR (entity_type = 'block' AND parent_entity_id IS NOT NULL AND plan_block_key IS NOT NULL
            AND content_mode IS NOT NULL)
        )
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_presentation_bindings_topic ON canvas_presentation_bindings (topic_id);
      CREATE UNIQUE INDEX IF NOT EXISTS idx_canvas_presentation_bindings_block_key
        ON canvas_presentation_bindings (topic_id, parent_entity_id, plan_block_key) WHERE entity_type = 'block';

      CREATE TABLE IF NOT EXISTS canvas_presentation_aspects (
        entity_type        TEXT NOT NULL CHECK (entity_type IN ('region', 'card', 'block')),
        entity_id          TEXT NOT NULL,
        aspect             TEXT NOT NULL
          CHECK (aspect IN ('title', 'layout', 'presentation', 'content', 'component_data', 'lifecycle')),
        locked             INTEGER NOT NULL DEFAULT 0 CHECK (locked IN (0, 1)),
        last_ai_hash       TEXT NULL,
        last_ai_value_json TEXT NULL CHECK (last_ai_value_json IS NULL OR json_valid(last_ai_value_json)),
        updated_at         INTEGER NOT NULL CHECK (updated_at >= 0),
        PRIMARY KEY (entity_type, entity_id, aspect)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_presentation_aspects_entity
        ON canvas_presentation_aspects (entity_type, entity_id);
    `,
  },
  {
    // Rewriting a whole outline left behind what pointed at its old nodes. Each step builds on the one before.
    version: 92,
    sql: `
      DELETE FROM canvas_presentation_bindings
      WHERE json_array_length(outline_node_ids_json) > 0
        AND NOT EXISTS (
          SELECT 1
          FROM json_each(canvas_presentation_bindings.outline_node_ids_json) AS named
          JOIN outline_nodes ON outline_nodes.id = named.value
        );
      DELETE FROM canvas_presentation_bindings
      WHERE (entity_type = 'region' AND entity_id NOT IN (SELECT id FROM canvas_regions))
        OR (entity_type = 'card' AND entity_id NOT IN (SELECT id FROM canvas_cards))
        OR (entity_type = 'block' AND parent_entity_id NOT IN (SELECT id FROM canvas_cards));
      DELETE FROM canvas_presentation_bindings
      WHERE entity_type = 'block'
        AND NOT EXISTS (
          SELECT 1
          FROM canvas_presentation_bindings AS card
          WHERE card.entity_type = 'card' AND card.entity_id = canvas_presentation_bindings.parent_entity_id
        );
      DELETE FROM canvas_presentation_aspects
      WHERE NOT EXISTS (
        SELECT 1
        FROM canvas_presentation_bindings AS binding
        WHERE binding.entity_type = canvas_presentation_aspects.entity_type
          AND binding.entity_id = canvas_presentation_aspects.entity_id
      );
    `,
  },
  {
    version: 93,
    sql: `
      CREATE TABLE IF NOT EXISTS canvas_style_presets (
        id          TEXT NOT NULL,
        version     INTEGER NOT NULL CHECK (version >= 1),
        name        TEXT NOT NULL,
        description TEXT NOT NULL DEFAULT '',
        tokens_json TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(tokens_json) AND json_type(tokens_json) = 'object'),
        origin      TEXT NOT NULL DEFAULT 'user' CHECK (origin IN ('builtin', 'user')),
        status      TEXT NOT NULL DEFAULT 'published' CHECK (status IN ('published', 'retired')),
        created_at  INTEGER NOT NULL CHECK (created_at >= 0),
        PRIMARY KEY (id, version)
      );

      CREATE TABLE IF NOT EXISTS canvas_asset_drafts (
        draft_id        TEXT PRIMARY KEY,
        asset_kind      TEXT NOT NULL CHECK (asset_kind IN ('style_preset', 'template', 'component')),
        asset_id        TEXT NOT NULL,
        payload_json    TEXT NOT NULL CHECK (json_valid(payload_json)),
        content_hash    TEXT NOT NULL,
        status          TEXT NOT NULL
          CHECK (status IN ('draft', 'validated', 'previewed', 'needs_user_review', 'published', 'rejected')),
        validation_json TEXT NULL CHECK (validation_json IS NULL OR json_valid(validation_json)),
        approval_token  TEXT NULL,
        created_at      INTEGER NOT NULL CHECK (created_at >= 0),
        updated_at      INTEGER NOT NULL CHECK (updated_at >= 0)
      );
      CREATE INDEX IF NOT EXISTS idx_canvas_asset_drafts_asset ON canvas_asset_drafts (asset_kind, asset_id);
    `,
  },
  {
    version: 94,
    sql: `
      ALTER TABLE canvas_presentations ADD COLUMN canvas_style_json TEXT NULL;
      ALTER TABLE canvas_presentation_bindings ADD COLUMN style_ref_json TEXT NULL;
    `,
  },
  {
    // The constraints now accept the whole canvas and its style. The new table is filled before the old one goes, and
    // only then takes its name: renaming the old one aside would take along whatever refers to it.
    version: 95,
    sql: `
      DROP TABLE IF EXISTS canvas_presentation_aspects_v95;
      CREATE TABLE canvas_presentation_aspects_v95 (
        entity_type        TEXT NOT NULL CHECK (entity_type IN ('canvas', 'region', 'card', 'block')),
        entity_id          TEXT NOT NULL,
        aspect             TEXT NOT NULL
          CHECK (aspect IN ('title', 'layout', 'presentation', 'content', 'component_data', 'style', 'lifecycle')),
        locked             INTEGER NOT NULL DEFAULT 0 CHECK (locked IN (0, 1)),
        last_ai_hash       TEXT NULL,
        last_ai_value_json TEXT NULL CHECK (last_ai_value_json IS NULL OR json_valid(last_ai_value_json)),
        updated_at         INTEGER NOT NULL CHECK (updated_at >= 0),
        PRIMARY KEY (entity_type, entity_id, aspect)
      );
      INSERT INTO canvas_presentation_aspects_v95
        (entity_type, entity_id, aspect, locked, last_ai_hash, last_ai_value_json, updated_at)
      SELECT entity_type, entity_id, aspect, locked, last_ai_hash, last_ai_value_json, updated_at
      FROM canvas_presentation_aspects;
      DROP TABLE canvas_presentation_aspects;
      ALTER TABLE canvas_presentation_aspects_v95 RENAME TO canvas_presentation_aspects;
      CREATE INDEX IF NOT EXISTS idx_canvas_presentation_aspects_entity
        ON canvas_presentation_aspects (entity_type, entity_id);
    `,
  },
  {
    version: 96,
    sql: `
      ALTER TABLE canvas_components ADD COLUMN version INTEGER NOT NULL DEFAULT 1;
      ALTER TABLE canvas_components ADD COLUMN origin TEXT NOT NULL DEFAULT 'user';
      ALTER TABLE canvas_templates ADD COLUMN version INTEGER NOT NULL DEFAULT 1;
      ALTER TABLE canvas_templates ADD COLUMN origin TEXT NOT NULL DEFAULT 'user';
    `,
  },
  {
    version: 97,
    sql: `
      ALTER TABLE canvas_components ADD COLUMN status TEXT NOT NULL DEFAULT 'published';
      ALTER TABLE canvas_templates ADD COLUMN status TEXT NOT NULL DEFAULT 'published';
    `,
  },
]
