// How a tool speaks to the model: in the interface's language, and about a problem by throwing.

import type { BothLanguages } from '../language.ts'

/** Its message is finished text, and the whole answer that the model receives. */
export class McpToolError extends Error {
  override name = 'McpToolError'
}

/** Chinese for anything but "en". */
export function pick(lang: string | undefined, text: BothLanguages): string {
  return lang === 'en' ? text.en : text.zh
}

/** Both halves are finished texts. */
export function toolError(lang: string | undefined, text: BothLanguages): McpToolError {
  return new McpToolError(pick(lang, text))
}

/** Names in running text. */
export function joinNames(lang: string | undefined, names: readonly string[]): string {
  return names.join(pick(lang, { zh: '、', en: ', ' }))
}
