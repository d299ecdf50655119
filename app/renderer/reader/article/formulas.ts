// The TeX in an article. The typesetter is large, so it is loaded only for an article that has formulas.

/** Prices are none: in "$5 and $10" a blank stands before the second sign, in "$5/$10" a digit behind it. */
const INLINE = /(?<![\\$])\$(?![\s$])([^$]*[^\s\\$])\$(?![\d$])/g
const MATH_IGNORED_TAGS = ['script', 'noscript', 'style', 'textarea', 'pre', 'code', 'option', 'a']
/** Nobody sees it, but it is what gets selected and copied in place of the formula. */
const SOURCE_CLASS = 'formula-source'
const UNTOUCHED = [...MATH_IGNORED_TAGS, '.katex', `.${SOURCE_CLASS}`].join()

export function hasMathMarkers(text: string): boolean {
  return /\$\$|\\\[|\\\(/.test(text) || text.search(INLINE) >= 0
}

/** A formula that cannot be typeset shows its source. */
export async function renderArticleMath(article: HTMLElement): Promise<void> {
  const texts = textsIn(article).filter(
    ({ data, parentElement }) => hasMathMarkers(data) && !parentElement?.closest(UNTOUCHED),
  )
  if (texts.length === 0) return
  const { typeset } = await import('./typeset.ts')
  for (const text of texts) text.data = text.data.replace(INLINE, '\\($1\\)')
  for (const element of new Set(texts.map((text) => text.parentElement))) {
    if (element) typeset(element, MATH_IGNORED_TAGS)
  }
  for (const formula of article.querySelectorAll('.katex')) {
    const source = document.createElement('span')
    source.className = SOURCE_CLASS
    source.ariaHidden = 'true'
    const sign = formula.closest('.katex-display') ? '$$' : '$'
    source.textContent = sign + formula.querySelector('annotation')?.textContent + sign
    formula.before(source)
  }
}

/** The same range with the sources of its formulas alone. */
export function readableRange(range: Range): Range {
  const contents = range.cloneContents()
  for (const formula of contents.querySelectorAll('.katex')) formula.remove()
  const readable = document.createRange()
  readable.selectNodeContents(contents)
  return readable
}

function textsIn(element: HTMLElement): Text[] {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
