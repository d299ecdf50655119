// Makes the books that tests and benchmarks read.

import { crc32, deflateRawSync } from 'node:zlib'

export interface EpubPage {
  /** The markup inside the page's body. */
  body: string
  /** The page's path, by default "page-1.xhtml" and so on. */
  href?: string
  /**
   * Markup that goes into the page's head after its title, such as a link to a style sheet.
   */
  head?: string
}

/**
 * An entry of the contents. Its `parts` become a list nested below it, to any depth.
 */
export interface EpubContents {
  label: string
  href: string
  parts?: readonly EpubContents[]
}

export interface EpubOptions {
  /** The pages. A string is the body of one. */
  pages: ReadonlyArray<string | EpubPage>
  /**
   * Version 3 gets an XHTML navigation page, version 2 an NCX file that the spine names in its
   * `toc` attribute.
   */
  version?: 2 | 3
  /** The book's title. An empty text leaves its element out. */
  title?: string
  author?: string
  language?: string
  /** The table of contents, by default an entry for every page. */
  contents?: readonly EpubContents[]
  /** The path of the contents file. `contents` is written relative to it. */
  contentsPath?: string
  pageDirection?: 'ltr' | 'rtl'
  /** True if all pages have one fixed size, like a comic's. */
  isFixed?: boolean
  /** Pictures, styles and fonts, beside the pages. */
  files?: Record<string, string | Uint8Array>
  /** Files by their path in the archive, where they may replace the usual ones; null leaves a file out. */
  archiveFiles?: Record<string, string | Uint8Array | null>
}

/**
 * Media types by file extension, which the manifest looks up in lower case. A new kind of file in
 * a book needs its extension here.
 */
const TYPES: Record<string, string> = {
  css: 'text/css',
  gif: 'image/gif',
  jpg: 'image/jpeg',
  ncx: 'application/x-dtbncx+xml',
  otf: 'font/otf',
  png: 'image/png',
  svg: 'image/svg+xml',
  ttf: 'font/ttf',
  xhtml: 'application/xhtml+xml',
}

/**
 * Collects the files of the book in one record and has `zip` pack them. Later entries replace
 * earlier ones with the same path: first the usual files, then the pages, then `files`, and
 * `archiveFiles` last.
 */
export function epub(options: EpubOptions): Uint8Array<ArrayBuffer> {
  const { version = 3, title = 'A Book', author = 'Someone', language = 'en', pageDirection = 'ltr' } = options
  // The number counts all pages, also those with a path of their own: after a page called
  // "start.xhtml", a plain string becomes "page-2.xhtml".
  const pages = options.pages.map((page, index) => ({
    href: `page-${index + 1}.xhtml`,
    head: '',
    ...(typeof page === 'string' ? { body: page } : page),
  }))
  const contentsPath = options.contentsPath ?? (version === 3 ? 'nav.xhtml' : 'toc.ncx')
  const contents = options.contents ?? pages.map(({ href }, index) => ({ label: `Page ${index + 1}`, href }))

  // Only the manifest encodes the path. "my page.xhtml" is listed as "my%20page.xhtml", while the
  // archive keeps the space, since readers decode the link before they look for the file.
  const item = (href: string, id: string, more = '') =>
    `<item id="${id}" href="${encodeURI(href)}" media-type="${TYPES[href.split('.').at(-1) ?? '']}"${more}/>`
  const element = (name: string, text: string) => (text ? `<dc:${name}>${escapeText(text)}</dc:${name}>` : '')
  const description = `<?xml version="1.0"?>
    <package xmlns="http://www.idpf.org/2007/opf" version="${version}.0" unique-identifier="id">
      <metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:identifier id="id">urn:book</dc:identifier>
        ${element('title', title)}${element('creator', author)}${element('language', language)}
        ${options.isFixed ? '<meta property="rendition:layout">pre-paginated</meta>' : ''}</metadata>
      <manifest>${item(contentsPath, 'contents', version === 3 ? ' properties="nav"' : '')}
        ${pages.map(({ href }, index) => item(href, `page-${index}`)).join('\n')}
        ${Object.keys(options.files ?? {})
          .map((href, index) => item(href, `file-${index}`))
          .join('\n')}</manifest>
      <spine page-progression-direction="${pageDirection}"${version === 2 ? ' toc="contents"' : ''}>
        ${pages.map((_, index) => `<itemref idref="page-${index}"/>`).join('\n')}</spine>
    </package>`

  // `mimetype` has to stay the first key, because `zip` writes the files in the order of the
  // record. Replacing its value through `archiveFiles` keeps it in first place.
  const files: Record<string, string | Uint8Array | null> = {
    mimetype: 'application/epub+zip',
    'META-INF/container.xml': `<?xml version="1.0"?>
      <container xmlns="urn:oasis:names:tc:opendocument:xmlns:container" version="1.0"><rootfiles>
      <rootfile full-path="book/package.opf" media-type="application/oebps-package+xml"/></rootfiles></container>`,
    'book/package.opf': description,
    [`book/${contentsPath}`]: version === 3 ? navigation(contents) : ncx(contents),
  }
  for (const { href, head, body } of pages) files[`book/${href}`] = page(head, body)
  for (const [href, content] of Object.entries(options.files ?? {})) files[`book/${href}`] = content
  return zip({ ...files, ...options.archiveFiles })
}

