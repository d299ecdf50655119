// The assistant's file tools read UTF-8, and of a line no more than 50 KB. What a text file holds beyond that is turned
// into such a text here.

import { type BookSource, readPart, toBuffer } from '../../library/import/source.ts'
import { decodeText, namedEncoding } from '../../library/import/text/decodeText.ts'

const LINE_FEED = 10
const LINE_MAX_BYTES = 50 * 1024
const WRAP_AT_CHARS = 2000
const PART_BYTES = 4 * 1024 * 1024
const NAMES_ITS_ENCODING = /\.(?:html?|xml)$/i
/** After these a line may break. */
const GAP = /[\s,;，。；、！？]/u

/** Null for a file that can be read as it is. */
export async function readableText(source: BookSource): Promise<string | null> {
  if (await isReadableAsItIs(source)) return null
  const bytes = new Uint8Array(await toBuffer(source))
  return wrapped(decodeText(bytes, NAMES_ITS_ENCODING.test(source.path) ? namedEncoding('', bytes) : undefined))
}

/** In parts, since a file may have 200 MB. */
async function isReadableAsItIs(source: BookSource): Promise<boolean> {
  const decoder = new TextDecoder('utf-8', { fatal: true })
  let lineBytes = 0
  for (let start = 0; ; start += PART_BYTES) {
    const part = await readPart(source, start, PART_BYTES)
    // Letters in UTF-16 are valid UTF-8 with a zero after each.
    if (part.includes(0) || !isDecodable(decoder, part)) return false
    for (let from = 0; ; ) {
      const end = part.indexOf(LINE_FEED, from)
      lineBytes += (end < 0 ? part.length : end) - from
      if (lineBytes > LINE_MAX_BYTES) return false
      if (end < 0) break
      lineBytes = 0
      from = end + 1
    }
    if (part.length < PART_BYTES) return isDecodable(decoder)
  }
}

/** Without a part: whether the text ends with a whole character. */
function isDecodable(decoder: TextDecoder, part?: Uint8Array): boolean {
  try {
    decoder.decode(part, { stream: part !== undefined })
    return true
  } catch {
    return false
  }
}

export function wrapped(text: string): string {
  const lines = text.replaceAll('\r\n', '\n').replaceAll('\r', '\n').split('\n')
  return lines.map((line) => (line.length > WRAP_AT_CHARS ? piecesOf(line).join('\n') : line)).join('\n')
}

function piecesOf(line: string): string[] {
  const pieces: string[] = []
  let start = 0
  while (line.length - start > WRAP_AT_CHARS) {
    const end = breakBefore(line, start + WRAP_AT_CHARS, start + WRAP_AT_CHARS / 2)
    pieces.push(line.slice(start, end))
    start = end
  }
  return [...pieces, line.slice(start)]
}

/** The last good place to break the line between the two, or else the end, but never within a character. */
function breakBefore(line: string, end: number, least: number): number {
  for (let at = end; at > least; at--) if (GAP.test(line.charAt(at - 1))) return at
  return /[\uD800-\uDBFF]/.test(line.charAt(end - 1)) ? end - 1 : end
}
