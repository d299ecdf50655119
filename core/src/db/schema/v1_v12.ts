import type { Migration } from '../migrations.ts'

export const SCHEMA_V1_V12: readonly Migration[] = []
