// Puts into a style sheet what it names: other style sheets, pictures and fonts.

export interface PageFiles {
  read(url: string): Promise<Uint8Array<ArrayBuffer>>
  /** Both answer an address that the page may load. */
  loadPicture(url: string): Promise<string>
  loadFont(url: string): Promise<string>
}

const IMPORT = /@import\s+(?:url\(\s*)?["']?([^"')\s;]+)["']?\s*\)?([^;]*);/gi
const ADDRESS = /url\(\s*(["']?)(?!data:|#)(.*?)\1\s*\)/gi
const FONT = /\.(ttf|otf|ttc|woff2?)$/i
/** Style sheets may name each other in a circle. */
const MAX_IMPORT_DEPTH = 4

export async function readStyleSheet(url: string, files: PageFiles, depth = 0): Promise<string> {
  const text = await files.read(url).then(
    (bytes) => new TextDecoder().decode(bytes),
    () => '', // the page can be read without it
  )
  return completeStyles(text, url, files, depth)
}

/** `base` is the address of the file in which the text stands. */
export async function completeStyles(text: string, base: string, files: PageFiles, depth = 0): Promise<string> {
  const withImports = await replaceAll(text, IMPORT, async ([, href = '', condition = '']) => {
    const url = URL.parse(href, base)
    if (!url || depth === MAX_IMPORT_DEPTH) return ''
    const imported = await readStyleSheet(url.href, files, depth + 1)
    return condition.trim() ? `@media ${condition} {${imported}}` : imported
  })
  return replaceAll(withImports, ADDRESS, async ([, , href = '']) => {
    const url = URL.parse(href, base)
    if (!url) return 'url()'
    const address = FONT.test(url.pathname) ? files.loadFont(url.href) : files.loadPicture(url.href)
    return `url("${await address.catch(() => '')}")`
  })
}

async function replaceAll(
  text: string,
  pattern: RegExp,
  replace: (match: RegExpExecArray) => Promise<string>,
): Promise<string> {
  const replacements = await Promise.all(Array.from(text.matchAll(pattern), replace))
  return text.replace(pattern, () => replacements.shift() ?? '')
}
