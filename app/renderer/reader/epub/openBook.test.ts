import { beforeEach, expect, test, vi } from 'vitest'
import { type BookSection, type EpubBook, openBook } from './openBook.ts'

// The module is named by a variable, so that Node's types stay out of the interface's.
const booksModule = '../../../../tools/books.ts'
const { epub } = await import(booksModule)

/** The number of parts of the file that were read. */
let reads = 0
/**
 * The type of each blob that got an address, in order; the number in "blob:0" is its index here.
 */
let pictures: string[]

beforeEach(() => {
  reads = 0
  pictures = []
  // The test's page has no such function.
  URL.createObjectURL = (blob) => `blob:${pictures.push((blob as Blob).type) - 1}`
})

function open(options: object): Promise<EpubBook> {
  const file = new File([epub({ pages: [], ...options })], 'book.epub')
  // Bound before the spy replaces the method, or the mock would call itself without end.
  const slice = file.slice.bind(file)
  vi.spyOn(file, 'slice').mockImplementation((...range) => {
    reads++
    return slice(...range)
  })
  return openBook({ type: 'file', file, path: 'book.epub' })
}

const section = (book: EpubBook, index = 0) => book.sections[index] as BookSection

test('opening a book of 2,000 sections reads none of them, and showing one reads only that one', async () => {
  const book = await open({ pages: Array(2000).fill('<p>Water</p>') })
  // The four reads are the cost of opening; the fifth, below, is the file of the section that is
  // shown.
  expect([book.sections.length, reads]).toEqual([2000, 4])
  await book.loadPage(section(book, 1999))
  expect(reads).toBe(5)
})

test('links find their section from a page, from the contents file and from the package', async () => {
  const book = await open({
    pages: ['One', { href: 'text/第二章.xhtml', body: 'Two' }, { href: 'text/three.xhtml', body: 'Three' }],
    contentsPath: 'contents/nav.xhtml',
  })
  const find = (target: string, from?: BookSection) => {
    const place = book.find(target, from)
    // A link without a hash has the fragment '', which ?? keeps, so the CFI appears only for a
    // place that was found by one.
    return place && [place.section.index, place.fragment ?? place.cfi]
  }
  // With no section given, a link is tried from the package file first and then from the contents
  // file: "../text/three.xhtml" leads out of the book's folder from the first, and to the right
  // file from the second. In a CFI the steps count in twos, so /6/4 is the second section, index
  // 1.
  expect([
    find('text/第二章.xhtml#第一节'),
    find('text/%E7%AC%AC%E4%BA%8C%E7%AB%A0.xhtml'),
    find('../text/three.xhtml#a'), // as the contents file writes it
    find('three.xhtml', section(book, 1)),
    find('#note', section(book, 2)),
    find('epubcfi(/6/4!/4/2)'),
  ]).toEqual([
    [1, '第一节'],
    [1, ''],
    [2, 'a'],
    [2, ''],
    [2, 'note'],
    [1, 'epubcfi(/6/4!/4/2)'],
  ])
  // The web address and the script address parse as URLs but lie outside the book's base. Step 40
  // would be index 19, where there are only three sections, and the last CFI lacks its end.
  for (const target of [
    'https://example.org/page-1.xhtml',
    'nowhere.xhtml',
    'epubcfi(/6/40!/4)',
    'epubcfi(/6/4',
    'javascript:x',
  ]) {
    expect(book.find(target)).toBeNull()
  }
})

test.each([
  ['before a line break', 'p', 1, 'Ice'],
  ['between two lines', 'p', 2, 'Ice'],
  ['at the start of the next paragraph', 'p + p', 0, 'Icemelts'],
])('a passage that ends %s is found again whole', async (_name, endsIn, offset, passage) => {
  const book = await open({ pages: ['<p>Ice<br/>melts</p><p><b>late</b></p>'] })
  const { document } = await book.loadPage(section(book))
  const range = document.createRange()
  // Both ends are set in elements, where an offset counts child nodes: in the first paragraph, 1
  // is after "Ice" and 2 is after the line break. The break adds no character to the range's
  // string, hence "Icemelts".
  range.setStart(document.querySelector('p') as Element, 0)
  range.setEnd(document.querySelector(endsIn) as Element, offset)
  expect(String(book.rangeOf(book.cfiOf(section(book), range), document))).toBe(passage)
})

