// Serves files from the disk, whole or in part, so that players can seek.

import { stat } from 'node:fs/promises'
import { extname } from 'node:path'
import type { SchemeAnswer, SchemeRequest } from './schemes.ts'

/**
 * The keys are in lower case and keep their dot, since `mimeOf` looks them up in that form.
 */
const MIME: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.mjs': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.webp': 'image/webp',
  '.avif': 'image/avif',
  '.ico': 'image/x-icon',
  '.woff': 'font/woff',
  '.woff2': 'font/woff2',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.wav': 'audio/wav',
  '.ogg': 'audio/ogg',
  '.flac': 'audio/flac',
  '.opus': 'audio/ogg',
  '.mp4': 'video/mp4',
  '.m4v': 'video/mp4',
  '.mov': 'video/quicktime',
  '.webm': 'video/webm',
  '.mkv': 'video/x-matroska',
  '.avi': 'video/x-msvideo',
  '.pdf': 'application/pdf',
  '.epub': 'application/epub+zip',
}

export function mimeOf(path: string): string {
  return MIME[extname(path).toLowerCase()] ?? 'application/octet-stream'
}

export async function serveFile(file: string, request: Pick<SchemeRequest, 'range'>): Promise<SchemeAnswer> {
  // Whatever makes `stat` fail ends as 404, and so does a folder, which could not be read as a
  // stream of bytes.
  const found = await stat(file).catch(() => null)
  if (!found?.isFile()) return textAnswer(404, 'Not found')
  const { size } = found
  const range = parseRange(request.range, size)
  // This is how `parseRange` reports a range without a byte: `bytes=10-` of ten bytes gives 10 to
  // 9. The answer names the real size, so that the client can ask again.
  if (range && range.start > range.end) {
    return { status: 416, headers: { 'Content-Range': `bytes */${size}` }, body: '' }
  }
  // Both ends are inclusive, hence the + 1 in the length below. An empty file without a range
  // gives 0 to -1, and so the length 0.
  const { start, end } = range ?? { start: 0, end: size - 1 }
  return {
    status: range ? 206 : 200,
    headers: {
      'Content-Type': mimeOf(file),
      'Content-Length': String(end - start + 1),
      'Accept-Ranges': 'bytes',
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    },
    body: { file, start, end },
  }
}

export function textAnswer(status: number, body: string): SchemeAnswer {
  return { status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body }
}

/** Reads a header with one range; any other counts as no range. A range without a byte has its start behind its end. */
function parseRange(header: string | undefined, size: number): { start: number; end: number } | null {
  // Two ranges or a missing header do not match and leave both parts undefined, while `bytes=-`
  // matches with both empty. Either way the whole file is served.
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return null
  // Without a first number, the last one counts from the end: of ten bytes, `bytes=-3` starts at
  // 7, and `bytes=-30` at -20, which is raised to 0 below. `bytes=-0` starts at 10, behind the end
  // at 9.
  const start = first ? Number(first) : size - Number(last)
  // An end beyond the file is lowered below, so `bytes=8-100` of ten bytes becomes 8 to 9.
  const end = first && last ? Number(last) : size - 1
  return { start: Math.max(start, 0), end: Math.min(end, size - 1) }
}
