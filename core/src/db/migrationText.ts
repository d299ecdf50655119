// Reads from a migration's text what kind of migration it is. Letter case and white space do not matter;
// literals may not contain ";" or "--", since nothing here tells them from code.

export interface AddedColumn {
  table: string
  column: string
}

const NAME = '([a-z_][a-z0-9_]*)(?![a-z0-9_])'
const ADD_COLUMN = new RegExp(`^alter\\s+table\\s+${NAME}\\s+add\\s+column\\s+${NAME}`, 'i')
const CREATE_TABLE = new RegExp(`^create\\s+table\\s+if\\s+not\\s+exists\\s+${NAME}`, 'i')
const CREATE_INDEX = new RegExp(
  `^create\\s+(?:unique\\s+)?index\\s+if\\s+not\\s+exists\\s+${NAME}\\s+on\\s+${NAME}`,
  'i',
)
const DROP_TABLE = new RegExp(`^drop\\s+table\\s+(?:if\\s+exists\\s+)?[\`"[]?${NAME}`, 'i')

/** Returns true if the text starts its own transaction. */
export function isSelfManaged(sql: string): boolean {
  return /\bBEGIN\b/i.test(sql)
}

/** Returns the columns that the text adds, or null if it does anything else. */
export function parseAddColumnStatements(sql: string): AddedColumn[] | null {
  const added: AddedColumn[] = []
  for (const statement of statementsOf(sql)) {
    const [, table, column] = ADD_COLUMN.exec(statement) ?? []
    if (!table || !column) return null
    added.push({ table, column })
  }
  return added.length > 0 ? added : null
}

/** Returns the tables that the text creates if they are missing, or null if it does anything else. */
export function parseCreateIfNotExistsStatements(sql: string): { tables: string[] } | null {
  const statements = statementsOf(sql)
  const tables: string[] = []
  for (const statement of statements) {
    const table = CREATE_TABLE.exec(statement)?.[1]
    if (table) tables.push(table)
    else if (!CREATE_INDEX.test(statement)) return null
  }
  return statements.length > 0 ? { tables } : null
}

/** Returns the tables that the text drops, whatever else it does. */
export function parseDropTableStatements(sql: string): string[] {
  return statementsOf(sql).flatMap((statement) => DROP_TABLE.exec(statement)?.[1] ?? [])
}

function statementsOf(sql: string): string[] {
  return sql
    .replace(/--[^\n]*/g, '')
    .split(';')
    .map((piece) => piece.trim())
    .filter((piece) => piece !== '')
}
