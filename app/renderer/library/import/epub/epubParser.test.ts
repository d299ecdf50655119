/*
 * Builds small EPUB archives in memory and checks what the parser makes of them. Most cases go
 * through read, which packs the options into bytes, wraps them as a book source and runs the quick
 * parse; the cases about page text use the deep parse. Faults come from archiveFiles, which
 * replaces or drops files before packing, or from patching bytes of the finished archive at
 * offsets that the ZIP format fixes. The tests share helpers but no mutable state, so their order
 * does not matter.
 */
import { expect, test } from 'vitest'
import type { BookSource } from '../source.ts'
import { openEpubArchive } from './epubArchive.ts'
import { epubParser } from './epubParser.ts'

/**
 * Maps a path in the archive to its content. The tests pass null for a file that the archive shall
 * lack.
 */
type Files = Record<string, string | Uint8Array | null>
interface Options {
  pages: Array<string | { href?: string; body: string }>
  archiveFiles?: Files
  [option: string]: unknown
}

// The module's name is a variable, so that Node's types stay out of the interface's.
const booksModule = '../../../../../tools/books.ts'
/**
 * Importing a variable name gives the type any, so this annotation is all that the compiler knows
 * of the helper.
 */
const { epub }: { epub: (options: Options) => Uint8Array<ArrayBuffer> } = await import(booksModule)

const book = (bytes: Uint8Array<ArrayBuffer>): BookSource => ({
  type: 'file',
  path: 'a.epub',
  file: new File([bytes], 'a.epub'),
})
const read = (options: Options) => epubParser.quickParse(book(epub(options)))

test('a book is shown with contents that lead to its pages', async () => {
  const pages = [
    { href: 'text/one two.xhtml', body: '<p>1</p>' },
    { href: 'text/3.xhtml', body: '<p>3</p>' },
  ]
  // "Deep" sits on the third level and "Too deep" on the fourth, which the expected contents leave
  // out.
  const parts = [{ label: 'Deep', href: '../text/3.xhtml#b', parts: [{ label: 'Too deep', href: '#' }] }]
  // These are the awkward entries: white space inside a label, an address that no URL parser
  // accepts and that must come through unchanged, and an empty label that has to be filled.
  const contents = [
    { label: ' One\n two ', href: '../text/one%20two.xhtml#a' },
    { label: 'Shop', href: 'http://[shop' },
    { label: '', href: '../text/3.xhtml', parts: [{ label: 'Part', href: '../text/3.xhtml#a', parts }] },
  ]
  // cleanTitle first drops "[全本]", then the signs 【】《》 but not the words in them, which leaves
  // "精校三体". The language is cut to two letters, so "zh-CN" becomes "zh".
  const options = { title: '【精校】《三体》[全本]', author: '刘某', language: 'zh-CN', pages, contents }
  // The contents lie in "lists/", so "../text/3.xhtml#b" must turn into "text/3.xhtml#b", the form
  // in which the pages are named. Ids start again at "toc-0" in each nested list, and the seed
  // text takes the labels of the top level only.
  expect(await read({ ...options, contentsPath: 'lists/nav.xhtml' })).toEqual({
    title: '精校三体',
    author: '刘某',
    language: 'zh',
    format: 'epub',
    coverData: null,
    toc: [
      { id: 'toc-0', label: 'One two', href: 'text/one%20two.xhtml#a', subitems: [] },
      { id: 'toc-1', label: 'Shop', href: 'http://[shop', subitems: [] },
      {
        id: 'toc-2',
        label: 'Chapter 3',
        href: 'text/3.xhtml',
        subitems: [
          {
            id: 'toc-0',
            label: 'Part',
            href: 'text/3.xhtml#a',
            subitems: [{ id: 'toc-0', label: 'Deep', href: 'text/3.xhtml#b', subitems: [] }],
          },
        ],
      },
    ],
    seedText: '书名：精校三体\n作者：刘某\n目录：One two、Shop、Chapter 3',
  })
})

