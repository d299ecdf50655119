// The assistant's file tools read only UTF-8, and at most 50 KB of a line. Other text files get a readable copy.

import { readFile, stat, writeFile } from 'node:fs/promises'
import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'

/** A larger file stays as it is: the main process can answer no request while it converts one. */
const MAX_BYTES = 20 * 1024 * 1024
const NAMES_ITS_ENCODING = /\.(?:html?|xml)$/i
/** So many characters never take more than 50 KB. */
const LINE_MAX_CHARS = 16_000
/** At most 2,000 characters, up to a gap between words if there is one in their second half. */
const PART_OF_LINE = /.{1000,1999}[\s,;，。；、！？]|.{2000}/gsu

/** Writes a readable copy to `target`. Returns false, and writes none, if the file can be read as it is. */
export async function writeReadableText(path: string, target: string): Promise<boolean> {
  if ((await stat(path)).size > MAX_BYTES) return false
  const bytes = await readFile(path)
  const text = decodeText(bytes, NAMES_ITS_ENCODING.test(path) ? namedEncoding('', bytes) : undefined)
  const isLong = (line: string) => line.length > LINE_MAX_CHARS
  if (text === bytes.toString() && !text.split('\n').some(isLong)) return false
  const lines = text.split(/\r\n?|\n/).map((line) => (isLong(line) ? line.replace(PART_OF_LINE, '$&\n') : line))
  await writeFile(target, lines.join('\n'))
  return true
}
