// Cleans the HTML of articles, posts and feeds. It comes from strangers, so it passes here when it is stored and again
// when it is shown: what stays is the text with its structure, its pictures and its formulas.

import createDOMPurify from 'dompurify'

const TEXT = `a abbr address article aside b bdi bdo big blockquote br center cite code dd del details dfn div dl dt em
  figcaption figure footer h1 h2 h3 h4 h5 h6 header hgroup hr i img ins kbd li main mark nav ol p pre q rp rt ruby s
  samp section small span strike strong sub summary sup time tt u ul var wbr`
const TABLES = 'caption col colgroup table tbody td tfoot th thead tr'
const FORMULAS = `math menclose merror mfrac mi mmultiscripts mn mo mover mpadded mphantom mprescripts mroot mrow ms
  mspace msqrt mstyle msub msubsup msup mtable mtd mtext mtr munder munderover`
// Classes and ids are missing: with them a text could take on the look of the interface, or be taken for a part of it.
const ATTRIBUTES = `alt cite colspan datetime dir headers height href lang open reversed rowspan scope span src start
  style title value width data-src accent display displaystyle linethickness lspace mathvariant notation rspace stretchy`

const STYLE_PROPERTY_WHITELIST = new Set(
  `text-align text-indent font-weight font-style font-size line-height letter-spacing word-break white-space
  text-decoration text-decoration-line margin margin-top margin-right margin-bottom margin-left padding padding-top
  padding-right padding-bottom padding-left width height max-width min-width border border-top border-right
  border-bottom border-left border-width border-style border-radius vertical-align`.split(/\s+/),
)
const UNSAFE_STYLE_VALUE = /[()"'\\]|javascript/i
const MAX_STYLE_LENGTH = 1000

/** The addresses of pictures that were saved on this machine begin with this. */
export const LOCAL_FILE = 'asset://localhost/'

const words = (text: string) => text.split(/\s+/)
const SETTINGS = {
  ALLOWED_TAGS: [TEXT, TABLES, FORMULAS].flatMap(words),
  ALLOWED_ATTR: words(ATTRIBUTES),
  ALLOW_ARIA_ATTR: false,
  ALLOW_DATA_ATTR: false,
  // An annotation repeats its formula as source text, which would show beside the formula.
  ADD_FORBID_CONTENTS: ['annotation', 'button', 'select', 'textarea'],
}

// An instance of its own, since hooks apply to every use of an instance.
const purifier = createDOMPurify(window)

purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
  if (attribute.attrName === 'style') {
    attribute.attrValue = cleanStyleAttribute(attribute.attrValue)
    attribute.keepAttr = attribute.attrValue !== ''
  }
  const isLocalPicture = element.nodeName === 'IMG' && attribute.attrName === 'src'
  if (isLocalPicture && attribute.attrValue.startsWith(LOCAL_FILE)) attribute.forceKeepAttr = true
})
purifier.addHook('afterSanitizeAttributes', (element) => {
  if (element.nodeName === 'IMG') element.setAttribute('referrerpolicy', 'no-referrer')
})

export function sanitizeArticleHtml(html: string | HTMLElement): string {
  return purifier.sanitize(html, SETTINGS)
}

function cleanStyleAttribute(style: string): string {
  const declarations = style.split(';').flatMap((declaration) => {
    const [name = '', ...rest] = declaration.split(':')
    const property = name.trim().toLowerCase()
    const value = rest.join(':').trim()
    const isKept = value && STYLE_PROPERTY_WHITELIST.has(property) && !UNSAFE_STYLE_VALUE.test(value)
    return isKept ? `${property}: ${value}` : []
  })
  const kept = declarations.join('; ')
  return kept.length > MAX_STYLE_LENGTH ? '' : kept
}
