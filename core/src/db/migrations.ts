// The one list of migrations, oldest first. The runner relies on the versions rising along it.

import type { Migration } from './schema/migration.ts'
import { SCHEMA_V1_V12 } from './schema/v1_v12.ts'
import { SCHEMA_V13_V20 } from './schema/v13_v20.ts'
import { SCHEMA_V21_V35 } from './schema/v21_v35.ts'
import { SCHEMA_V36_V50 } from './schema/v36_v50.ts'
import { SCHEMA_V70_PLUS } from './schema/v70_plus.ts'

export const MIGRATIONS: readonly Migration[] = [
  ...SCHEMA_V1_V12,
  ...SCHEMA_V13_V20,
  ...SCHEMA_V21_V35,
  ...SCHEMA_V36_V50,
  ...SCHEMA_V70_PLUS,
]

export function latestSchemaVersion(): number {
  return MIGRATIONS.reduce((latest, { version }) => Math.max(latest, version), 0)
}
