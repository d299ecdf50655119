// The assistant's file tools read only UTF-8, and at most 50 KB of a line. Other text files are rewritten here, piece
// by piece: a file may have 200 MB, and the main process must answer other requests meanwhile.

import { isAscii } from 'node:buffer'
import { createReadStream, createWriteStream } from 'node:fs'
import { open } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { encodingOf, namedEncoding } from '@quillmere/core/decodeText.ts'

const LINE_FEED = 10
const LINE_MAX_BYTES = 50 * 1024
const WRAP_AT_CHARS = 2000
const PIECE_BYTES = 1024 * 1024
const SAMPLE_BYTES = 2 ** 16
const NAMES_ITS_ENCODING = /\.(?:html?|xml)$/i
/**
 * A carriage return that ends a line by itself. One at the end of a piece does not count: it may be half of a Windows
 * line end.
 */
const OLD_LINE_END = /\r(?!$)/g
/** A line may be broken after these characters. */
const GAP = /[\s,;，。；、！？]/u

interface Findings {
  isUtf8: boolean
  hasLongLine: boolean
  /** The position of the first byte beyond ASCII. */
  foreignAt: number | null
}

/** Writes a readable copy to `target`. Returns false, and writes none, if the file can be read as it is. */
export async function writeReadableText(path: string, target: string): Promise<boolean> {
  const findings = await examine(path)
  if (findings.isUtf8 && !findings.hasLongLine) return false
  const encoding = findings.isUtf8 ? 'utf-8' : await guessFrom(path, findings.foreignAt ?? 0)
  await pipeline(wrappedPieces(path, encoding), createWriteStream(target))
  return true
}

const piecesOf = (path: string): AsyncIterable<Buffer> => createReadStream(path, { highWaterMark: PIECE_BYTES })

async function examine(path: string): Promise<Findings> {
  const decoder = new TextDecoder('utf-8', { fatal: true })
  const findings: Findings = { isUtf8: true, hasLongLine: false, foreignAt: null }
  let lineBytes = 0
  let position = 0
  for await (const piece of piecesOf(path)) {
    findings.foreignAt ??= isAscii(piece) ? null : position + piece.findIndex((byte) => byte > 0x7f)
    // In UTF-16 each ASCII letter has a zero byte, which is also valid UTF-8.
    if (piece.includes(0) || !isDecodable(decoder, piece)) return { ...findings, isUtf8: false }
    for (let from = 0; !findings.hasLongLine; ) {
      const end = piece.indexOf(LINE_FEED, from)
      lineBytes += (end < 0 ? piece.length : end) - from
      findings.hasLongLine = lineBytes > LINE_MAX_BYTES
      if (end < 0) break
      lineBytes = 0
      from = end + 1
    }
    position += piece.length
  }
  return { ...findings, isUtf8: isDecodable(decoder) }
}

/**
 * Returns whether the piece is valid in the decoder's encoding. Without a piece, at the end of the file, returns
 * whether the last character is complete.
 */
function isDecodable(decoder: TextDecoder, piece?: Uint8Array): boolean {
  try {
    decoder.decode(piece, { stream: piece !== undefined })
    return true
  } catch {
    return false
  }
}

async function guessFrom(path: string, foreignAt: number): Promise<string> {
  const file = await open(path)
  try {
    const sample = Buffer.alloc(2 * SAMPLE_BYTES)
    const start = await file.read(sample, 0, SAMPLE_BYTES, 0)
    const foreign = await file.read(sample, start.bytesRead, SAMPLE_BYTES, Math.max(SAMPLE_BYTES, foreignAt))
    const bytes = sample.subarray(0, start.bytesRead + foreign.bytesRead)
    return encodingOf(bytes, NAMES_ITS_ENCODING.test(path) ? namedEncoding('', bytes) : undefined)
  } finally {
    await file.close()
  }
}

async function* wrappedPieces(path: string, encoding: string): AsyncGenerator<string> {
  const decoder = new TextDecoder(encoding)
  let rest = ''
  for await (const piece of piecesOf(path)) {
    const text = wrapped(rest + decoder.decode(piece, { stream: true }))
    const end = text.lastIndexOf('\n') + 1
    rest = text.slice(end)
    yield text.slice(0, end)
  }
  yield wrapped(rest + decoder.decode()).replace(/\r$/, '\n')
}

function wrapped(text: string): string {
  const lines = text.replaceAll('\r\n', '\n').replace(OLD_LINE_END, '\n').split('\n')
  return lines.map((line) => (line.length > WRAP_AT_CHARS ? partsOf(line).join('\n') : line)).join('\n')
}

function partsOf(line: string): string[] {
  const parts: string[] = []
  let start = 0
  while (line.length - start > WRAP_AT_CHARS) {
    const end = breakBefore(line, start + WRAP_AT_CHARS, start + WRAP_AT_CHARS / 2)
    parts.push(line.slice(start, end))
    start = end
  }
  return [...parts, line.slice(start)]
}

/** Returns the last good place for a line break between `least` and `end`, else `end`, but never inside a character. */
function breakBefore(line: string, end: number, least: number): number {
  for (let at = end; at > least; at--) if (GAP.test(line.charAt(at - 1))) return at
  return /[\uD800-\uDBFF]/.test(line.charAt(end - 1)) ? end - 1 : end
}
