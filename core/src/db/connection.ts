// The interface of a database connection, implemented on the engine itself and on the window bridge.

export interface ExecuteResult {
  rowsAffected: number
  lastInsertId: number
}

// biome-ignore lint/suspicious/noExplicitAny: a row has the shape that its query gives it; callers name it
export type Row = Record<string, any>

export interface DbConnection {
  /** Runs one statement with `params`, or a script without. A failed script undoes the transaction that it began. */
  execute(sql: string, params?: readonly unknown[]): Promise<ExecuteResult>
  select<R = Row>(sql: string, params?: readonly unknown[]): Promise<R[]>
  close(): unknown
}

/** A connection for code that only reads. */
export type DbReader = Pick<DbConnection, 'select'>

/** One statement of a batch that succeeds or fails as a whole. */
export interface BatchStatement {
  sql: string
  params: ReadonlyArray<null | undefined | number | bigint | string | boolean>
  /** The exact number of rows that the statement must change, where that matters. */
  expected_rows?: number | null
}
