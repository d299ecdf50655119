// Makes a page of a book complete in itself: the frame that shows it may load nothing. Only the head is changed, and
// attributes in the body, because positions in a book count its elements.

import { toDataUrl } from '../../library/dataUrl.ts'
import { parseHtml } from '../../library/import/parseMarkup.ts'
import { pathOf } from './bookAddress.ts'
import type { PageSize } from './pageLayout.ts'
import { completeStyles, type PageFiles, readStyleSheet } from './styleSheets.ts'

export interface BookPage {
  document: Document
  /** The size of a page with a fixed size; absent for text. */
  drawnSize?: PageSize | null
  /** Frees the pictures. Call this once the page is no longer shown. */
  release(): void
}

const PICTURES: ReadonlyArray<[selector: string, attribute: string]> = [
  ['img, video, audio, source', 'src'],
  ['video', 'poster'],
  ['image', 'href'],
  ['image', 'xlink:href'],
]

/**
 * Returns the function that prepares the book's pages. `language` is the book's, for pages that name none: it decides
 * how Chinese characters are drawn.
 */
export function createPageMaker(read: PageFiles['read'], language: string) {
  const loadFont = once(async (address: string) => toDataUrl(new Blob([await read(address)])))

  return async (document: Document, url: string): Promise<BookPage> => {
    const page = completePage(document)
    disarm(page)
    const root = page.documentElement
    root.lang ||= root.getAttribute('xml:lang') || language

    const objectUrls: string[] = []
    const loadPicture = once(async (address: string) => {
      const type = pathOf(address).endsWith('.svg') ? 'image/svg+xml' : ''
      const objectUrl = URL.createObjectURL(new Blob([await read(address)], { type }))
      objectUrls.push(objectUrl)
      return objectUrl
    })
    const files: PageFiles = { read, loadFont, loadPicture }
    await Promise.all([inlineStyles(page, url, files), inlinePictures(page, url, files)])
    return {
      document: page,
      release() {
        for (const objectUrl of objectUrls) URL.revokeObjectURL(objectUrl)
      },
    }
  }
}

/** Wraps `load` so that each file is loaded once, even under several addresses. */
function once(load: (address: string) => Promise<string>): (address: string) => Promise<string> {
  const known = new Map<string, Promise<string>>()
  return (address) => {
    const path = pathOf(address)
    const loading = known.get(path) ?? load(address)
    known.set(path, loading)
    return loading
  }
}

/**
 * Adds the parts that every page has to one that lacks them, such as a bare drawing, by reading it once more as HTML.
 */
function completePage(document: Document): Document {
  if (document.head && document.body) return document
  return parseHtml(new XMLSerializer().serializeToString(document))
}

/** Removes whatever would run or fetch something. The frame forbids most of that, too. */
function disarm(page: Document): void {
  for (const element of page.querySelectorAll('base, meta[http-equiv]')) element.remove()
  for (const element of page.querySelectorAll('iframe, frame, object, embed')) {
    for (const attribute of ['src', 'srcdoc', 'data']) element.removeAttribute(attribute)
  }
  // No content policy stops `preconnect` and its like, by which a book would tell its maker that it is being read.
  for (const link of page.querySelectorAll('link[rel]:not([rel~="stylesheet" i][href])')) link.removeAttribute('rel')
  const handlers = page.evaluate(
    '//@*[starts-with(name(), "on")]',
    page,
    null,
    XPathResult.UNORDERED_NODE_SNAPSHOT_TYPE,
  )
  for (let index = 0; index < handlers.snapshotLength; index++) {
    const handler = handlers.snapshotItem(index) as Attr
    handler.ownerElement?.removeAttributeNode(handler)
  }
}

async function inlineStyles(page: Document, url: string, files: PageFiles): Promise<void> {
  const known = new Set<string>()
  const links = [...page.querySelectorAll('link[rel~="stylesheet" i][href]')].map(async (link) => {
    const style = page.createElement('style')
    style.media = link.getAttribute('media') ?? ''
    style.textContent = await readStyleSheet(link.getAttribute('href') ?? '', url, files, known)
    link.replaceWith(style)
  })
  const styles = [...page.querySelectorAll('style')].map(async (style) => {
    style.textContent = await completeStyles(style.textContent, url, files, known)
  })
  await Promise.all([...links, ...styles])
}

async function inlinePictures(page: Document, url: string, files: PageFiles): Promise<void> {
  // The browser would choose one of the other sizes, and find none.
  for (const element of page.querySelectorAll('[srcset]')) element.removeAttribute('srcset')
  const pictures = PICTURES.flatMap(([selector, attribute]) =>
    [...page.querySelectorAll(selector)].map(async (element) => {
      const reference = element.getAttribute(attribute)
      const address = reference && URL.parse(reference, url)
      if (!address || address.protocol === 'data:') return
      element.setAttribute(attribute, await files.loadPicture(address.href).catch(() => ''))
    }),
  )
  await Promise.all(pictures)
}