test('a passage whose end was stored as if it stood before its start is found at its start', async () => {
  const book = await open({ pages: ['<p>Ice<br/>melts<br/>late</p>'] })
  const { document } = await book.loadPage(section(book))
  // Odd steps are texts: /3 is "melts" and /1 is "Ice", so the end lies before the start. Such a
  // range comes out collapsed, and rangeOf then tries again with the CFI collapsed to its start.
  const { startContainer } = book.rangeOf('epubcfi(/6/2!/4/2,/3:0,/1:4)', document) as Range
  expect((startContainer as Text).data).toBe('melts')
})

test('a passage is found again inside elements with punctuation in their ids', async () => {
  const book = await open({ pages: ['<section id="sec:ice"><p id="a/b">See <b id="fn:1">ice!</b></p></section>'] })
  const { document } = await book.loadPage(section(book))
  const range = document.createRange()
  range.selectNodeContents(document.querySelector('b') as Element)
  // The ids hold ":" and "/", which have a meaning of their own in a CFI. Both find and rangeOf
  // drop such ids before parsing, so the numbered steps alone must lead to the element.
  const cfi = book.cfiOf(section(book), range)
  expect([book.find(cfi)?.section.index, String(book.rangeOf(cfi, document))]).toEqual([0, 'ice!'])
})

test('a file that a book lists once more for each heading is read once', async () => {
  const spine = ['page-1.xhtml', 'page-1.xhtml#two', 'page-2.xhtml', 'gone.xhtml']
  const items = spine.map((href, index) => `<item id="i${index}" href="${href}" media-type="application/xhtml+xml"/>`)
  const itemrefs = spine.map((_, index) => `<itemref idref="i${index}"/>`)
  const book = await open({
    pages: ['One', 'Two'],
    archiveFiles: {
      'book/package.opf': `<package xmlns="http://www.idpf.org/2007/opf"><metadata/>
        <manifest>${items.join('')}</manifest><spine>${itemrefs.join('')}</spine></package>`,
    },
  })
  // The second entry has the same path as the first once its hash is gone, and the last names a
  // file that the archive lacks. They stay in the list, since the index of a section is part of
  // its CFIs, but are not linear.
  expect(book.sections.map(({ isLinear }) => isLinear)).toEqual([true, false, true, false])
})

test('a book whose pages are all set aside can be read', async () => {
  const book = await open({
    pages: ['One'],
    archiveFiles: {
      'book/package.opf': `<package xmlns="http://www.idpf.org/2007/opf"><metadata/>
        <manifest><item id="a" href="page-1.xhtml"/></manifest><spine><itemref idref="a" linear="no"/></spine></package>`,
    },
  })
  // The only entry says linear="no", which is ignored when it holds for the whole spine.
  expect(book.sections.map(({ isLinear }) => isLinear)).toEqual([true])
})

