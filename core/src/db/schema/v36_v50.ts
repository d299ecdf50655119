import type { Migration } from '../migrations.ts'

export const SCHEMA_V36_V50: readonly Migration[] = []