test('the contents of an older book keep their nesting even with equal ids, and only three levels are shown', async () => {
  const point = (label: string, parts = '') =>
    `<navPoint id="same"><navLabel><text>${label}</text></navLabel><content src="page-1.xhtml#${label}"/>${parts}</navPoint>`
  // Points 1 to 4 are nested in each other, and 5 stands beside 1. As all share one id, the
  // nesting cannot be rebuilt from ids.
  const ncx = `<ncx xmlns="http://www.daisy.org/z3986/2005/ncx/"><navMap>
    ${point('1', point('2', point('3', point('4'))))}${point('5')}</navMap></ncx>`
  const { toc } = await read({ version: 2, pages: ['1'], archiveFiles: { 'book/toc.ncx': ncx } })
  const entry = (label: string, ...subitems: unknown[]) => ({
    id: 'same',
    label,
    href: `page-1.xhtml#${label}`,
    subitems,
  })
  expect(toc).toEqual([entry('1', entry('2', entry('3'))), entry('5')])
})

// Without a closing bracket, cleanTitle runs its pattern on an empty string and returns the title
// as it is. Run on the whole title, the pattern would search to the end from each opening bracket,
// about 5 × 10^11 steps for a million of them.
test('a title of a million brackets does not hold up the import', async () => {
  const title = '['.repeat(1e6)
  expect((await read({ title, pages: ['1'] })).title).toBe(title)
})

test('a book without title, author, language and contents can be imported', async () => {
  const pages = [{ body: 'Text' }]
  const bare = { title: '', author: '', language: '', toc: [] }
  // The language falls back to "en". The seed text is undefined rather than empty, because no line
  // of it has a value.
  expect(await read({ ...bare, pages, archiveFiles: { 'book/nav.xhtml': null } })).toEqual({
    ...bare,
    language: 'en',
    coverData: null,
    format: 'epub',
    seedText: undefined,
  })
})

const describedBy = (more: string) => `<package xmlns="http://www.idpf.org/2007/opf">
  <metadata xmlns:dc="http://purl.org/dc/elements/1.1/"><dc:title>湖</dc:title></metadata><manifest><item id="a" href="page-1.xhtml"/>${more}</manifest><spine><itemref idref="a"/></spine></package>`

// The bytes 1 and 2 are "AQI=" in Base64, so the expected data URL proves that the content of
// c.png was read. A cover that cannot be used gives null and must not fail the import.
test.each([
  [
    'a newer book names its cover in a property',
    '<item id="c" href="c.png" media-type="image/png" properties="cover-image"/>',
    'data:image/png;base64,AQI=',
  ],
  [
    'an older book names its cover in its header',
    '<item id="c" href="c.png" media-type="image/png"/><meta name="cover" content="c"/>',
    'data:image/png;base64,AQI=',
  ],
  ['a missing file is no cover', '<item id="c" href="d.png" media-type="image/png" properties="cover-image"/>', null],
  ['a page is no cover', '<item id="c" href="page-1.xhtml" media-type="text/html" properties="cover-image"/>', null],
])('%s', async (_name, item, coverData) => {
  const archiveFiles = { 'book/package.opf': describedBy(item), 'book/c.png': Uint8Array.of(1, 2) }
  expect(await read({ pages: ['1'], archiveFiles })).toMatchObject({ coverData })
})

// Both starts trip a strict XML reader: the text is not in the encoding it names, or the
// declaration does not come first. The title is not ASCII, so decoding it wrongly would show.
test.each([
  ['names the wrong encoding', '<?xml version="1.0" encoding="utf-16"?>'],
  ['begins with a blank line', '\n<?xml version="1.0"?>'],
])('a book whose description %s is read all the same', async (_fault, start) => {
  const archiveFiles = { 'book/package.opf': start + describedBy('') }
  expect(await read({ pages: ['1'], archiveFiles })).toMatchObject({ title: '湖' })
})

