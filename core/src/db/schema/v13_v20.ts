import type { Migration } from '../migrations.ts'

export const SCHEMA_V13_V20: readonly Migration[] = []
