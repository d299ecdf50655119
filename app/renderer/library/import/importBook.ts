// Turns a file, a link or a captured page into a source of the library. What reading it whole tells comes later.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import type { Book } from '../book.ts'
import { insertBook, isInLibrary, saveFullText } from '../libraryService.ts'
import { BOOK_PARSERS } from './parsers.ts'
import { type BookParser, type ImportInput, isWebAddress, type QuickParseResult } from './source.ts'
import { cleanImportTitle, fileExtension, isLowInfoTitle, pathBaseName } from './title.ts'

/** Neither keeps a document out of the library: it is one that holds pictures of its pages and no text. */
export type ScanIssue = 'SCANNED_PDF' | 'SCANNED_PDF_LOW_INFO'

export interface ImportOptions {
  onDeepParsed?(bookId: string, totalChars: number): void
  onScanIssue?(bookId: string, issue: ScanIssue): void
  /** The feed from which the source is saved. */
  feedId?: string | undefined
}

/** However many sources are imported at once, one of them is read whole at a time. */
const readWhole = serialQueue()

/** Fails with "DUPLICATE" where the library has the path already, and else with the failure of the parser. */
export async function importBook(input: ImportInput, options: ImportOptions = {}): Promise<Book> {
  if (await isInLibrary(input.path)) throw new Error('DUPLICATE')
  const parser = pickParser(input)
  const parsed = await parser.quickParse(input)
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
  readWhole(() => deepParse(book, input, parser, options)).catch((error) => console.warn('[deepParse]', error))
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

async function deepParse(
  { id, title }: Book,
  input: ImportInput,
  parser: BookParser,
  { onDeepParsed, onScanIssue }: ImportOptions,
): Promise<void> {
  const whole = await parser.deepParse?.(input)
  if (!whole) return
  if (whole.scanError) {
    onScanIssue?.(id, isLowInfoTitle(title) ? 'SCANNED_PDF_LOW_INFO' : 'SCANNED_PDF')
    return
  }
  await saveFullText(id, whole.totalChars, whole.rawText)
  onDeepParsed?.(id, whole.totalChars)
}

function toBook({ path }: ImportInput, parsed: QuickParseResult): Book {
  const { title, author, language, format, mediaPath, sourceUrl } = parsed
  const link = isWebAddress(path) && format === 'article' ? path : undefined
  return {
    id: crypto.randomUUID(),
    filePath: path,
    title: cleanImportTitle(title || (link ? hostOf(link) : pathBaseName(path).replace(/\.(epub|pdf|txt)$/i, ''))),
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