test('a book is read although its title has a bare "&" and its files are named as on another system', async () => {
  // XML itself knows no "&nbsp;", so it has to survive as plain text while "&#8211;" and "&lt;"
  // are decoded. The page is stored with a backslash and capitals, but the description asks for
  // "page-1.xhtml"; if it were not found, the book would be refused for having no pages.
  const archiveFiles = {
    'book/package.opf': describedBy('').replace('湖', 'Salt & Water&nbsp;&#8211; &lt;1&gt;'),
    'book/page-1.xhtml': null,
    'Book\\Page-1.xhtml': '<html><body>Text</body></html>',
  }
  expect(await read({ pages: ['1'], archiveFiles })).toMatchObject({ title: 'Salt & Water&nbsp;– <1>' })
})

/** Returns the archive of a book whose one page is called "第一章é". */
const bookWithPageNamed = (name: string, more: Files = {}) =>
  epub({
    pages: ['1'],
    archiveFiles: {
      'book/package.opf': describedBy('').replace('page-1', '第一章é'),
      'book/page-1.xhtml': null,
      [`book/${name}.xhtml`]: '<html><body>Text</body></html>',
      ...more,
    },
  })

/**
 * There are as many bytes as "@" signs that they replace, so no length or offset in the archive
 * changes.
 */
const CHINESE_SYSTEM = Uint8Array.of(0xb5, 0xda, 0xd2, 0xbb, 0xd5, 0xc2, 0xa8, 0xa6)

