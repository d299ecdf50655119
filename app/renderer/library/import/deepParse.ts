// Reads a source whole, in the background, and stores its length and text. A source without text is marked in the
// settings, which tells it from one whose deep parse was cut off.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { execute, select } from '../../db/query.ts'
import { saveSetting } from '../../db/settings.ts'
import { saveFullText } from './saveFullText.ts'
import type { BookParser, DeepParseResult, ImportInput } from './source.ts'

/** The setting under this key and a source's id marks the source as a scan, a book of pictures or a damaged file. */
const NO_TEXT = 'deep_parse_no_text:'
/** The system's own errors, such as ENOENT: they say nothing about what is in the file. */
const FILE_UNREACHABLE = /\bE[A-Z]{2,}: /

/** One source is read whole at a time, however many are imported at once. */
const enqueue = serialQueue()

/** The sources that are being read or wait for it, by id. */
const unfinished = new Map<string, Promise<unknown>>()

/** Never rejects. Returns null when the parser has no deep parse, and after a failure. */
export function deepParse(bookId: string, input: ImportInput, parser: BookParser): Promise<DeepParseResult | null> {
  const markNoText = () => saveSetting(NO_TEXT + bookId, '1')
  const parse = enqueue(async () => {
    const whole = await parser.deepParse?.(input).catch(async (error) => {
      if (!FILE_UNREACHABLE.test(String(error))) await markNoText()
      throw error
    })
    if (!whole) return null
    if (!whole.scanError) await saveFullText(bookId, whole.totalChars, whole.rawText)
    if (whole.scanError || whole.rawText === '') await markNoText()
    return whole
  }).catch((error) => {
    console.warn('[deepParse]', error)
    return null
  })
  unfinished.set(bookId, parse)
  return parse.finally(() => unfinished.delete(bookId))
}

/** Waits up to `waitMs` for a deep parse that is under way. Returns whether the source is read by then. */
export async function isDeepParsed(bookId: string, waitMs: number): Promise<boolean> {
  const parse = unfinished.get(bookId)
  if (!parse) return true
  const timeIsOver = new Promise<boolean>((resolve) => setTimeout(resolve, waitMs, false))
  return Promise.race([parse.then(() => true), timeIsOver])
}

/** Returns the ids of the sources marked as without text, and deletes the marks of those that have left the library. */
export async function sourcesWithoutText(): Promise<Set<string>> {
  await execute('DELETE FROM settings WHERE key GLOB ? AND substr(key, ?) NOT IN (SELECT id FROM books)', [
    `${NO_TEXT}*`,
    NO_TEXT.length + 1,
  ])
  const rows = await select<{ key: string }>('SELECT key FROM settings WHERE key GLOB ?', [`${NO_TEXT}*`])
  return new Set(rows.map(({ key }) => key.slice(NO_TEXT.length)))
}
