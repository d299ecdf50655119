// The stored text of a source, as it stands in the database and as a reader shows it.

import { inSlices } from '@quillmere/core/timeSlices.ts'
import { select } from '../../db/query.ts'
import { convertFileSrc } from '../../platform/index.ts'
import { textToArticleHtml } from './plainText.ts'
import { LOCAL_FILE, sanitizeArticleHtml } from './sanitizeArticleHtml.ts'

/** The window receives and decodes a piece of this size in a few milliseconds. */
const PIECE_BYTES = 2 ** 20

/**
 * Each row's bytes cross the bridge as a message of their own; as one text, a huge book would stop the window for
 * seconds. The text is read by a sub-query, which runs once: in a join it would be read anew for every piece.
 */
const TEXT_IN_PIECES = `WITH RECURSIVE pieces (start) AS (
    SELECT 1 UNION ALL SELECT start + ${PIECE_BYTES} FROM pieces
    WHERE start + ${PIECE_BYTES} <= (SELECT octet_length(raw_text) FROM content_raw WHERE book_id = ?))
  SELECT substr((SELECT CAST(raw_text AS BLOB) FROM content_raw WHERE book_id = ?), start, ${PIECE_BYTES}) AS bytes
  FROM pieces`

/** Returns HTML or plain text; empty when the source has no text. */
export async function getContentRawText(bookId: string): Promise<string> {
  const [first, ...further] = await select<{ bytes: Uint8Array | null }>(TEXT_IN_PIECES, [bookId, bookId])
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true })
  const decode = (bytes?: Uint8Array | null) => (bytes ? decoder.decode(bytes, { stream: true }) : '')
  let text = decode(first?.bytes)
  await inSlices(further, ({ bytes }) => {
    text += decode(bytes)
  })
  return text
}

/** Returns HTML as it is stored: sanitised, and with at least one tag, so that it is never taken for plain text. */
export function toStoredHtml(html: string | HTMLElement): string {
  const clean = sanitizeArticleHtml(html)
  return clean.includes('<') || !clean.trim() ? clean : `<p>${clean}</p>`
}

/**
 * Returns sanitised HTML for the screen, with addresses from which local pictures load. Also for the items of feeds.
 */
export function toShownHtml(storedText: string): string {
  if (!storedText.includes('<')) return sanitizeArticleHtml(textToArticleHtml(storedText))
  if (!storedText.includes(LOCAL_FILE)) return sanitizeArticleHtml(storedText)
  const { body } = new DOMParser().parseFromString(storedText, 'text/html')
  for (const image of body.querySelectorAll('img')) {
    const path = localPath(image.getAttribute('src') ?? '')
    if (path) image.setAttribute('src', convertFileSrc(path))
  }
  return sanitizeArticleHtml(body)
}

function localPath(address: string): string | null {
  try {
    return address.startsWith(LOCAL_FILE) ? decodeURIComponent(address.slice(LOCAL_FILE.length)) : null
  } catch {
    return null // the page made the address up
  }
}
