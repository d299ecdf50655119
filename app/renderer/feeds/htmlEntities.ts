// Character references in the titles and summaries of feeds, which are often escaped once or twice too often.

const DECODE_PASSES_MAX = 3
/**
 * The groups are decimal, hexadecimal and name, and one of them is set per match. The semicolon is
 * required, so a bare "&" in a title or link is left alone.
 */
const REFERENCE = /&(?:#(\d+)|#[xX]([\da-fA-F]+)|([a-zA-Z][a-zA-Z\d]*));/g

/**
 * Pairs of a name and its sign, separated by single spaces. A sign must be one UTF-16 unit, since
 * the pattern that splits the pairs takes one.
 */
const ENTITIES =
  'amp & lt < gt > quot " apos \' nbsp \u00a0 shy \u00ad zwj \u200d zwnj \u200c ensp \u2002 emsp \u2003 ' +
  'thinsp \u2009 hellip … mdash — ndash – lsquo ‘ rsquo ’ ldquo “ rdquo ” sbquo ‚ bdquo „ laquo « raquo » ' +
  'lsaquo ‹ rsaquo › middot · bull • copy © reg ® trade ™ times × divide ÷ deg ° plusmn ± para ¶ sect § euro € ' +
  'pound £ yen ¥ cent ¢ eacute é Eacute É egrave è Egrave È ecirc ê Ecirc Ê euml ë Euml Ë aacute á Aacute Á ' +
  'agrave à Agrave À acirc â Acirc Â auml ä Auml Ä atilde ã Atilde Ã aring å Aring Å ccedil ç Ccedil Ç iacute í ' +
  'Iacute Í igrave ì Igrave Ì icirc î Icirc Î iuml ï Iuml Ï ntilde ñ Ntilde Ñ oacute ó Oacute Ó ograve ò ' +
  'Ograve Ò ocirc ô Ocirc Ô ouml ö Ouml Ö otilde õ Otilde Õ oslash ø Oslash Ø uacute ú Uacute Ú ugrave ù ' +
  'Ugrave Ù ucirc û Ucirc Û uuml ü Uuml Ü yacute ý Yacute Ý yuml ÿ Yuml Ÿ szlig ß'
/**
 * A Map finds only these names; a plain object would also answer to "constructor".
 */
const FEED_NAMED_ENTITIES = new Map(Array.from(ENTITIES.matchAll(/(\w+) (.)/g), ([, name, sign]) => [name, sign]))

/** A reference that names no character stays as it is written. */
export function decodeHtmlEntities(text: string): string {
  let decoded = text
  // Each pass removes one level of escaping: "&amp;amp;lt;" becomes "&amp;lt;", then "&lt;", then
  // "<".
  for (let pass = 0; pass < DECODE_PASSES_MAX && decoded.includes('&'); pass++) decoded = decodeEntitiesOnce(decoded)
  return decoded
}

function decodeEntitiesOnce(text: string): string {
  return text.replace(REFERENCE, (reference, decimal?: string, hexadecimal?: string, name?: string) => {
    if (name) return FEED_NAMED_ENTITIES.get(name) ?? reference
    const code = Number(decimal ?? `0x${hexadecimal}`)
    // Zero and the surrogates name no character, and String.fromCodePoint throws above 0x10ffff.
    const isCharacter = code > 0 && code <= 0x10ffff && (code < 0xd800 || code > 0xdfff)
    return isCharacter ? String.fromCodePoint(code) : reference
  })
}
