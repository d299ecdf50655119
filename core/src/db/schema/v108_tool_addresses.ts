// Web addresses that a tool's write has brought into a page. A picture from one is loaded only after the user's click.

import type { Migration } from './migration.ts'

export const V108_TOOL_ADDRESSES: Migration = {
  version: 108,
  sql: `
    CREATE TABLE IF NOT EXISTS tool_addresses (
      address    TEXT PRIMARY KEY,
      is_allowed INTEGER NOT NULL DEFAULT 0
    );
  `,
}
