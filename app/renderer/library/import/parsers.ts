// Every kind of source that the library takes. The order counts for links and captured pages: the first parser that
// supports one reads it.

import { epubParser } from './epub/epubParser.ts'
import { mediaParser } from './media/mediaParser.ts'
import { podcastParser } from './media/podcastParser.ts'
import { pdfParser } from './pdf/pdfParser.ts'
import type { BookParser } from './source.ts'
import { textParser } from './text/textParser.ts'
import { articleParser } from './web/articleParser.ts'
import { xPostParser } from './web/xPostParser.ts'
import { zhihuParser } from './web/zhihuParser.ts'

export const BOOK_PARSERS: readonly BookParser[] = [
  epubParser,
  pdfParser,
  mediaParser,
  textParser,
  podcastParser,
  zhihuParser,
  xPostParser,
  articleParser,
]
