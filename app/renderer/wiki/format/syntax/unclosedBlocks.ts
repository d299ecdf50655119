// Typed text is written unescaped, with one exception. A line such as "```" or "<!--" opens a block that runs until it
// is closed: left open, it would take all that follows it when the page is read again. Such a line gets a backslash.

const HTML_OPENING = /<(?:\?|!--|!\[CDATA\[|![a-z]|(?:script|pre|style|textarea)(?![^\s>]))/
const OPENING = new RegExp(`^ {0,3}(?=\`{3,}[^\`\\n]*$|~~~|${HTML_OPENING.source})|^(?=\\$\\$)`, 'im')

const CLOSED_BLOCKS = [
  /(?<ticks>`{3,})[^`\n]*\n.*?^ {0,3}\k<ticks>`*[ \t]*$/,
  /(?<tildes>~{3,})(?!~).*?^ {0,3}\k<tildes>~*[ \t]*$/,
  /\$\$.*?\$\$/,
  /<\?.*?\?>|<!--.*?-->|<!\[CDATA\[.*?\]\]>|<![a-z][^>]*>/,
  /<(?<tag>script|pre|style|textarea)[\s>].*?<\/\k<tag>>/,
]
const BLOCK = new RegExp(
  `(?:${OPENING.source})(?<closed>${CLOSED_BLOCKS.map(({ source }) => source).join('|')})?`,
  'gims',
)

/** A line of its own between joined paragraphs. */
const SEPARATOR = '\n\0\n'

export interface WrittenBlock {
  text: string
  isParagraph: boolean
}

export function opensBlock(paragraph: string): boolean {
  return OPENING.test(paragraph)
}

/**
 * Returns the texts of neighbouring blocks, with a backslash before each opening that is never closed. What one
 * paragraph opens and one of the next closes is meant so, and stays.
 */
export function escapeUnclosedBlocks(blocks: readonly WrittenBlock[]): string[] {
  const runs: WrittenBlock[][] = []
  for (const block of blocks) {
    const run = runs.at(-1)
    if (block.isParagraph && run?.[0]?.isParagraph) run.push(block)
    else runs.push([block])
  }
  return runs.flatMap((run) => {
    const texts = run.map(({ text }) => text)
    if (!run[0]?.isParagraph || !texts.some(opensBlock) || texts.some((text) => text.includes('\0'))) return texts
    return texts
      .join(SEPARATOR)
      .replace(BLOCK, (found, closed) => (closed ? found : `${found}\\`))
      .split(SEPARATOR)
  })
}
