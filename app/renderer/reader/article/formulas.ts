// The TeX in an article. The typesetter is large, so it is loaded only for an article that has formulas.

/**
 * A formula inside a line. Prices do not match: in "$5 and $10" a blank stands before the second sign, in "$5/$10" a
 * digit after it.
 */
const INLINE = /(?<![\\$])\$(?![\s$])([^$]*[^\s\\$])\$(?![\d$])/g
const MATH_IGNORED_TAGS = ['script', 'noscript', 'style', 'textarea', 'pre', 'code', 'option', 'a']
const UNTOUCHED = [...MATH_IGNORED_TAGS, '.katex'].join()

export function hasMathMarkers(text: string): boolean {
  return /\$\$|\\\[|\\\(/.test(text) || text.search(INLINE) >= 0
}

/** Typesets the formulas. One that cannot be typeset shows its source. */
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
}

/** Returns the range, extended so that it cuts no formula in two. */
export function aroundFormulas(range: Range): Range {
  const whole = range.cloneRange()
  const first = formulaAround(range.startContainer)
  const last = formulaAround(range.endContainer)
  if (first) whole.setStartBefore(first)
  if (last) whole.setEndAfter(last)
  return whole
}

/**
 * Copies the contents of the range, with the TeX of each formula in its place: the text of a typeset formula is a heap
 * of letters.
 */
export function readableContents(range: Range): DocumentFragment {
  const contents = range.cloneContents()
  for (const formula of contents.querySelectorAll('.katex')) {
    const sign = formula.closest('.katex-display') ? '$$' : '$'
    formula.replaceWith(sign + formula.querySelector('annotation')?.textContent + sign)
  }
  return contents
}

function formulaAround(node: Node): Element | null | undefined {
  return (node instanceof Element ? node : node.parentElement)?.closest('.katex')
}

function textsIn(element: HTMLElement): Text[] {
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts
}
