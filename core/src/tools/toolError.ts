// Texts for the model, in the interface's language. Tools report problems by throwing them.

import type { BothLanguages } from '../language.ts'

/** The message is the complete answer that the model receives. */
export class McpToolError extends Error {
  override name = 'McpToolError'
}

/** Returns the Chinese text unless `lang` is "en". */
export function pick(lang: string | undefined, text: BothLanguages): string {
  return lang === 'en' ? text.en : text.zh
}

/** Creates an error for the model. Both texts must be complete. */
export function toolError(lang: string | undefined, text: BothLanguages): McpToolError {
  return new McpToolError(pick(lang, text))
}

/** Joins names inside a sentence. */
export function joinNames(lang: string | undefined, names: readonly string[]): string {
  return names.join(pick(lang, { zh: '、', en: ', ' }))
}
