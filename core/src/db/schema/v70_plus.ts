/*
 * Joins three lists of migrations into one, keeping the order they have here.
 */
import type { Migration } from './migration.ts'
import { V70_TO_V90 } from './v70_v90.ts'
import { V91_TO_V97 } from './v91_v97.ts'
import { V98_TO_V107 } from './v98_v107.ts'

export const SCHEMA_V70_PLUS: readonly Migration[] = [...V70_TO_V90, ...V91_TO_V97, ...V98_TO_V107]
