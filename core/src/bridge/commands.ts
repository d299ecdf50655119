// Every command that the interface can ask of the main process: one row here, one handler there.
// Both sides import this table, so a misspelt name or a wrong field does not compile.

import type { BatchStatement } from '../db/connection.ts'
import type { UiLanguage } from '../language.ts'

export interface Commands {
  get_api_key: { args: { provider: string }; result: string }
  /** An empty or missing key deletes the stored one. */
  set_api_key: { args: { provider: string; key?: string }; result: null }
  set_ui_language: { args: { lang: UiLanguage }; result: null }
  relay_set_lang: { args: { lang: UiLanguage }; result: null }
  /** All statements or none. */
  db_execute_batch: { args: { statements?: readonly BatchStatement[] }; result: null }
}

export type CommandName = keyof Commands
