// What an EPUB says about itself: its title and author, its pages in reading order, its contents and its cover.

import type { Packaging } from '@likecoin/epub-ts'
import { decodeText, namedEncoding } from '@quillmere/core/decodeText.ts'
import type { TocEntry } from '../../book.ts'
import { parseXhtml } from '../parseMarkup.ts'
import { type EpubArchive, parseFailed } from './epubArchive.ts'
import { parseContents } from './epubContents.ts'

export interface EpubPackage {
  title: string
  creator: string
  language: string
  /** The path of each page in the archive. */
  pages: readonly string[]
  toc: TocEntry[]
  cover: { path: string; type: string } | null
}

/** Scrambled fonts are no protection: the text can be read without them. */
const FONT_SCRAMBLING = ['http://www.idpf.org/2008/embedding', 'http://ns.adobe.com/pdf/enc#RC']

export async function readEpubPackage(archive: EpubArchive): Promise<EpubPackage> {
  const { packagePath, packaging } = await readPackaging(archive)
  const { metadata, manifest, spine, navPath, ncxPath, coverPath } = packaging

  /** The `href` by which the reader knows each page, by the page's path in the archive. */
  const pages = new Map<string, string>()
  for (const { idref } of spine) {
    const href = manifest[idref]?.href
    const path = href && resolvePath(packagePath, href)
    // Some books list a page once more for each of its headings.
    if (path && archive.has(path) && !pages.has(path)) pages.set(path, href)
  }
  if (pages.size === 0) throw parseFailed('the EPUB has no pages')

  const coverType = Object.values(manifest).find(({ href }) => href === coverPath)?.type
  const contentsPaths = [navPath, ncxPath].filter(Boolean).map((href) => resolvePath(packagePath, href))
  return {
    title: metadata.title,
    creator: metadata.creator,
    language: metadata.language,
    pages: [...pages.keys()],
    toc: await readContents(archive, contentsPaths, pages),
    cover: coverType?.startsWith('image/') ? { path: resolvePath(packagePath, coverPath), type: coverType } : null,
  }
}

/** Returns the package file, which lists all that belongs to the book, and its path. Fails for a protected book. */
export async function readPackaging(archive: EpubArchive): Promise<{ packagePath: string; packaging: Packaging }> {
  await refuseProtected(archive)
  const container = await readDocument(archive, 'META-INF/container.xml')
  const packagePath = resolvePath('', container.querySelector('rootfile')?.getAttribute('full-path') ?? '')
  const { Packaging } = await import('@likecoin/epub-ts')
  return { packagePath, packaging: new Packaging(await readDocument(archive, packagePath)) }
}

/** Reads a page, or one of the files that describe the book. */
export async function readDocument(archive: EpubArchive, path: string): Promise<Document> {
  return parseXhtml(await readText(archive, path))
}

export async function readText(archive: EpubArchive, path: string): Promise<string> {
  const bytes = await archive.read(path)
  return decodeText(bytes, namedEncoding('', bytes))
}

async function refuseProtected(archive: EpubArchive): Promise<void> {
  if (!archive.has('META-INF/encryption.xml')) return
  const document = await readDocument(archive, 'META-INF/encryption.xml')
  const methods = [...document.getElementsByTagNameNS('*', 'EncryptionMethod')]
  if (methods.every((method) => FONT_SCRAMBLING.includes(method.getAttribute('Algorithm') ?? ''))) return
  throw parseFailed('the EPUB is protected')
}

/** Reads the first file that lists any contents: newer books may carry a second one for older programs. */
async function readContents(
  archive: EpubArchive,
  paths: readonly string[],
  pages: ReadonlyMap<string, string>,
): Promise<TocEntry[]> {
  for (const path of paths) {
    const toc = await readDocument(archive, path).then(
      (document) =>
        parseContents(document, (href) => {
          const [file = '', ...place] = href.split('#')
          const page = pages.get(resolvePath(path, file))
          return page === undefined ? href : [page, ...place].join('#')
        }),
      () => [], // a book without contents can still be read
    )
    if (toc.length > 0) return toc
  }
  return []
}

/** Returns the path in the archive to which a link in the file `from` leads. Empty for a link that leaves the book. */
function resolvePath(from: string, href: string): string {
  const url = URL.parse(href, `http://book/${from.split('/').map(encodeURIComponent).join('/')}`)
  if (url?.host !== 'book') return ''
  const path = url.pathname.slice(1)
  try {
    return decodeURIComponent(path)
  } catch {
    return path // it holds a bare percent sign
  }
}
