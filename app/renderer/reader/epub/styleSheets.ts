// Makes a style sheet complete in itself: puts in the style sheets, pictures and fonts that it names.

import { pathOf } from './bookAddress.ts'

export interface PageFiles {
  read(url: string): Promise<Uint8Array<ArrayBuffer>>
  /** These two functions return an address that the page may load. */
  loadPicture(url: string): Promise<string>
  loadFont(url: string): Promise<string>
}

const FONT = /\.(ttf|otf|ttc|woff2?)$/i
// These patterns must not search the rest of the text in vain: a hostile sheet could then hold up the window for hours.
const IMPORT = /@import\s+(?:url\(\s*)?["']?([^"')\s;]+)["']?\s*\)?([^;]*);?/
const ADDRESS = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]+))\s*\)/
const REFERENCE = new RegExp(`${IMPORT.source}|${ADDRESS.source}`, 'gi')

/**
 * Returns the text with all that it names put in. `base` is the address of the file that holds the text, `known` the
 * paths of the sheets that are already included.
 */
export async function completeStyles(
  text: string,
  base: string,
  files: PageFiles,
  known = new Set<string>(),
): Promise<string> {
  const replacements = await Promise.all(
    Array.from(text.matchAll(REFERENCE), async ([whole, sheet, condition = '', ...quoted]) => {
      if (sheet === undefined) return completeAddress(whole, quoted.join(''), base, files)
      const imported = await readStyleSheet(sheet, base, files, known)
      return condition.trim() ? `@media ${condition.trim()} { ${imported} }` : imported
    }),
  )
  return text.replace(REFERENCE, () => replacements.shift() ?? '')
}

/**
 * Returns a complete style sheet, or an empty text for a missing one, and for one already included: some sheets import
 * each other in a circle.
 */
export async function readStyleSheet(
  href: string,
  base: string,
  files: PageFiles,
  known = new Set<string>(),
): Promise<string> {
  const url = URL.parse(href, base)?.href
  if (!url || known.has(pathOf(url))) return ''
  known.add(pathOf(url))
  const bytes = await files.read(url).catch(() => new Uint8Array())
  return completeStyles(new TextDecoder().decode(bytes), url, files, known)
}

async function completeAddress(whole: string, href: string, base: string, files: PageFiles): Promise<string> {
  const url = URL.parse(href, base)
  if (!url || url.protocol === 'data:' || href.startsWith('#')) return whole
  const loading = FONT.test(url.pathname) ? files.loadFont(url.href) : files.loadPicture(url.href)
  return `url("${await loading.catch(() => '')}")`
}
