// Finds the direction of each block of an article. Arabic, Hebrew and Persian run from right to left, with their lists,
// quotes and tables, also when the page does not say so.

/** The elements with a direction of their own. The items of a list and the cells of a table follow the whole. */
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, dl, blockquote, table, figcaption, details, div, section'
/** The blocks of the character table for scripts that run from right to left. */
const FROM_RIGHT = /[\u0590-\u08FF\uFB1D-\uFDFF\uFE70-\uFEFC]/g
const LETTERS = /\p{L}/gu
/** The number of characters at the beginning of a block that tell its direction. */
const TELLING_LENGTH = 2000

/**
 * Sets the direction of each block. A direction that the page names holds for all that it encloses. Articles in other
 * scripts are left alone.
 */
export function findDirections(article: HTMLElement): void {
  article.removeAttribute('dir')
  if (article.textContent.search(FROM_RIGHT) === -1) return
  const blocks = [...article.querySelectorAll<HTMLElement>(BLOCKS)].filter((block) => !block.closest('[dir]'))
  const isMostlyFromRight = shareFromRight(article) > 0.5
  for (const block of [article, ...blocks]) {
    const share = shareFromRight(block)
    // Arabic prose may name so many things in English that most of its letters are Latin.
    if (share >= 0) block.dir = share > (isMostlyFromRight ? 0 : 0.5) ? 'rtl' : 'ltr'
  }
}

/**
 * Returns the share of the letters that run from right to left, or -1 for a block without letters, which follows the
 * text around it.
 */
function shareFromRight({ textContent }: HTMLElement): number {
  const text = textContent.slice(0, TELLING_LENGTH)
  const letters = text.match(LETTERS)?.length ?? 0
  return letters === 0 ? -1 : (text.match(FROM_RIGHT)?.length ?? 0) / letters
}
