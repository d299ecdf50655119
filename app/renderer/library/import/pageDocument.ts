// Opens the HTML of a web page for reading: addresses are whole, and pictures and formulas stand where the page's own
// scripts and styles would have brought them.

/** Where pages keep the address of a picture until the reader comes near it. */
const LATE_ADDRESSES = ['data-src', 'data-original', 'data-actualsrc', 'data-lazy-src']
const NAMED_ELEMENTS = 'form, button, fieldset, input, output, select, textarea, img, embed, iframe, object'
const CONTAINER_TAG =
  /<(\/?)(?:article|aside|blockquote|center|details|div|dl|figure|footer|header|main|nav|ol|section|ul)(?=[\s/>])[^<>]*>/gi
/** Several times as deep as real pages go. */
const MAX_DEPTH = 200

export function openPage(html: string, address: string): Document {
  const page = new DOMParser().parseFromString(withoutDeepNesting(html), 'text/html')
  removeShadowingNames(page)
  const base = page.createElement('base')
  const ownBase = page.querySelector('base')?.getAttribute('href')
  base.href = URL.parse(ownBase ?? '', address)?.href ?? address
  page.head.prepend(base)

  for (const image of page.querySelectorAll('img')) {
    const late = LATE_ADDRESSES.map((name) => image.getAttribute(name)).find(Boolean)
    if (late && !image.getAttribute('src')?.startsWith('http')) image.setAttribute('src', late)
    for (const name of LATE_ADDRESSES) image.removeAttribute(name)
    if (image.hasAttribute('src')) image.setAttribute('src', image.src)
  }
  for (const link of page.querySelectorAll<HTMLAnchorElement>('a[href]')) link.setAttribute('href', link.href)
  restoreFormulas(page)
  return page
}

/** The parser's time grows with the square of the depth: 40,000 nested divs stop the window for seconds. */
function withoutDeepNesting(html: string): string {
  let depth = 0
  return html.replace(CONTAINER_TAG, (tag, slash: string) => {
    if (!slash) return ++depth > MAX_DEPTH ? '<br>' : tag
    const isTooDeep = depth > MAX_DEPTH
    depth = Math.max(0, depth - 1)
    return isTooDeep ? '' : tag
  })
}

/**
 * These elements stand under their names as properties of their form or document: `<input name=parentNode>` would send
 * every walk up the tree round in a circle. Until they are gone, only the prototypes' methods can be trusted.
 */
function removeShadowingNames(page: Document): void {
  for (const element of Document.prototype.querySelectorAll.call(page, NAMED_ELEMENTS))
    for (const attribute of ['name', 'id']) Element.prototype.removeAttribute.call(element, attribute)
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
