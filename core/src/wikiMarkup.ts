// The page syntax that every process must read in the same way: wiki links, block ids, and the rule that a page's
// title is its file name and not a heading in its body.

/** The marker of a level-1 heading. Group 1: the spaces before it. */
export const ATX_H1 = /^( {0,3})#(?=[ \t]|$)/

/** The block id by which other pages cite a paragraph or heading. Group 1: the id. */
export const BLOCK_ID_TAIL = /[ \t]\^([a-z0-9]{4,12})[ \t]*$/

/** The start of a list item. An empty item may lack the blank after its marker. */
export const LIST_MARKER = /^[ \t]*(?:[-*+]|\d+[.)])(?:[ \t]+|$)/

/** Returns the pattern of the text between "[[" and "]]": one line, with at most one level of square brackets. */
export function wikiLinkText(exclude = ''): string {
  const plain = `[^\\[\\]\\n${exclude.replace(/[\\\][^-]/g, '\\$&')}]`
  return `(?:${plain}|\\[${plain}*\\])+`
}

export const WIKI_LINK_INNER = wikiLinkText()

/** Returns a pattern for wiki links. Group 1: the text between the brackets. */
export function wikiLinkRegExp(flags = 'g'): RegExp {
  return new RegExp(`\\[\\[(${WIKI_LINK_INNER})\\]\\]`, flags)
}

export function sameTitle(a: string, b: string): boolean {
  const plain = (title: string) => title.trim().replace(/\s+/g, ' ').toLowerCase()
  return plain(a) === plain(b)
}

/** Returns the text of a level-1 heading line, without marker, block id and closing hashes. */
export function headingText(line: string): string {
  return line
    .replace(ATX_H1, '')
    .replace(BLOCK_ID_TAIL, '')
    .replace(/(?:^|[ \t])#+[ \t]*$/, '')
    .trim()
}

export type LeadingTitleChange = 'none' | 'removed' | 'demoted'

/**
 * Removes a level-1 heading at the start of the body if it repeats the title, and makes any other level 2. A heading
 * with a block id always stays, since other pages may cite it.
 */
export function normalizeLeadingTitle(body: string, pageTitle: string): { body: string; change: LeadingTitleChange } {
  const firstCharacter = body.search(/\S/)
  if (firstCharacter < 0) return { body, change: 'none' }
  const start = body.lastIndexOf('\n', firstCharacter) + 1
  const end = body.indexOf('\n', start) + 1 || body.length
  const line = body.slice(start, end).replace(/\r?\n$/, '')
  if (!ATX_H1.test(line)) return { body, change: 'none' }

  const before = body.slice(0, start)
  if (sameTitle(headingText(line), pageTitle) && !BLOCK_ID_TAIL.test(line)) {
    return { body: before + body.slice(end).replace(/^(?:[ \t]*\r?\n)+/, ''), change: 'removed' }
  }
  return { body: before + body.slice(start).replace('#', '##'), change: 'demoted' }
}