test('a page holds its pictures, styles and fonts from the book, and no scripts or content from the web', async () => {
  const book = await open({
    language: 'ja',
    pages: [
      {
        href: 'text/one.xhtml',
        head: `<base href="https://example.org/"/><meta http-equiv="refresh" content="0;url=https://example.org/"/>
          <link rel="stylesheet" href="../styles/main.css" media="screen"/><style>p { background: url(a.png) }</style>`,
        body: `<p onclick="alert()">Text</p><img src="a.png" srcset="large.png 2x" onerror="alert()"/>
          <img src="https://example.org/spy.png"/>
          <svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">
          <image xlink:href="../b.svg"/></svg><iframe src="https://example.org/" srcdoc="x"></iframe>`,
      },
    ],
    files: {
      'text/a.png': 'picture',
      'b.svg': '<svg/>',
      'styles/main.css': '@import "more.css" print; @import "main.css"; h1 { color: red }',
      'styles/more.css':
        '@font-face { src: url("../fonts/f.ttf") } p > b { background: url(https://example.org/x.png) }',
      'fonts/f.ttf': 'font',
    },
  })
  const { document, release } = await book.loadPage(section(book))
  const { head, body, documentElement: root } = document
  // The page names no language, so it takes the book's.
  expect(root.lang).toBe('ja')
  expect([...head.querySelectorAll('base, meta, link')]).toEqual([])
  // Fonts have to be data addresses, as the policy of the page's frame admits no others.
  const font = `url("data:application/octet-stream;base64,${btoa('font')}")`
  expect([...head.querySelectorAll('style')].map(({ media, textContent }) => [media, textContent])).toEqual([
    ['screen', `@media print { @font-face { src: ${font} } p > b { background: url("") } }  h1 { color: red }`],
    ['', expect.stringMatching(/^p \{ background: url\("blob:\d"\) \}$/)],
  ])
  expect(root.outerHTML).not.toMatch(/example\.org|alert|srcdoc|srcset/)
  expect(body.querySelector('image')?.getAttribute('xlink:href')).toMatch(/^blob:/)
  // Two blobs for three uses: a.png serves both the style and the img. The SVG needs its type,
  // because browsers do not recognise one without it.
  expect(pictures.sort()).toEqual(['', 'image/svg+xml'])

  const freed = vi.fn()
  URL.revokeObjectURL = freed
  release()
  // An object URL keeps its blob in memory until it is revoked, so release has to free one for
  // each picture.
  expect(freed).toHaveBeenCalledTimes(2)
})

test('a file is unpacked once, even when a page names it by many addresses', async () => {
  const many = (tag: (query: number) => string) => Array.from({ length: 20 }, (_, query) => tag(query)).join('')
  const head = many((query) => `<link rel="stylesheet" href="a.css?${query}"/>`)
  const body = many((query) => `<img src="p.png?${query}"/><img src="%70.png#${query}"/>`)
  const book = await open({ pages: [{ head, body }], files: { 'p.png': 'picture', 'a.css': 'p { color: red }' } })
  // Forgets the reads of opening, so that only those of loadPage are counted.
  reads = 0
  await book.loadPage(section(book))
  // Three files are read: the page, a.css and p.png. "%70.png" is "p.png" once decoded, and
  // queries and hashes do not make another file, so the 40 images share one blob.
  expect([reads, pictures.length]).toEqual([3, 1])
})

test('a page connects to no server, and links to its pictures still work', async () => {
  const head = '<link rel="preconnect" href="https://a.org/"/><link rel="stylesheet dns-prefetch" href="//a.org/"/>'
  const book = await open({ pages: [{ head, body: '<img id="figure" name="body"/><link rel="prefetch" href="x"/>' }] })
  const { document } = await book.loadPage(section(book))
  // An image named "body" would hide `document.body` from the reader's code. The id has to stay,
  // as links lead to it.
  expect(document.querySelectorAll('[rel], [name]')).toHaveLength(0)
  expect(document.getElementById('figure')).not.toBeNull()
})

test('a damaged section shows a notice, and the others can be read', async () => {
  // The empty file replaces the first page in the archive; loadPage catches the failure and
  // prepares a notice instead.
  const book = await open({ pages: ['One', 'Two'], archiveFiles: { 'book/page-1.xhtml': new Uint8Array() } })
  const text = async (index: number) => (await book.loadPage(section(book, index))).document.body.textContent
  expect([await text(0), await text(1)]).toEqual([expect.stringContaining('damaged'), 'Two'])
})
