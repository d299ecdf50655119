// Opens the HTML of a web page for reading: addresses are whole, and pictures and formulas stand where the page's own
// scripts and styles would have brought them.

import { parseHtml } from '../parseMarkup.ts'

/** The attributes in which pages keep the address of a picture until the user scrolls near it. */
const LATE_ADDRESSES = ['data-src', 'data-original', 'data-actualsrc', 'data-lazy-src']

/** The comma after a size, as in "a.png 640w, b.png 2x". An address may hold commas, too. */
const SIZE_END = /,(?=\s)|(?<=\s[\d.]{1,9}[wx]),/

export function openPage(html: string, address: string): Document {
  const page = parseHtml(html)
  const base = page.createElement('base')
  const ownBase = page.querySelector('base')?.getAttribute('href')
  base.href = URL.parse(ownBase ?? '', address)?.href ?? address
  page.head.prepend(base)

  for (const image of page.querySelectorAll('img')) {
    const late = LATE_ADDRESSES.map((name) => image.getAttribute(name)).find(Boolean) ?? largestOffered(image)
    if (late && !image.getAttribute('src')?.startsWith('http')) image.setAttribute('src', late)
    for (const name of LATE_ADDRESSES) image.removeAttribute(name)
    if (image.hasAttribute('src')) image.setAttribute('src', image.src)
  }
  for (const link of page.querySelectorAll<HTMLAnchorElement>('a[href]')) link.setAttribute('href', link.href)
  restoreFormulas(page)
  return page
}

/**
 * Returns the largest of the sizes in which the page offers a picture that has no address of its own, or only a
 * placeholder.
 */
function largestOffered(image: HTMLImageElement): string | undefined {
  if (!/^(data:|$)/.test(image.getAttribute('src') ?? '')) return undefined
  const offers = [image, ...(image.closest('picture')?.querySelectorAll('source') ?? [])]
  const sizes = offers
    .flatMap((offer) => (offer.getAttribute('data-srcset') ?? offer.getAttribute('srcset') ?? '').split(SIZE_END))
    .map((size) => size.trim().split(/\s+/))
    .map(([address, size = '1']) => ({ address, size: Number.parseFloat(size) }))
  return sizes.sort((a, b) => b.size - a.size).find(({ address }) => address)?.address
}

/** A typeset formula falls apart without its page's styles. Its source stands beside it, and the reader typesets that. */
function restoreFormulas(page: Document): void {
  for (const source of page.querySelectorAll('annotation[encoding="application/x-tex"], script[type^="math/tex"]')) {
    const math = source.closest('math')
    const isDisplay = math?.getAttribute('display') === 'block' || source.getAttribute('type')?.includes('display')
    const tex = source.textContent.trim()
    const formula = source.closest('.katex, .mwe-math-element') ?? math ?? source
    formula.replaceWith(isDisplay ? `\\[${tex}\\]` : `\\(${tex}\\)`)
  }
}
