import type { Migration } from '../migrations.ts'

export const SCHEMA_V70_PLUS: readonly Migration[] = []