/** Writes the bytes in place of the eight "@" in a file's name, and no longer says that this name is in UTF-8. */
function inOldEncoding(archive: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer> {
  // This decoding gives one character for each byte, so an index in the text is also an offset in
  // the archive. A name occurs twice, before the file's data and in the directory at the end.
  const places = [...new TextDecoder('latin1').decode(archive).matchAll(/@{8}/g)].map(({ index }) => index)
  for (const place of places) archive.set(CHINESE_SYSTEM, place)
  // The last place is in the directory, where 46 fixed bytes come before the name. With the signs
  // at 1005, the name starts at 1000 and its entry at 954; the two bytes of flags, one of which
  // stands for UTF-8, are then at 962.
  const entry = (places.at(-1) ?? 0) - 'book/'.length - 46
  archive.set([0, 0], entry + 8)
  return archive
}

// NFD splits "é" into a letter and an accent, so the name differs from the one in the description
// though it looks the same. In the last case one archive mixes both encodings, so each name has to
// be decoded by its own flag.
test.each([
  ['in the encoding of a Chinese system', inOldEncoding(bookWithPageNamed('@'.repeat(8)))],
  ['in the spelling of a Mac', bookWithPageNamed('第一章é'.normalize('NFD'))],
  ['beside others in an old encoding', inOldEncoding(bookWithPageNamed('第一章é', { 'book/@@@@@@@@.png': '' }))],
])('a page is found although the archive has its name %s', async (_name, archive) => {
  expect(await epubParser.deepParse?.(book(archive))).toMatchObject({ rawText: 'Text' })
})

const encryptedWith = (algorithm: string): Files => ({
  'META-INF/encryption.xml': `<encryption xmlns:enc="http://www.w3.org/2001/04/xmlenc#"><enc:EncryptedData>
    <enc:EncryptionMethod Algorithm="${algorithm}"/></enc:EncryptedData></encryption>`,
})

test('a book that cannot be read is refused at once', async () => {
  const whole = epub({ pages: ['1'] })
  // A copy, because the untouched archive is needed again below.
  const withPassword = whole.slice()
  // These four bytes open an entry of the directory. Its flags start 8 bytes further on, and their
  // lowest bit marks the file as encrypted.
  const lastEntry = new TextDecoder('latin1').decode(whole).lastIndexOf('PK\x01\x02')
  withPassword[lastEntry + 8] = 1
  const books = {
    locked: epub({ pages: ['1'], archiveFiles: encryptedWith('http://www.w3.org/2001/04/xmlenc#aes128-cbc') }),
    'with a password': withPassword,
    'no archive': new Uint8Array(100),
    empty: new Uint8Array(),
    'cut off': whole.slice(0, -200),
    damaged: whole.slice().fill(0xff, 100, 600),
    'no pages': epub({ pages: ['1'], archiveFiles: { 'book/page-1.xhtml': null } }),
    'no list of pages': epub({
      pages: ['1'],
      archiveFiles: { 'book/package.opf': describedBy('').replace('idref="a"', '') },
    }),
    'too large': epub({ pages: ['1'], archiveFiles: { 'book/package.opf': new Uint8Array(2 ** 25 + 1) } }),
  }
  const reasons = Object.entries(books).map(async ([name, bytes]) => {
    // A refusal becomes a value, so that all books are compared at once. A book that was accepted
    // by mistake would show up as "[object Object]".
    const error: unknown = await epubParser.quickParse(book(bytes)).catch((reason) => reason)
    return [name, String(error)]
  })
  expect(Object.fromEntries(await Promise.all(reasons))).toEqual({
    locked: 'Error: PARSE_FAILED: the EPUB is protected',
    'with a password': 'Error: PARSE_FAILED: the EPUB is protected',
    'no archive': 'Error: PARSE_FAILED: this is no EPUB, or its end is missing',
    empty: 'Error: PARSE_FAILED: this is no EPUB, or its end is missing',
    'cut off': 'Error: PARSE_FAILED: this is no EPUB, or its end is missing',
    damaged: 'Error: PARSE_FAILED: the EPUB is damaged',
    'no pages': 'Error: PARSE_FAILED: the EPUB has no pages',
    'no list of pages': 'Error: PARSE_FAILED: the EPUB has no pages',
    'too large': 'Error: PARSE_FAILED: the EPUB unpacks to more than a book can hold',
  })
})

test('a page that is longer than the archive says is not unpacked to its end, and counts towards the total', async () => {
  const bytes = epub({ pages: ['x'.repeat(1e6), 'Short'] })
  const view = new DataView(bytes.buffer)
  const entry = new TextDecoder('latin1').decode(bytes).lastIndexOf('book/page-1.xhtml') - 46
  // The unpacked size stands 24 bytes into the directory entry, low byte first. The page now
  // claims one byte but holds a million characters.
  view.setUint32(entry + 24, 1, true)
  // The limit of 100,000 is far below the real size of the first page and far above that of the
  // second.
  const archive = await openEpubArchive(book(bytes), 1e5)
  await expect(archive.read('book/page-1.xhtml')).rejects.toThrow('unpacks to more than a book can hold')
  // This must come after the read above: the short page would fit by itself and fails only because
  // the first has used up the total.
  await expect(archive.read('book/page-2.xhtml')).rejects.toThrow('unpacks to more than a book can hold')
})

test('a book with scrambled fonts is not taken for a protected one', async () => {
  const archiveFiles = encryptedWith('http://www.idpf.org/2008/embedding')
  expect(await read({ title: 'Open', pages: ['1'], archiveFiles })).toMatchObject({ title: 'Open' })
})

test('the text of a book is that of its pages in their order, without what is damaged', async () => {
  // The names run from z to a, so sorting by name would give the wrong order. As HTML, "<title/>"
  // and "<iframe/>" would stay open and swallow the text behind them, so the page has to be read
  // as XML.
  const pages = [
    { href: 'z.xhtml', body: '<h1>One</h1><p class="a">A&amp;B un<i>broken</i></p><!-- <b>no</b> -->&#x4e2d;' },
    'lost',
    '<script>1</script>',
    { href: 'a.xhtml', body: '<title/><iframe src="a"/><p>#include &lt;stdio.h&gt;</p>' },
  ]
  const damaged = epub({ pages, archiveFiles: { 'book/page-2.xhtml': null } })
  // The first page gives 3 + 2 + 12 + 2 + 1 = 20 characters and the last one 18, together 38. The
  // blank lines that join pages are not counted, and pages without text add no gap.
  expect(await epubParser.deepParse?.(book(damaged))).toEqual({
    totalChars: 38,
    rawText: 'One\n\nA&B unbroken\n\n中\n\n#include <stdio.h>',
  })
})
