// Every table of the newest schema. A test compares this list with a migrated database.
// The runner's own `schema_version` and the tables that the full-text index keeps for itself are not listed.

export interface LiveTable {
  /** The columns in their order, declared in SQL's words. If several columns form the key, each is marked. */
  readonly columns: Readonly<Record<string, string>>
  /** The indexes with their columns. The engine's own are listed only if they keep several columns unique together. */
  readonly indexes?: readonly string[]
}

// biome-ignore format: with several columns a line, a table fits on a glance
export const LIVE_TABLES = {
  books: {
    columns: {
      id: 'TEXT PRIMARY KEY', file_path: 'TEXT NOT NULL UNIQUE', title: 'TEXT NOT NULL',
      author: "TEXT NOT NULL DEFAULT ''", language: "TEXT NOT NULL DEFAULT 'en'", cover_data: 'TEXT',
      format: "TEXT NOT NULL DEFAULT 'epub'", total_chars: 'INTEGER', toc: 'TEXT', created_at: 'INTEGER NOT NULL',
      source_url: 'TEXT', tags: "TEXT NOT NULL DEFAULT '[]'", topic_id: 'TEXT REFERENCES topics', ai_summary: 'TEXT',
      topic_source: "TEXT NOT NULL DEFAULT 'ai'", media_path: 'TEXT', first_opened_at: 'INTEGER', feed_id: 'TEXT',
    },
    indexes: ['idx_books_format (format)', 'idx_books_topic_id (topic_id)'],
  },
  reading_progress: {
    columns: {
      book_id: 'TEXT PRIMARY KEY REFERENCES books ON DELETE CASCADE', cfi_position: 'TEXT',
      progress_percent: 'REAL NOT NULL DEFAULT 0', current_chapter: 'TEXT', last_read_at: 'INTEGER',
    },
  },
  translations: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT NOT NULL REFERENCES books ON DELETE CASCADE',
      source_text: 'TEXT NOT NULL', target_text: 'TEXT NOT NULL', context_sentence: 'TEXT', cfi_position: 'TEXT',
      highlight_type: "TEXT NOT NULL DEFAULT 'translated'", provider: 'TEXT', created_at: 'INTEGER NOT NULL',
      is_flashcard: 'INTEGER NOT NULL DEFAULT 0',
    },
  },
  settings: {
    columns: { key: 'TEXT PRIMARY KEY', value: 'TEXT NOT NULL' },
  },
  sentences: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT NOT NULL REFERENCES books ON DELETE CASCADE',
      chapter_href: 'TEXT NOT NULL', ordinal: 'INTEGER NOT NULL', text: 'TEXT NOT NULL', cfi_range: 'TEXT NOT NULL',
      created_at: 'INTEGER NOT NULL', chunk_id: 'TEXT', seq_in_chunk: 'INTEGER',
    },
    indexes: [
      'idx_sentences_book_chapter (book_id, chapter_href, ordinal)',
      'idx_sentences_chunk (chunk_id, seq_in_chunk)',
    ],
  },
  chapter_read_status: {
    columns: {
      book_id: 'TEXT NOT NULL PRIMARY KEY REFERENCES books ON DELETE CASCADE',
      chapter_href: 'TEXT NOT NULL PRIMARY KEY', read_seconds: 'INTEGER NOT NULL DEFAULT 0',
      is_read: 'INTEGER NOT NULL DEFAULT 0', last_active_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_chapter_read_status_book (book_id, is_read)'],
  },
  mm_book_status: {
    columns: {
      book_id: 'TEXT PRIMARY KEY REFERENCES books ON DELETE CASCADE', phase1_done: 'INTEGER NOT NULL DEFAULT 0',
      phase2_done: 'INTEGER NOT NULL DEFAULT 0', phase2_progress: 'TEXT', last_error: 'TEXT',
      created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL', embedding_status: "TEXT DEFAULT 'pending'",
      embedding_model: 'TEXT', lightweight_ai_done: 'INTEGER NOT NULL DEFAULT 0',
      kg_done: 'INTEGER NOT NULL DEFAULT 0', kg_progress: "TEXT NOT NULL DEFAULT '{}'",
      language_backfilled: 'INTEGER NOT NULL DEFAULT 0',
    },
  },
  chapter_chunks: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT NOT NULL REFERENCES books ON DELETE CASCADE',
      chapter_href: 'TEXT NOT NULL', chapter_title: 'TEXT', char_count: 'INTEGER NOT NULL DEFAULT 0',
      cfi_start: 'TEXT', cfi_end: 'TEXT', summary_order: 'INTEGER NOT NULL DEFAULT 0',
      extraction_status: "TEXT NOT NULL DEFAULT 'pending'", created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL',
    },
    indexes: [
      'idx_chapter_chunks_book (book_id, chapter_href)',
      'idx_chapter_chunks_status (book_id, extraction_status)',
    ],
  },
  paragraph_chunks: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT NOT NULL REFERENCES books ON DELETE CASCADE',
      chapter_chunk_id: 'TEXT NOT NULL REFERENCES chapter_chunks ON DELETE CASCADE', text: 'TEXT NOT NULL',
      char_count: 'INTEGER NOT NULL DEFAULT 0', cfi_start: 'TEXT', cfi_end: 'TEXT', seq: 'INTEGER NOT NULL DEFAULT 0',
      context_text: 'TEXT', struct_group_id: 'TEXT',
    },
    indexes: ['idx_paragraph_chunks_chapter (chapter_chunk_id, seq)'],
  },
  chunk_embeddings: {
    columns: {
      chunk_id: 'TEXT PRIMARY KEY REFERENCES paragraph_chunks ON DELETE CASCADE',
      book_id: 'TEXT NOT NULL REFERENCES books ON DELETE CASCADE', embedding: 'BLOB NOT NULL', dim: 'INTEGER NOT NULL',
      model: 'TEXT NOT NULL', created_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_chunk_embeddings_book (book_id)'],
  },
  topics: {
    columns: {
      id: 'TEXT PRIMARY KEY', name: 'TEXT NOT NULL UNIQUE', summary: 'TEXT', created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL', source: "TEXT NOT NULL DEFAULT 'ai'",
    },
    indexes: ['idx_topics_name (name)'],
  },
  content_raw: {
    columns: { book_id: 'TEXT PRIMARY KEY REFERENCES books ON DELETE CASCADE', raw_text: 'TEXT NOT NULL' },
  },
  daily_reading_stats: {
    columns: { day: 'TEXT PRIMARY KEY', active_seconds: 'INTEGER NOT NULL DEFAULT 0', updated_at: 'INTEGER NOT NULL' },
  },
  transcript_segments: {
    columns: {
      book_id: 'TEXT NOT NULL PRIMARY KEY REFERENCES books ON DELETE CASCADE', idx: 'INTEGER NOT NULL PRIMARY KEY',
      start_ms: 'INTEGER NOT NULL', end_ms: 'INTEGER NOT NULL', text: 'TEXT NOT NULL', clean_text: 'TEXT',
      paragraph: 'INTEGER', speaker_id: 'INTEGER',
    },
    indexes: ['idx_transcript_segments_book (book_id)'],
  },
  // The full-text index: only `tokens` is searched, the ids lead back to the passage.
  chunk_fts: {
    columns: { tokens: '', chunk_id: '', book_id: '' },
  },
  wiki_page_state: {
    columns: {
      root: 'TEXT NOT NULL PRIMARY KEY', rel: 'TEXT NOT NULL PRIMARY KEY', last_seen_hash: 'TEXT NOT NULL',
      edited_by_user: 'INTEGER NOT NULL DEFAULT 0', edited_by_ai: 'INTEGER NOT NULL DEFAULT 0',
      review_snapshot: 'TEXT', reviewed_at: 'INTEGER', updated_at: 'INTEGER NOT NULL',
    },
  },
  feeds: {
    columns: {
      id: 'TEXT PRIMARY KEY', title: 'TEXT NOT NULL', url: 'TEXT NOT NULL UNIQUE', site_url: 'TEXT',
      icon_data_url: 'TEXT', interval_min: 'INTEGER NOT NULL DEFAULT 60', enabled: 'INTEGER NOT NULL DEFAULT 1',
      etag: 'TEXT', last_modified: 'TEXT', last_fetched_at: 'INTEGER', last_error: 'TEXT',
      fail_count: 'INTEGER NOT NULL DEFAULT 0', created_at: 'INTEGER NOT NULL', folder_id: 'TEXT',
    },
  },
  feed_items: {
    columns: {
      id: 'TEXT PRIMARY KEY', feed_id: 'TEXT NOT NULL REFERENCES feeds ON DELETE CASCADE', guid: 'TEXT NOT NULL',
      title: 'TEXT NOT NULL', link: 'TEXT', summary: 'TEXT', content_html: 'TEXT', published_at: 'INTEGER',
      fetched_at: 'INTEGER NOT NULL', status: "TEXT NOT NULL DEFAULT 'unseen'", saved_book_id: 'TEXT',
    },
    indexes: [
      'UNIQUE (feed_id, guid)',
      'idx_feed_items_status_fetched (status, fetched_at)',
      'idx_feed_items_feed (feed_id, published_at DESC)',
    ],
  },
  feed_folders: {
    columns: {
      id: 'TEXT PRIMARY KEY', name: 'TEXT NOT NULL', sort_order: 'INTEGER NOT NULL', created_at: 'INTEGER NOT NULL',
    },
  },

  // Only kept for the rows of earlier releases; deleting or moving an item or a topic tidies up in some of them.
  canvas_clusters: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT', project_id: 'TEXT', source_message_id: 'TEXT', source_quote: 'TEXT',
      title: 'TEXT', cluster_source: "TEXT NOT NULL DEFAULT 'ai'", position_x: 'REAL NOT NULL DEFAULT 0',
      position_y: 'REAL NOT NULL DEFAULT 0', position_locked: 'INTEGER NOT NULL DEFAULT 0',
      is_deleted: 'INTEGER NOT NULL DEFAULT 0', created_at: 'INTEGER NOT NULL', source_book_id: 'TEXT',
      parent_cluster_id: 'TEXT', island_id: 'TEXT', headline: 'TEXT', archetype: 'TEXT',
      card_expanded: 'INTEGER NOT NULL DEFAULT 0', loop_note: 'TEXT', user_edited: 'INTEGER NOT NULL DEFAULT 0',
      sort_key: 'REAL', collapsed: 'INTEGER NOT NULL DEFAULT 0', outline_json: 'TEXT',
      node_kind: "TEXT NOT NULL DEFAULT 'claim'",
    },
    indexes: [
      'idx_canvas_clusters_book (book_id)',
      'idx_canvas_clusters_project (project_id)',
      'idx_canvas_clusters_source_book (source_book_id)',
      'idx_canvas_clusters_parent (parent_cluster_id)',
      'idx_canvas_clusters_island (island_id)',
    ],
  },
  canvas_nodes: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT', project_id: 'TEXT',
      cluster_id: 'TEXT REFERENCES canvas_clusters ON DELETE CASCADE', label: 'TEXT NOT NULL', detail_json: 'TEXT',
      node_source: "TEXT NOT NULL DEFAULT 'ai'", position_x: 'REAL NOT NULL DEFAULT 0',
      position_y: 'REAL NOT NULL DEFAULT 0', position_locked: 'INTEGER NOT NULL DEFAULT 0',
      is_deleted: 'INTEGER NOT NULL DEFAULT 0', derived_from_node_id: 'TEXT', created_at: 'INTEGER NOT NULL',
      node_type: "TEXT NOT NULL DEFAULT 'concept'", content_book_id: 'TEXT', birth_batch_id: 'TEXT',
      merge_group_id: 'TEXT', merge_is_primary: 'INTEGER NOT NULL DEFAULT 0', slot: 'TEXT', order_index: 'INTEGER',
    },
    indexes: [
      'idx_canvas_nodes_book_live (book_id, is_deleted)',
      'idx_canvas_nodes_project (project_id)',
      'idx_canvas_nodes_cluster (cluster_id)',
      'idx_canvas_nodes_content_book (content_book_id)',
      'idx_canvas_nodes_merge_group (merge_group_id)',
      'idx_canvas_nodes_birth_batch (birth_batch_id)',
    ],
  },
  canvas_edges: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT', project_id: 'TEXT', source_node_id: 'TEXT NOT NULL',
      target_node_id: 'TEXT NOT NULL', source_kind: "TEXT NOT NULL DEFAULT 'node'",
      target_kind: "TEXT NOT NULL DEFAULT 'node'", relationship_label: 'TEXT', relationship_type: 'TEXT',
      evidence_quote: 'TEXT', edge_source: "TEXT NOT NULL DEFAULT 'batch'", is_deleted: 'INTEGER NOT NULL DEFAULT 0',
      created_at: 'INTEGER NOT NULL', source_handle: 'TEXT', target_handle: 'TEXT',
    },
    indexes: ['idx_canvas_edges_book (book_id)', 'idx_canvas_edges_project (project_id)'],
  },
  projects: {
    columns: {
      id: 'TEXT PRIMARY KEY', name: 'TEXT NOT NULL', source_topic_id: 'TEXT', created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL', is_deleted: 'INTEGER NOT NULL DEFAULT 0',
      outline_version: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexes: ['UNIQUE idx_projects_topic_live (source_topic_id) WHERE source_topic_id IS NOT NULL AND is_deleted = 0'],
  },
  project_books: {
    columns: {
      project_id: 'TEXT NOT NULL PRIMARY KEY', book_id: 'TEXT NOT NULL PRIMARY KEY', added_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_project_books_book (book_id)'],
  },
  canvas_layout: {
    columns: {
      scope_kind: 'TEXT NOT NULL PRIMARY KEY', scope_id: 'TEXT NOT NULL PRIMARY KEY',
      target_kind: 'TEXT NOT NULL PRIMARY KEY', target_id: 'TEXT NOT NULL PRIMARY KEY', x: 'REAL NOT NULL',
      y: 'REAL NOT NULL', locked: 'INTEGER NOT NULL DEFAULT 0',
    },
  },
  project_node_overrides: {
    columns: {
      project_id: 'TEXT NOT NULL PRIMARY KEY', original_node_id: 'TEXT NOT NULL PRIMARY KEY', kind: 'TEXT NOT NULL',
      replacement_node_id: 'TEXT', created_at: 'INTEGER NOT NULL',
    },
  },
  synthesis_sources: {
    columns: { synth_node_id: 'TEXT NOT NULL PRIMARY KEY', book_id: 'TEXT NOT NULL PRIMARY KEY' },
    indexes: ['idx_synthesis_sources_book (book_id)'],
  },
  project_node_inclusions: {
    columns: {
      project_id: 'TEXT NOT NULL PRIMARY KEY', book_id: 'TEXT NOT NULL', target_kind: 'TEXT NOT NULL PRIMARY KEY',
      target_id: 'TEXT NOT NULL PRIMARY KEY', added_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_pni_project (project_id)'],
  },
  canvas_merge_suggestions: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT', project_id: 'TEXT', existing_node_id: 'TEXT NOT NULL',
      new_node_id: 'TEXT NOT NULL', verdict: 'TEXT NOT NULL', action: 'TEXT NOT NULL',
      status: "TEXT NOT NULL DEFAULT 'pending'", merge_group_id: 'TEXT', dup_blocks: 'TEXT',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_canvas_merge_sugg_book (book_id, status)'],
  },
  project_included_books: {
    columns: {
      project_id: 'TEXT NOT NULL PRIMARY KEY', book_id: 'TEXT NOT NULL PRIMARY KEY', added_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_pib_project (project_id)'],
  },
  canvas_node_sources: {
    columns: {
      node_id: 'TEXT NOT NULL PRIMARY KEY', book_id: 'TEXT NOT NULL', quote: "TEXT NOT NULL DEFAULT ''", cfi: 'TEXT',
      seq: 'INTEGER NOT NULL PRIMARY KEY DEFAULT 0', created_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_cns_node (node_id, seq)', 'idx_cns_book (book_id)'],
  },
  canvas_islands: {
    columns: {
      id: 'TEXT PRIMARY KEY', book_id: 'TEXT', project_id: 'TEXT', title: "TEXT NOT NULL DEFAULT ''",
      position_x: 'REAL NOT NULL DEFAULT 0', position_y: 'REAL NOT NULL DEFAULT 0',
      position_locked: 'INTEGER NOT NULL DEFAULT 0', created_at: 'INTEGER NOT NULL',
      title_locked: 'INTEGER NOT NULL DEFAULT 0', order_index: 'REAL', kind: "TEXT NOT NULL DEFAULT 'chapter'",
    },
    indexes: ['idx_canvas_islands_book (book_id)', 'idx_canvas_islands_project (project_id)'],
  },
  cluster_embeddings: {
    columns: {
      cluster_id: 'TEXT PRIMARY KEY REFERENCES canvas_clusters ON DELETE CASCADE', embedding: 'BLOB NOT NULL',
      dim: 'INTEGER NOT NULL', model: 'TEXT NOT NULL', created_at: 'INTEGER NOT NULL',
    },
  },
  cluster_merged_sources: {
    columns: {
      cluster_id: 'TEXT NOT NULL PRIMARY KEY', message_id: 'TEXT NOT NULL PRIMARY KEY', created_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_cluster_merged_sources_msg (message_id)'],
  },
  canvas_materials: {
    columns: {
      id: 'TEXT PRIMARY KEY', cluster_id: 'TEXT NOT NULL', content: 'TEXT NOT NULL', role: 'TEXT',
      source_message_id: 'TEXT', origin: 'TEXT', order_index: 'REAL', created_at: 'INTEGER NOT NULL',
      block_json: 'TEXT',
    },
    indexes: ['idx_canvas_materials_cluster (cluster_id)'],
  },
  canvas_change_sets: {
    columns: {
      id: 'TEXT PRIMARY KEY', task_id: 'TEXT', topic_id: 'TEXT NOT NULL', status: 'TEXT NOT NULL',
      based_on_version: 'INTEGER NOT NULL DEFAULT 0', source_message_ids: 'TEXT', summary_json: 'TEXT',
      created_at: 'INTEGER NOT NULL',
    },
  },
  canvas_change_ops: {
    columns: {
      change_set_id: 'TEXT NOT NULL PRIMARY KEY', seq: 'INTEGER NOT NULL PRIMARY KEY', op_type: 'TEXT NOT NULL',
      target_id: 'TEXT', payload_json: 'TEXT', risk: 'TEXT', reason: 'TEXT', status: 'TEXT NOT NULL',
      applied_result_json: 'TEXT',
    },
    indexes: ['idx_canvas_change_ops_set (change_set_id)'],
  },
  canvas_articles: {
    columns: {
      id: 'TEXT PRIMARY KEY', topic_id: 'TEXT NOT NULL', island_id: "TEXT NOT NULL DEFAULT ''",
      title: "TEXT NOT NULL DEFAULT ''", content: "TEXT NOT NULL DEFAULT ''",
      status: "TEXT NOT NULL DEFAULT 'generating'", instruction: "TEXT NOT NULL DEFAULT ''",
      created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL',
    },
    indexes: ['UNIQUE (topic_id, island_id)', 'idx_canvas_articles_topic (topic_id)'],
  },
  canvas_cards: {
    columns: {
      id: 'TEXT PRIMARY KEY', scope_kind: 'TEXT NOT NULL', scope_id: 'TEXT NOT NULL', x: 'REAL NOT NULL DEFAULT 0',
      y: 'REAL NOT NULL DEFAULT 0', title: "TEXT NOT NULL DEFAULT ''", doc_json: "TEXT NOT NULL DEFAULT ''",
      created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL', collapsed: 'INTEGER NOT NULL DEFAULT 0',
    },
    indexes: ['idx_canvas_cards_scope (scope_kind, scope_id)'],
  },
  canvas_components: {
    columns: {
      id: 'TEXT PRIMARY KEY', name: 'TEXT NOT NULL', height: 'INTEGER NOT NULL DEFAULT 160',
      fields_json: "TEXT NOT NULL DEFAULT '[]'", body: 'TEXT NOT NULL', source: 'TEXT NOT NULL',
      created_at: 'INTEGER NOT NULL', version: 'INTEGER NOT NULL DEFAULT 1', origin: "TEXT NOT NULL DEFAULT 'user'",
      status: "TEXT NOT NULL DEFAULT 'published'",
    },
  },
  canvas_templates: {
    columns: {
      id: 'TEXT PRIMARY KEY', name: "TEXT NOT NULL DEFAULT ''", slot_model: "TEXT NOT NULL DEFAULT 'list'",
      source: "TEXT NOT NULL DEFAULT ''", created_at: 'INTEGER NOT NULL', version: 'INTEGER NOT NULL DEFAULT 1',
      origin: "TEXT NOT NULL DEFAULT 'user'", status: "TEXT NOT NULL DEFAULT 'published'",
    },
  },
  canvas_regions: {
    columns: {
      id: 'TEXT PRIMARY KEY', scope_kind: 'TEXT NOT NULL', scope_id: 'TEXT NOT NULL', name: "TEXT NOT NULL DEFAULT ''",
      slot_model: "TEXT NOT NULL DEFAULT 'list'", source: "TEXT NOT NULL DEFAULT ''", x: 'REAL NOT NULL DEFAULT 0',
      y: 'REAL NOT NULL DEFAULT 0', params_json: "TEXT NOT NULL DEFAULT '{}'",
      slots_json: "TEXT NOT NULL DEFAULT '[]'", rows: 'INTEGER NOT NULL DEFAULT 1', cols: 'INTEGER NOT NULL DEFAULT 1',
      created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_canvas_regions_scope (scope_kind, scope_id)'],
  },
  canvas_card_media: {
    columns: {
      id: 'TEXT PRIMARY KEY', card_id: 'TEXT NOT NULL', hash: 'TEXT NOT NULL', kind: 'TEXT NOT NULL',
      ext: 'TEXT NOT NULL', mime: "TEXT NOT NULL DEFAULT ''", file_name: "TEXT NOT NULL DEFAULT ''",
      size: 'INTEGER NOT NULL DEFAULT 0', created_at: 'INTEGER NOT NULL',
    },
    indexes: ['UNIQUE idx_canvas_card_media_dedup (card_id, hash)', 'idx_canvas_card_media_card (card_id)'],
  },
  outline_nodes: {
    columns: {
      id: 'TEXT PRIMARY KEY', topic_id: 'TEXT NOT NULL', parent_id: 'TEXT REFERENCES outline_nodes ON DELETE CASCADE',
      kind: 'TEXT NOT NULL', position: 'INTEGER NOT NULL DEFAULT 0', text: "TEXT NOT NULL DEFAULT ''", body: 'TEXT',
      confidence: 'TEXT', attrs_json: "TEXT NOT NULL DEFAULT '{}'", source_kind: 'TEXT', source_chunk_id: 'TEXT',
      source_label: "TEXT NOT NULL DEFAULT ''", canvas_region_id: 'TEXT', canvas_card_id: 'TEXT',
      created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_outline_nodes_topic (topic_id)', 'idx_outline_nodes_parent (parent_id)'],
  },
  outline_links: {
    columns: {
      id: 'TEXT PRIMARY KEY', topic_id: 'TEXT NOT NULL',
      a_node_id: 'TEXT NOT NULL REFERENCES outline_nodes ON DELETE CASCADE',
      b_node_id: 'TEXT NOT NULL REFERENCES outline_nodes ON DELETE CASCADE', kind: 'TEXT NOT NULL',
      note: "TEXT NOT NULL DEFAULT ''", created_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_outline_links_topic (topic_id)', 'UNIQUE idx_outline_links_pair (a_node_id, b_node_id, kind)'],
  },
  outline_versions: {
    columns: {
      id: 'TEXT PRIMARY KEY', topic_id: 'TEXT NOT NULL', seq: 'INTEGER NOT NULL', note: "TEXT NOT NULL DEFAULT ''",
      author: 'TEXT NOT NULL', ops_json: "TEXT NOT NULL DEFAULT '[]'", snapshot_json: 'TEXT NOT NULL',
      created_at: 'INTEGER NOT NULL',
    },
    indexes: ['UNIQUE idx_outline_versions_seq (topic_id, seq)'],
  },
  canvas_presentations: {
    columns: {
      topic_id: 'TEXT PRIMARY KEY', version: 'INTEGER NOT NULL DEFAULT 0', last_plan_id: 'TEXT',
      last_plan_hash: 'TEXT', outline_version: 'INTEGER NOT NULL', last_note: 'TEXT NOT NULL',
      catalog_version: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL', canvas_style_json: 'TEXT',
    },
  },
  canvas_presentation_bindings: {
    columns: {
      topic_id: 'TEXT NOT NULL', entity_type: 'TEXT NOT NULL PRIMARY KEY', entity_id: 'TEXT NOT NULL PRIMARY KEY',
      parent_entity_id: 'TEXT', outline_node_ids_json: "TEXT NOT NULL DEFAULT '[]'", plan_block_key: 'TEXT',
      content_mode: 'TEXT', last_outline_version: 'INTEGER NOT NULL', created_at: 'INTEGER NOT NULL',
      updated_at: 'INTEGER NOT NULL', style_ref_json: 'TEXT',
    },
    indexes: [
      'idx_canvas_presentation_bindings_topic (topic_id)',
      "UNIQUE idx_canvas_presentation_bindings_block_key (topic_id, parent_entity_id, plan_block_key) WHERE entity_type = 'block'",
    ],
  },
  canvas_presentation_aspects: {
    columns: {
      entity_type: 'TEXT NOT NULL PRIMARY KEY', entity_id: 'TEXT NOT NULL PRIMARY KEY',
      aspect: 'TEXT NOT NULL PRIMARY KEY', locked: 'INTEGER NOT NULL DEFAULT 0', last_ai_hash: 'TEXT',
      last_ai_value_json: 'TEXT', updated_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_canvas_presentation_aspects_entity (entity_type, entity_id)'],
  },
  canvas_style_presets: {
    columns: {
      id: 'TEXT NOT NULL PRIMARY KEY', version: 'INTEGER NOT NULL PRIMARY KEY', name: 'TEXT NOT NULL',
      description: "TEXT NOT NULL DEFAULT ''", tokens_json: "TEXT NOT NULL DEFAULT '{}'",
      origin: "TEXT NOT NULL DEFAULT 'user'", status: "TEXT NOT NULL DEFAULT 'published'",
      created_at: 'INTEGER NOT NULL',
    },
  },
  canvas_asset_drafts: {
    columns: {
      draft_id: 'TEXT PRIMARY KEY', asset_kind: 'TEXT NOT NULL', asset_id: 'TEXT NOT NULL',
      payload_json: 'TEXT NOT NULL', content_hash: 'TEXT NOT NULL', status: 'TEXT NOT NULL', validation_json: 'TEXT',
      approval_token: 'TEXT', created_at: 'INTEGER NOT NULL', updated_at: 'INTEGER NOT NULL',
    },
    indexes: ['idx_canvas_asset_drafts_asset (asset_kind, asset_id)'],
  },
} as const satisfies Record<string, LiveTable>
