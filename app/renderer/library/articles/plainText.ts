// Turns plain text into HTML. Articles are stored as either. A text file is always plain text (see `isTextFile`); an
// article from the web is HTML if it contains a "<".

const HEADING = /^\d+\s*[|｜.]/
/** A shorter line ends a sentence that was broken to fit a column. */
const SHORT_LINE = 25
const INDENT = /^(\u3000|\t| {2})/
const SENTENCE_END = /[。！？…”」』]$/
/** Quotes and dashes count as Latin or Chinese according to their neighbours. */
const LATIN_END = /[\p{Script=Latin}!-~][\s”’…–—]*$/u
const LATIN_START = /^[“‘…–—]*[\p{Script=Latin}!-~]/u

export function escapeHtml(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;')
}

/** Returns a plain text from the web as it is stored: as HTML if it has a "<", which would be taken for markup. */
export function toStoredText(text: string): string {
  return text.includes('<') ? textToArticleHtml(text) : text
}

/**
 * A short line joins the paragraph before it. In poems and novels most lines are short without belonging together:
 * `keepsLines` shows them one below the other. They stay one paragraph, because stored positions count these.
 */
export function textToArticleHtml(text: string, { keepsLines = false } = {}): string {
  const parts: string[] = []
  let paragraph: string[] = []
  let isSetOff = false
  function endParagraph(): void {
    if (paragraph.length > 0) parts.push(`<p>${escapeHtml(joinLines(paragraph)).replaceAll('\n', '<br>')}</p>`)
    paragraph = []
  }
  for (const written of text.split(/\r\n?|\n/)) {
    const line = written.trim()
    isSetOff ||= !line || INDENT.test(written)
    if (!line) continue
    const before = paragraph.at(-1)
    if (HEADING.test(line)) {
      endParagraph()
      parts.push(`<h3>${escapeHtml(line)}</h3>`)
    } else if (before !== undefined && (/[：:]$/.test(before) || line.length < SHORT_LINE)) {
      // Latin letters are half as wide as Chinese characters: a line of them is short up to twice the length.
      const isBelowShort = before.trim().length < SHORT_LINE * (isLatinSeam(before, line) ? 2 : 1)
      const isOwnLine = keepsLines && (isSetOff || isBelowShort || SENTENCE_END.test(before))
      paragraph.push(isOwnLine ? `\n${line}` : line)
    } else {
      endParagraph()
      paragraph = [line]
    }
    isSetOff = false
  }
  endParagraph()
  return parts.join('')
}

/** Makes a paragraph of each line that is not empty. */
export function textToParagraphs(text: string): string {
  return linesOf(text)
    .map((line) => `<p>${escapeHtml(line)}</p>`)
    .join('')
}

function linesOf(text: string): string[] {
  return text
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean)
}

/** Chinese lines are joined as they are; words in Latin letters would grow together. */
function joinLines(lines: readonly string[]): string {
  return lines.reduce((joined, line, index) => {
    const needsBlank = isLatinSeam(lines[index - 1] ?? '', line)
    return joined + (needsBlank ? ' ' : '') + line
  })
}

/** Returns whether a blank belongs between the two texts, since Latin letters meet there. */
export function isLatinSeam(before: string, after: string): boolean {
  return LATIN_END.test(before) && LATIN_START.test(after)
}
