import type { Migration } from '../migrations.ts'

export const SCHEMA_V21_V35: readonly Migration[] = []
