// Splits a markdown page into its header (frontmatter) lines and its body. Each line keeps its own line end, so that an
// edit of the header can keep all other bytes.

export const BYTE_ORDER_MARK = '\uFEFF'

export interface Line {
  content: string
  /** Empty if the last line has no line end. */
  end: '\r\n' | '\n' | ''
}

export interface MarkdownPage {
  /** The byte-order mark, or nothing. */
  mark: string
  /** Null for a page without a header, and if the opening fence is never closed. */
  header: { opening: Line; lines: Line[]; closing: Line } | null
  isUnclosed: boolean
  /** Everything after the line of the closing fence. */
  body: string
}

const KEY_LINE = /^([ \t]*)([A-Za-z_][\w-]*)[ \t]*:(.*)$/s

/** Splits the page. Reads no further than the closing fence, however long the page is. */
export function splitMarkdownPage(text: string): MarkdownPage {
  const mark = text.startsWith(BYTE_ORDER_MARK) ? BYTE_ORDER_MARK : ''
  const withoutHeader = { mark, header: null, body: text.slice(mark.length) }
  const opening = lineAt(text, mark.length)
  if (opening.content.trim() !== '---') return { ...withoutHeader, isUnclosed: false }
  const lines: Line[] = []
  for (let offset = mark.length + lengthOf(opening); offset < text.length; ) {
    const line = lineAt(text, offset)
    offset += lengthOf(line)
    if (['---', '...'].includes(line.content.trim())) {
      return { mark, header: { opening, lines, closing: line }, isUnclosed: false, body: text.slice(offset) }
    }
    lines.push(line)
  }
  return { ...withoutHeader, isUnclosed: true }
}

/**
 * Returns the body, and as its head everything before it, including a byte-order mark: `head + body` is the text again.
 */
export function splitPage(text: string): { head: string; body: string } {
  const { body } = splitMarkdownPage(text)
  return { head: text.slice(0, text.length - body.length), body }
}

export function lineAt(text: string, offset: number): Line {
  const feed = text.indexOf('\n', offset)
  if (feed < 0) return { content: text.slice(offset), end: '' }
  return feed > offset && text[feed - 1] === '\r'
    ? { content: text.slice(offset, feed - 1), end: '\r\n' }
    : { content: text.slice(offset, feed), end: '\n' }
}

export function joinLines(lines: readonly Line[]): string {
  return lines.map(({ content, end }) => content + end).join('')
}

export function parseKeyLine(line: string): { key: string; rawValue: string; isNested: boolean } | null {
  const match = KEY_LINE.exec(line)
  if (!match) return null
  const [, indentation, key = '', rawValue = ''] = match
  return { key, rawValue, isNested: indentation !== '' }
}

export function isBlankLine(line: string): boolean {
  return line.trim() === ''
}

export function isListItemLine(line: string): boolean {
  return /^[ \t]*-(?:[ \t]|$)/.test(line)
}

export function indentationOf(line: string): number {
  return line.search(/[^ \t]|$/)
}

/** Returns the position of the first line that no longer belongs to the top-level key at `keyAt`. */
export function endOfKey(lines: readonly string[], keyAt: number): number {
  const belongs = (line: string) => isBlankLine(line) || indentationOf(line) > 0 || isListItemLine(line)
  let end = keyAt + 1
  while (end < lines.length && belongs(lines[end] ?? '')) end++
  return end
}

function lengthOf({ content, end }: Line): number {
  return content.length + end.length
}
