// One step from a schema version to the next.

export interface Migration {
  /** The schema version that the migration produces. */
  readonly version: number
  /** One or more statements, each ended by a semicolon, the last one too. */
  readonly sql: string
}
