// Every kind of source that the library takes. For what comes from the web the order counts.

import { articleParser } from './articleParser.ts'
import { epubParser } from './epubParser.ts'
import { mediaParser } from './mediaParser.ts'
import { pdfParser } from './pdfParser.ts'
import { podcastParser } from './podcastParser.ts'
import type { BookParser } from './source.ts'
import { textParser } from './textParser.ts'
import { xPostParser } from './xPostParser.ts'
import { zhihuParser } from './zhihuParser.ts'

export const BOOK_PARSERS: readonly BookParser[] = [
  ...[epubParser, pdfParser, mediaParser, textParser],
  ...[podcastParser, zhihuParser, xPostParser, articleParser],
]
