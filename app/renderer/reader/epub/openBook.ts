// Opens an EPUB for reading. Only what describes the book is read at once; each section comes when it is shown, so a
// huge book opens as fast as a small one.

import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import { i18n } from '../../i18n/index.ts'
import { type EpubArchive, openEpubArchive } from '../../library/import/epub/epubArchive.ts'
import { readDocument, readPackaging } from '../../library/import/epub/epubPackage.ts'
import type { BookSource } from '../../library/import/source.ts'
import { decodeAddress, pathOf } from './bookAddress.ts'
import { drawnSizeOf } from './fixedPage.ts'
import { endingInTexts } from './pageText.ts'
import { type BookPage, createPageMaker } from './preparePage.ts'

export interface BookSection {
  /** The section's position in reading order, which is part of every CFI. */
  index: number
  /** The address as the package file writes it. */
  href: string
  url: string
  /** The beginning of every CFI in the section. */
  cfiBase: string
  /** False for a section that is only reached by a link. */
  isLinear: boolean
  /** True if its pages have a fixed size, like a comic's. */
  isFixed: boolean
  /** The size of its file in bytes. */
  size: number
}

export interface BookPlace {
  section: BookSection
  /** The id of an element in the section. */
  fragment?: string | undefined
  cfi?: string | undefined
}

export interface EpubBook {
  sections: readonly BookSection[]
  /** Returns the place that a CFI or a link leads to, or null when it is not in this book. */
  find(target: string, from?: BookSection): BookPlace | null
  loadPage(section: BookSection): Promise<BookPage>
  countCharacters(section: BookSection): Promise<number>
  cfiOf(section: BookSection, place: Range | Element): string
  /** Returns the range that a CFI names, or null when it leads nowhere in the document. */
  rangeOf(cfi: string, document: Document): Range | null
}

/**
 * The base of all addresses in the book. No server has this name, so a link that gets past everything else leads
 * nowhere.
 */
const BOOK_URL = 'https://book.invalid/'

/**
 * The ids in a CFI only help to find an element whose place has changed. The library misreads those with such signs, as
 * in "sec:intro" or "fn:1".
 */
const MISREAD_ID = /\[[^\]]*[!',/:][^\]]*\]/g

export async function openBook(source: BookSource): Promise<EpubBook> {
  const archive = await openEpubArchive(source, Number.POSITIVE_INFINITY)
  const { packagePath, packaging } = await readPackaging(archive)
  const { manifest, metadata, navPath, ncxPath, spine, spineNodeIndex } = packaging
  const { EpubCFI } = await import('@likecoin/epub-ts')
  const packageUrl = BOOK_URL + encodeURI(packagePath)
  const contentsUrl = URL.parse(navPath || ncxPath, packageUrl)?.href ?? packageUrl

  // A book whose pages are all set aside has no others to read.
  const isAllAside = spine.every(({ linear }) => linear === 'no')
  const byPath = new Map<string, BookSection>()
  const sections = spine.map(({ id, idref, linear, properties = [] }, index) => {
    const { href = '', properties: more = [] } = manifest[idref ?? ''] ?? {}
    const layout = [...properties, ...more].find((name) => name.startsWith('rendition:layout-')) ?? metadata.layout
    const url = URL.parse(href, packageUrl)?.href ?? packageUrl
    const path = pathOf(url)
    const section: BookSection = {
      index,
      href,
      url,
      size: archive.sizeOf(path),
      isFixed: layout.endsWith('pre-paginated'),
      cfiBase: new EpubCFI().generateChapterComponent(spineNodeIndex, index, id),
      // Some books list a file once more for each of its headings.
      isLinear: (linear !== 'no' || isAllAside) && archive.has(path) && !byPath.has(path),
    }
    if (!byPath.has(path)) byPath.set(path, section)
    return section
  })

  const readCfi = (cfi: string) => new EpubCFI(cfi.replace(MISREAD_ID, ''))
  function sectionOfCfi(cfi: string): BookSection | undefined {
    try {
      return sections[readCfi(cfi).spinePos]
    } catch {
      return undefined // the file is cut short, or only begins like an archive
    }
  }

  const preparePage = createPageMaker((url) => archive.read(pathOf(url)), metadata.language)
  return {
    sections,
    find(target, from) {
      if (target.startsWith('epubcfi(')) {
        const section = sectionOfCfi(target)
        return section ? { section, cfi: target } : null
      }
      // Earlier releases stored the links of the contents unchanged, relative to the folder of the contents file.
      for (const base of from ? [from.url] : [packageUrl, contentsUrl]) {
        const url = URL.parse(target, base)
        const section = url?.href.startsWith(BOOK_URL) ? byPath.get(pathOf(url.href)) : undefined
        if (url && section) return { section, fragment: decodeAddress(url.hash.slice(1)) }
      }
      return null
    },
    async loadPage({ url, isFixed }) {
      // One damaged section leaves the others readable.
      const page = await preparePage(await readPage(archive, pathOf(url)).catch(damagedPage), url)
      return { ...page, drawnSize: isFixed ? drawnSizeOf(page.document) : null }
    },
    async countCharacters({ url }) {
      const bytes = await archive.read(pathOf(url))
      return textLength(decodeText(bytes, namedEncoding('', bytes)))
    },
    cfiOf: ({ cfiBase }, place) =>
      new EpubCFI('startContainer' in place ? endingInTexts(place) : place, cfiBase).toString(),
    rangeOf(target, document) {
      try {
        const cfi = readCfi(target)
        const range = cfi.toRange(document)
        // Earlier releases stored the end of some passages, such as a poem's line, as if it stood before the start.
        if (!cfi.range || !range?.collapsed) return range
        cfi.collapse(true)
        return cfi.toRange(document)
      } catch {
        return null // the CFI was written for another edition of the book
      }
    },
  }
}

async function readPage(archive: EpubArchive, path: string): Promise<Document> {
  const page = await readDocument(archive, path)
  if (page.querySelector('parsererror')) throw new Error(`${path} is no page`)
  return page
}

function damagedPage(): Document {
  const page = document.implementation.createHTMLDocument()
  page.body.append(i18n.t('reader:epub.damagedSection'))
  return page
}

/**
 * Returns the length of the page's text by removing its tags: reading it as a document would cost a hundred times as
 * much.
 */
function textLength(page: string): number {
  const body = page.slice(Math.max(0, page.search(/<body/i)))
  let length = 0
  for (const [, text = ''] of body.matchAll(/>([^<]+)/g)) if (/\S/.test(text)) length += text.length
  return length
}
