// The runtime passes on a service's error as it came: a status, then JSON or a gateway's whole web page. This finds the
// one sentence in it that the user should read.

import { toPlainText } from '@quillmere/core/tools/plainText.ts'
import { asRecord, clip, str } from './content.ts'

const MESSAGE_MAX = 200
/** The status at the beginning. For an answer without a body, the client adds words that say nothing more. */
const STATUS = /^(\d{3})\b:?\s*(?:status code \(no body\))?/
const PAGE = /^(?:\d{3}\b:?)?\s*<(?:!doctype|html|head|body)\b/i
const TITLE = /<title[^>]*>([^<]+)<\/title>/i
/** The message in JSON that was cut off, maybe in the message itself. */
const MESSAGE_FIELD = /"message"\s*:\s*("(?:[^"\\]|\\(?:u[\da-f]{4}|[^u]))*)/i

/** Returns whether the answer is a web page, which a gateway sends when the service behind it does not answer. */
export function isWebPage(raw: string): boolean {
  return PAGE.test(raw)
}

/** Returns one short line, which is empty only if `raw` is. */
export function serviceMessage(raw: string): string {
  const [prefix = '', status = ''] = STATUS.exec(raw) ?? []
  const body = raw.slice(prefix.length).trim()
  const text = isWebPage(body) ? (TITLE.exec(body)?.[1] ?? toPlainText(body)) : (jsonMessage(body) ?? body)
  return clip(text, MESSAGE_MAX) || status || clip(raw, MESSAGE_MAX)
}

function jsonMessage(body: string): string | null {
  if (!/^[{[]/.test(body)) return null
  const { message, error, detail } = asRecord(parsed(body) ?? { message: parsed(`${MESSAGE_FIELD.exec(body)?.[1]}"`) })
  return str(message) || str(asRecord(error).message) || str(error) || str(detail) || null
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    // The text only looked like JSON.
    return null
  }
}
