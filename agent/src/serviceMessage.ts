// The runtime hands on a service's refusal as it came: a status, then JSON, or the whole page of a gateway. The user
// reads the one sentence in it.

import { toPlainText } from '@quillmere/core/tools/plainText.ts'
import { asRecord, clip, str } from './content.ts'

const MESSAGE_MAX = 200
/** The client's own words for an empty answer say nothing without the status. */
const STATUS = /^(\d{3})\b:?\s*(?:status code \(no body\))?/
const PAGE = /^(?:\d{3}\b:?)?\s*<(?:!doctype|html|head|body)\b/i
const TITLE = /<title[^>]*>([^<]+)<\/title>/i
/** In JSON that was cut before its end. */
const MESSAGE_FIELD = /"message"\s*:\s*("(?:[^"\\]|\\.)*")/

/** A gateway answers with a web page when the service behind it does not. */
export function isWebPage(raw: string): boolean {
  return PAGE.test(raw)
}

/** On one line and clipped. Never empty for a message that has any text. */
export function serviceMessage(raw: string): string {
  const [prefix = '', status = ''] = STATUS.exec(raw) ?? []
  const body = raw.slice(prefix.length).trim()
  const text = isWebPage(body) ? (TITLE.exec(body)?.[1] ?? toPlainText(body)) : (jsonMessage(body) ?? body)
  return clip(text, MESSAGE_MAX) || status || clip(raw, MESSAGE_MAX)
}

function jsonMessage(body: string): string | null {
  if (!/^[{[]/.test(body)) return null
  const { message, error, detail } = asRecord(parsed(body) ?? parsed(`{${MESSAGE_FIELD.exec(body)?.[0]}}`))
  return str(message) || str(asRecord(error).message) || str(error) || str(detail) || null
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    // Not JSON after all.
    return null
  }
}
