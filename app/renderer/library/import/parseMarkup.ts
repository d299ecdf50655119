// Parses the markup of strangers, from the web or from a book, into a document that is safe to walk and to lay out.

const NAMED_ELEMENTS = 'form, button, fieldset, input, output, select, textarea, img, embed, iframe, object'
const CONTAINER_TAG =
  /<(\/?)(?:article|aside|blockquote|center|details|div|dl|figure|footer|header|main|nav|ol|section|ul)(?=[\s/>])[^<>]*>/gi
/** Several times as deep as real pages go. */
const MAX_DEPTH = 200
/**
 * Near this depth the HTML parser stops nesting by itself. The XML parser goes on, and laying that out crashes the
 * window.
 */
const MAX_XML_DEPTH = 500

/** Names of other entities count as text: XML does not know them. */
const BARE_AMPERSAND = /&(?!(?:amp|lt|gt|quot|apos|#\d+|#x[\da-f]+);)/gi

export function parseHtml(html: string): Document {
  return withoutShadowingNames(new DOMParser().parseFromString(withoutDeepNesting(html), 'text/html'))
}

/**
 * Parses XHTML and other XML. A page that is not well-formed is read as HTML. Any other such text is forgiven its bare
 * "&", as in a title, and blanks before its first tag; otherwise it gives a document with a `parsererror`.
 */
export function parseXhtml(text: string): Document {
  // Many books were only ever tried in programs that forgive such mistakes.
  const isPage = /<html[\s>]/i.test(text)
  const strict = parseXml(text)
  const document = isBroken(strict) && !isPage ? parseXml(text.trimStart().replace(BARE_AMPERSAND, '&amp;')) : strict
  const needsHtml = (isPage && isBroken(document)) || isDeeperThan(MAX_XML_DEPTH, document.documentElement)
  return needsHtml ? parseHtml(text) : document
}

const isBroken = (document: Document) => document.querySelector('parsererror') !== null

function parseXml(text: string): Document {
  return withoutShadowingNames(new DOMParser().parseFromString(text, 'application/xhtml+xml'))
}

function isDeeperThan(levels: number, element: Element): boolean {
  if (levels === 0) return true
  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    if (isDeeperThan(levels - 1, child)) return true
  }
  return false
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
 * Removes the names and ids that would hide a property of a form or document: `<input name=parentNode>` would send
 * every walk up the tree round in a circle. Until they are gone, only the prototypes' methods can be trusted.
 */
function withoutShadowingNames(page: Document): Document {
  const { querySelector, querySelectorAll } = Document.prototype
  const { matches, removeAttribute } = Element.prototype
  // Links in a book lead to its pictures by their ids, and only inside a form does an id hide a property.
  const keepsPictureIds = !querySelector.call(page, 'form')
  for (const element of querySelectorAll.call(page, NAMED_ELEMENTS)) {
    removeAttribute.call(element, 'name')
    if (!(keepsPictureIds && matches.call(element, 'img'))) removeAttribute.call(element, 'id')
  }
  return page
}
