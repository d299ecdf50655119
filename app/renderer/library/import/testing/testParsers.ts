// For tests: small parsers in the place of the real ones.
//
//   vi.mock('../parsers.ts', () => import('./testParsers.ts'))

import { type BookParser, type ImportInput, toBuffer } from '../source.ts'

export const reads = { now: 0, mostAtOnce: 0 }

/** Reads notes: the quick parse takes the title from the first line, the deep parse the text below it. */
const notes: BookParser = {
  supportedExtensions: ['note'],
  async quickParse(input) {
    const [title = ''] = await linesOf(input)
    const toc = [{ id: 'a', label: 'A', href: '#a', subitems: [] }]
    return { title, author: 'Me', language: 'en', format: 'pdf', coverData: 'data:,', toc }
  },
  async deepParse(input) {
    reads.mostAtOnce = Math.max(reads.mostAtOnce, ++reads.now)
    const [, ...lines] = await linesOf(input)
    await new Promise((resolve) => setTimeout(resolve, 2))
    reads.now--
    const rawText = lines.join('\n')
    if (rawText === 'unreadable') throw new Error(rawText)
    return rawText ? { totalChars: rawText.length, rawText } : { totalChars: 0, scanError: 'SCANNED_PDF' }
  },
}

const pages: BookParser = {
  supportedExtensions: [],
  supportsPage: () => true,
  quickParse: async ({ path }) => ({
    title: '',
    author: '',
    language: 'zh',
    format: 'article',
    coverData: null,
    toc: [],
    rawText: `<p>${path}</p>`,
  }),
}

export const BOOK_PARSERS = [notes, pages]

export function note(path: string, text: string): ImportInput {
  return { type: 'file', path, file: new File([text], path) }
}

export function link(path: string): ImportInput {
  return { type: 'path', path }
}

async function linesOf(input: ImportInput): Promise<string[]> {
  return input.type === 'file' ? new TextDecoder().decode(await toBuffer(input)).split('\n') : []
}
