// Makes a page of a book complete in itself: the frame that shows it may load nothing. Only the head is changed, and
// attributes in the body, because positions in a book count its elements.

import type { PageSize } from './pageLayout.ts'
import { completeStyles, type PageFiles, readStyleSheet } from './styleSheets.ts'

export interface BookPage {
  document: Document
  /** Only for a page that was drawn in one size. */
  drawnSize?: PageSize | null
  /** Frees the pictures, once the page is no longer shown. */
  release(): void
}

const PICTURES: ReadonlyArray<[selector: string, attribute: string]> = [
  ['img[src], video[src], audio[src], source[src]', 'src'],
  ['video[poster]', 'poster'],
  ['image[href]', 'href'],
  ['image:not([href])', 'xlink:href'],
]

/** `language` is the book's, for pages that name none: it decides how Chinese characters are drawn. */
export function createPageMaker(read: PageFiles['read'], language: string) {
  const fonts = new Map<string, Promise<string>>()

  return async (document: Document, url: string): Promise<BookPage> => {
    const page = completePage(document)
    disarm(page)
    const root = page.documentElement
    root.lang ||= root.getAttribute('xml:lang') || language

    const objectUrls: string[] = []
    const files: PageFiles = {
      read,
      async loadPicture(address) {
        const type = address.endsWith('.svg') ? 'image/svg+xml' : ''
        const objectUrl = URL.createObjectURL(new Blob([await read(address)], { type }))
        objectUrls.push(objectUrl)
        return objectUrl
      },
      loadFont(address) {
        const font = fonts.get(address) ?? read(address).then(toDataUrl)
        fonts.set(address, font)
        return font
      },
    }
    await Promise.all([inlineStyles(page, url, files), inlinePictures(page, url, files)])
    return { document: page, release: () => objectUrls.forEach(URL.revokeObjectURL) }
  }
}

/** Some pages are a bare drawing, or lack what every page has: reading them once more, as HTML, adds it. */
function completePage(document: Document): Document {
  if (document.head && document.body) return document
  return new DOMParser().parseFromString(new XMLSerializer().serializeToString(document), 'text/html')
}

/** Nothing of it could do harm in the frame; without it, the frame is not even asked. */
function disarm(page: Document): void {
  for (const element of page.querySelectorAll('base, meta[http-equiv]')) element.remove()
  for (const element of page.querySelectorAll('iframe, frame, object, embed')) {
    for (const attribute of ['src', 'srcdoc', 'data']) element.removeAttribute(attribute)
  }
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
  const links = [...page.querySelectorAll('link[rel~="stylesheet" i][href]')].map(async (link) => {
    const style = page.createElement('style')
    style.media = link.getAttribute('media') ?? ''
    style.textContent = await readStyleSheet(new URL(link.getAttribute('href') ?? '', url).href, files)
    link.replaceWith(style)
  })
  const styles = [...page.querySelectorAll('style')].map(async (style) => {
    style.textContent = await completeStyles(style.textContent, url, files)
  })
  await Promise.all([...links, ...styles])
}

async function inlinePictures(page: Document, url: string, files: PageFiles): Promise<void> {
  const pictures = PICTURES.flatMap(([selector, attribute]) =>
    [...page.querySelectorAll(selector)].map(async (element) => {
      const address = URL.parse(element.getAttribute(attribute) ?? '', url)
      if (!address || address.protocol === 'data:') return
      element.setAttribute(attribute, await files.loadPicture(address.href).catch(() => ''))
    }),
  )
  await Promise.all(pictures)
}

function toDataUrl(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(new Blob([bytes]))
  })
}
