// Database work that the interface hands over whole.

import { anything, list, number, optional, record, text } from '../arguments.ts'
import { executeBatch } from '../db/batch.ts'
import { db2, registerCommand } from './registry.ts'

// The batch looks at each parameter itself, and names the statement that carries an unfit one.
const statement = record({ sql: text, params: list(anything), expected_rows: optional(number) })

registerCommand('db_execute_batch', { statements: optional(list(statement)) }, ({ statements = [] }) =>
  db2(() => executeBatch(statements)),
)
