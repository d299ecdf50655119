// A server can say when it may be asked again. Until then a feed is left alone, also after a restart.

import type { Migration } from './migration.ts'

export const V109_FEED_WAIT: Migration = {
  version: 109,
  sql: `
    ALTER TABLE feeds ADD COLUMN wait_until INTEGER;
  `,
}
