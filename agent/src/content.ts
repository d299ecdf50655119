// Reads values of unknown shape: from the model, from a tool's answer, from a stored chat.

import { isRecord } from '@quillmere/core/isRecord.ts'

export function asRecord(value: unknown): Record<string, unknown> {
  return isRecord(value) ? value : {}
}

export function str(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

/** Returns the parts of a message's content that are of one type. */
export function partsIn(content: unknown, type: string): Array<Record<string, unknown>> {
  return Array.isArray(content) ? content.map(asRecord).filter((part) => part.type === type) : []
}

export function textsIn(content: unknown): string[] {
  return typeof content === 'string' ? [content] : partsIn(content, 'text').map((part) => str(part.text))
}

export function textParts(content: unknown): string {
  return textsIn(content).join('')
}

/** Joins the text into one line and cuts it after `max` characters, with an ellipsis. */
export function clip(text: string, max: number): string {
  const line = text.replace(/\s+/g, ' ').trim()
  return line.length > max ? `${cutAt(line, max)}…` : line
}

/** Cuts the text after `max` code units, but never inside a character that takes two, such as an emoji. */
export function cutAt(text: string, max: number): string {
  return text.slice(0, max).replace(/[\ud800-\udbff]$/, '')
}
