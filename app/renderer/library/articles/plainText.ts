// Turns plain text into HTML. Articles are stored as either. A text file is always plain text (see `isTextFile`); an
// article from the web is HTML if it contains a "<".

const HEADING = /^\d+\s*[|｜.]/
/** A shorter line ends a sentence that was broken to fit a column. */
const SHORT_LINE = 25
const SENTENCE_END = /[.!?。！？…”」』]["'’)）]*$/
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
 * Makes a paragraph of each line, but a short one belongs to the line above if that is long and ends no sentence. Latin
 * letters are half as wide as Chinese characters: a line of them is long at twice their number, which few verses reach.
 */
export function textToArticleHtml(text: string): string {
  const paragraphs: string[] = []
  let above = ''
  for (const written of text.split(/\r\n?|\n/)) {
    const line = written.trim()
    const isHeading = HEADING.test(line)
    const isLatin = isLatinSeam(above, line)
    const isBroken = above.length >= SHORT_LINE * (isLatin ? 2 : 1) && !SENTENCE_END.test(above)
    const isRest = isBroken && line.length < SHORT_LINE && !isHeading
    if (isRest && line) paragraphs.push(`${paragraphs.pop()}${isLatin ? ' ' : ''}${line}`)
    else if (line) paragraphs.push(line)
    above = isRest || isHeading ? '' : line
  }
  return paragraphs
    .map((paragraph) => [HEADING.test(paragraph) ? 'h3' : 'p', escapeHtml(paragraph)])
    .map(([tag, content]) => `<${tag}>${content}</${tag}>`)
    .join('')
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

/** Returns whether a blank belongs between the two texts, since Latin letters meet there. */
export function isLatinSeam(before: string, after: string): boolean {
  return LATIN_END.test(before) && LATIN_START.test(after)
}
