// EPUB books: what the library shows of them at once, and their whole text later.

import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import type { TocEntry } from '../../book.ts'
import { toDataUrl } from '../../dataUrl.ts'
import type { BookParser, BookSource } from '../source.ts'
import { type EpubArchive, openEpubArchive, parseFailed } from './epubArchive.ts'
import { type EpubPackage, readEpubPackage, readText } from './epubPackage.ts'

/** Stored with the book, and never drawn larger than a page. */
const MAX_COVER_BYTES = 8 * 2 ** 20
/** A hundred long novels. A small archive can unpack to far more, which would all go into the database. */
const MAX_TEXT_CHARS = 100_000_000

export const epubParser: BookParser = {
  supportedExtensions: IMPORTED_EXTENSIONS.epub,

  async quickParse(source: BookSource) {
    const archive = await openEpubArchive(source)
    const book = await readEpubPackage(archive)
    const title = cleanTitle(book.title)
    const author = book.creator.trim()
    return {
      title,
      author,
      language: (book.language.trim() || 'en').toLowerCase().slice(0, 2),
      coverData: await readCover(archive, book).catch(() => null),
      toc: book.toc,
      format: 'epub',
      seedText: buildMetaSeedText(title, author, book.toc),
    }
  },

  async deepParse(source: BookSource) {
    const archive = await openEpubArchive(source)
    const { pages } = await readEpubPackage(archive)
    const { toPlainTextInSlices } = await import('@quillmere/core/tools/plainText.ts')
    const texts: string[] = []
    let totalChars = 0
    for (const path of pages) {
      // One damaged page leaves the others readable.
      const text = await readText(archive, path).then(toPlainTextInSlices, () => '')
      totalChars += text.length
      if (totalChars > MAX_TEXT_CHARS) throw parseFailed('the EPUB holds more text than a book can')
      if (text) texts.push(text)
    }
    return { totalChars, rawText: texts.join('\n\n') }
  },
}

async function readCover(archive: EpubArchive, { cover }: EpubPackage): Promise<string | null> {
  if (!cover) return null
  const image = await archive.read(cover.path)
  return image.length > MAX_COVER_BYTES ? null : toDataUrl(new Blob([image], { type: cover.type }))
}

/**
 * Returns the title without the marks that sellers and archives put round it, and without what they add in square
 * brackets.
 */
export function cleanTitle(title: string): string {
  // Nothing after the last closing bracket can match, and trying takes long in a hostile title full of opening ones.
  const end = title.lastIndexOf(']') + 1
  return (title.slice(0, end).replace(/\[.*?\]/gs, '') + title.slice(end))
    .replace(/[《》【】]/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}

function buildMetaSeedText(title: string, author: string, toc: readonly TocEntry[]): string | undefined {
  const lines = [
    ['书名：', title],
    ['作者：', author],
    ['目录：', toc.map(({ label }) => label).join('、')],
  ]
  return lines.flatMap(([name, value]) => (value ? name + value : [])).join('\n') || undefined
}
