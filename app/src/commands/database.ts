// Lets the interface run several statements as one batch.

import { anything, list, number, optional, record, text } from '../arguments.ts'
import { executeBatch } from '../db/batch.ts'
import { db2, registerCommand } from './registry.ts'

// `executeBatch` checks each parameter itself, since its error names the statement.
const statement = record({ sql: text, params: list(anything), expected_rows: optional(number) })

registerCommand('db_execute_batch', { statements: optional(list(statement)) }, ({ statements = [] }) =>
  db2(() => executeBatch(statements)),
)
