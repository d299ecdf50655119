// The stored text of a source, as it stands in the database and as a reader shows it.

import { select } from '../../db/query.ts'
import { convertFileSrc } from '../../platform/index.ts'
import { textToArticleHtml } from './plainText.ts'
import { LOCAL_FILE, sanitizeArticleHtml } from './sanitizeArticleHtml.ts'

/** HTML or plain text; empty where there is none. */
export async function getContentRawText(bookId: string): Promise<string> {
  const [row] = await select<{ raw_text: string }>('SELECT raw_text FROM content_raw WHERE book_id = ?', [bookId])
  return row?.raw_text ?? ''
}

/** How the HTML of a page stands in the database: with a tag, so that it is never taken for plain text. */
export function toStoredHtml(html: string | HTMLElement): string {
  const clean = sanitizeArticleHtml(html)
  return clean.includes('<') || !clean.trim() ? clean : `<p>${clean}</p>`
}

/** HTML that may be put on the screen, with pictures that load. Also for what a feed carries. */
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
