// Puts into a style sheet what it names: other style sheets, pictures and fonts.

import { pathOf } from './bookAddress.ts'

export interface PageFiles {
  read(url: string): Promise<Uint8Array<ArrayBuffer>>
  /** Both answer an address that the page may load. */
  loadPicture(url: string): Promise<string>
  loadFont(url: string): Promise<string>
}

const FONT = /\.(ttf|otf|ttc|woff2?)$/i
// Neither may search the rest of the text in vain: a hostile sheet could hold up the window for hours.
const IMPORT = /@import\s+(?:url\(\s*)?["']?([^"')\s;]+)["']?\s*\)?([^;]*);?/
const ADDRESS = /url\(\s*(?:"([^"]*)"|'([^']*)'|([^"'()\s]+))\s*\)/
const REFERENCE = new RegExp(`${IMPORT.source}|${ADDRESS.source}`, 'gi')

/** `base` is the address of the file in which the text stands, `known` the paths of the sheets that are already in. */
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

/** Empty for a sheet that is missing, or that is already in: some name each other in a circle. */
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