/**
 * Writes each file as a local header with its data, then the central directory, which repeats the
 * headers with their offsets, then the end record that tells where the directory starts. A file
 * whose content is null appears in neither.
 */
export function zip(files: Record<string, string | Uint8Array | null>): Uint8Array<ArrayBuffer> {
  const pieces: Uint8Array[] = []
  const directory: Uint8Array[] = []
  let offset = 0
  for (const [path, content] of Object.entries(files)) {
    if (content === null) continue
    const name = Buffer.from(path)
    const bytes = Buffer.from(content)
    // An EPUB begins with this file, uncompressed, so that programs recognise the format.
    const isStored = path === 'mimetype'
    const packed = isStored ? bytes : deflateRawSync(bytes, { level: 1 })
    // These 26 bytes are the same in the local header and in the directory, so one buffer serves
    // both. Date and time stay zero, which keeps the clock out of the archive.
    const about = Buffer.alloc(26)
    about.writeUInt16LE(20, 0)
    about.writeUInt16LE(0x800, 2) // names are UTF-8
    about.writeUInt16LE(isStored ? 0 : 8, 4)
    about.writeUInt32LE(crc32(bytes), 10)
    about.writeUInt32LE(packed.length, 14)
    about.writeUInt32LE(bytes.length, 18)
    about.writeUInt16LE(name.length, 22)
    // The directory alone has these fields. The last one holds the offset of the file's local
    // header.
    const place = Buffer.alloc(14)
    place.writeUInt32LE(offset, 10)
    const local = [Buffer.from('PK\x03\x04'), about, name, packed]
    pieces.push(...local)
    directory.push(Buffer.from('PK\x01\x02\x14\x00'), about, place, name)
    // The next header starts after the signature, the shared fields, the name and the data. For
    // the usual `mimetype` that is 4 + 26 + 8 + 20, so the second file starts at 58.
    offset += local.reduce((sum, { length }) => sum + length, 0)
  }
  const end = Buffer.alloc(22)
  // Every file adds four buffers to the directory: signature, shared fields, place and name.
  // Pushing another one above means changing this divisor too.
  const count = directory.length / 4
  end.write('PK\x05\x06')
  end.writeUInt16LE(count, 8)
  end.writeUInt16LE(count, 10)
  end.writeUInt32LE(
    directory.reduce((sum, { length }) => sum + length, 0),
    12,
  )
  end.writeUInt32LE(offset, 16)
  // The copy gets an ArrayBuffer of its own, of exactly this length.
  return new Uint8Array(Buffer.concat([...pieces, ...directory, end]))
}

/**
 * Head and body go in as markup, unescaped, so a caller has to escape plain text first.
 */
function page(head: string, body: string): string {
  return `<?xml version="1.0" encoding="utf-8"?>
    <html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops">
    <head><title>Page</title>${head}</head><body>${body}</body></html>`
}

/**
 * Nested parts sit inside the list item of their parent, after its link. Only the label is
 * escaped; the path is written as given.
 */
function navigation(contents: readonly EpubContents[]): string {
  const list = (entries: readonly EpubContents[]): string =>
    `<ol>${entries
      .map(({ label, href, parts }) => `<li><a href="${href}">${escapeText(label)}</a>${parts ? list(parts) : ''}</li>`)
      .join('\n')}</ol>`
  return page('', `<nav epub:type="toc">${list(contents)}</nav>`)
}

/**
 * One counter runs through all levels, so that no id occurs twice. A parent takes its number
 * before its parts: A with the part B, followed by C, gives point-1, point-2 and point-3.
 */
function ncx(contents: readonly EpubContents[]): string {
  let count = 0
  const points = (entries: readonly EpubContents[]): string =>
    entries
      .map(
        ({ label, href, parts = [] }) => `<navPoint id="point-${++count}"><navLabel><text>${escapeText(label)}</text>
          </navLabel><content src="${href}"/>${points(parts)}</navPoint>`,
      )
      .join('\n')
  return `<?xml version="1.0"?><ncx xmlns="http://www.daisy.org/z3986/2005/ncx/" version="2005-1">
    <navMap>${points(contents)}</navMap></ncx>`
}

/**
 * The ampersand has to come first, or the one in a fresh "&lt;" would be escaped again. Quotes
 * stay as they are, so the result suits text between tags, not attributes.
 */
function escapeText(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}
