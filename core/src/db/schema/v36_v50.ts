// Versions 36 to 69, despite the name, which dates from when the list ended at 50.

import type { Migration } from './migration.ts'
import { V36_TO_V49 } from './v36_v49.ts'
import { V50 } from './v50.ts'
import { V53 } from './v53.ts'
import { V54 } from './v54.ts'
import { V56_TO_V69 } from './v56_v69.ts'

export const SCHEMA_V36_V50: readonly Migration[] = [
  ...V36_TO_V49,
  V50,
  {
    // Some databases reached 50 without its tables.
    version: 51,
    get sql() {
      return sqlOf(50, 'v51 需要重放 v50 的 DDL，但 SCHEMA_V36_V50 里找不到 v50')
    },
  },
  {
    // Some databases hold the evidence ledger with another primary key. Its rows can be collected again.
    version: 52,
    get sql() {
      return `
      DROP TABLE IF EXISTS chat_evidence;
      DROP TABLE IF EXISTS chat_evidence_conflicts;
      ${sqlOf(47, 'v52 需要重放 v47 的 DDL，但找不到 v47')}`
    },
  },
  V53,
  V54,
  ...V56_TO_V69,
]

function sqlOf(version: number, missing: string): string {
  const migration = SCHEMA_V36_V50.find((entry) => entry.version === version)
  if (!migration) throw new Error(missing)
  return migration.sql
}
