// Turns a file, a link or a captured page into a source of the library. The deep parse runs afterwards.

import type { Book } from '../book.ts'
import { insertBook, isInLibrary } from '../libraryService.ts'
import { deepParse } from './deepParse.ts'
import { BOOK_PARSERS } from './parsers.ts'
import { type BookParser, type ImportInput, isWebAddress, type QuickParseResult } from './source.ts'
import { cleanImportTitle, fileExtension, fileStem, isLowInfoTitle } from './title.ts'

/** A document that holds pictures of its pages and no text. It is imported all the same. */
export type ScanIssue = 'SCANNED_PDF' | 'SCANNED_PDF_LOW_INFO'

export interface ImportOptions {
  onDeepParsed?(bookId: string, totalChars: number): void
  onScanIssue?(bookId: string, issue: ScanIssue): void
  /** The feed from which the source is saved. */
  feedId?: string | undefined
  /** Receives what the parser has read, and returns what is stored. */
  revise?(parsed: QuickParseResult): QuickParseResult
}

/** Throws "DUPLICATE" when the library has the path already, and otherwise the parser's error. */
export async function importBook(input: ImportInput, options: ImportOptions = {}): Promise<Book> {
  if (await isInLibrary(input.path)) throw new Error('DUPLICATE')
  const parser = pickParser(input)
  const read = await parser.quickParse(input)
  const parsed = options.revise?.(read) ?? read
  const { format, title, rawText, seedText } = parsed
  console.log(
    `[importBook] quickParse done: ${format} "${title}", rawText ${rawText?.length ?? 0}, seedText ${seedText?.length ?? 0}`,
  )
  const book = toBook(input, parsed)
  try {
    await insertBook({ book, details: parsed, rawText, feedId: options.feedId })
  } catch (error) {
    // The same path may have been imported twice at the same moment.
    throw (await isInLibrary(input.path)) ? new Error('DUPLICATE', { cause: error }) : error
  }
  void deepParse(book.id, input, parser).then((whole) => {
    if (whole?.scanError)
      options.onScanIssue?.(book.id, isLowInfoTitle(book.title) ? 'SCANNED_PDF_LOW_INFO' : 'SCANNED_PDF')
    else if (whole) options.onDeepParsed?.(book.id, whole.totalChars)
  })
  return book
}

export function pickParser(input: ImportInput): BookParser {
  const extension = fileExtension(input.path)
  const parser =
    input.type !== 'file' && (input.type === 'extension' || isWebAddress(input.path))
      ? BOOK_PARSERS.find((candidate) => candidate.supportsPage?.(input))
      : BOOK_PARSERS.find(({ supportedExtensions }) => supportedExtensions.includes(extension))
  if (!parser) throw new Error(`Unsupported format: .${extension}`)
  return parser
}

export function isImportablePath(path: string): boolean {
  const extension = fileExtension(path)
  return isWebAddress(path) || BOOK_PARSERS.some(({ supportedExtensions }) => supportedExtensions.includes(extension))
}

function toBook({ path }: ImportInput, parsed: QuickParseResult): Book {
  const { title, author, language, format, mediaPath, sourceUrl } = parsed
  const link = isWebAddress(path) && format === 'article' ? path : undefined
  return {
    id: crypto.randomUUID(),
    filePath: path,
    title: cleanImportTitle(title || (link ? hostOf(link) : fileStem(path))),
    author,
    language,
    format,
    createdAt: Date.now(),
    mediaPath,
    sourceUrl: sourceUrl ?? link,
    tags: [],
    topicId: null,
    topicSource: 'ai',
    firstOpenedAt: null,
  }
}

function hostOf(link: string): string {
  return URL.parse(link)?.hostname ?? ''
}
