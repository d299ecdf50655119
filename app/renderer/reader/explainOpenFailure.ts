// Explains in a sentence for the user why the file of a source cannot be opened. The error itself goes to the log.

import { i18n } from '../i18n/index.ts'

/**
 * The explanations, of which the first whose pattern matches counts. Any other error means that the file is damaged.
 */
const EXPLANATIONS = [
  [/\b(ENOENT|ENOTDIR)\b/, 'reader:epub.fileMissing'],
  [/\bE[A-Z]{2,}: /, 'reader:file.unreadable'],
  [/PasswordException|is protected/, 'reader:file.protected'],
] as const

export function explainOpenFailure(error: unknown, path: string): string {
  console.warn('[reader] cannot open', path, error)
  const [, text = 'reader:file.damaged'] = EXPLANATIONS.find(([pattern]) => pattern.test(String(error))) ?? []
  return i18n.t(text, { path })
}
