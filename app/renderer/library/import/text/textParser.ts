// Plain text files, in whatever encoding they were written.

import { decodeText } from '@quillmere/core/decodeText.ts'
import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import { type BookParser, type BookSource, toBuffer } from '../source.ts'
import { fileStem } from '../title.ts'

export const textParser: BookParser = {
  supportedExtensions: IMPORTED_EXTENSIONS.article,
  // The whole text is delivered here, as decoding a text file is quick enough, so the deep parse
  // has only its length to add.
  quickParse: async (source: BookSource) => ({
    title: fileStem(source.path) || '未命名文本',
    author: '',
    language: '',
    coverData: null,
    toc: [],
    format: 'article',
    rawText: await readTextInput(source),
  }),
  // Reads and decodes the file again, as the two parses share no state.
  deepParse: async (source: BookSource) => ({ totalChars: (await readTextInput(source)).length }),
}

async function readTextInput(source: BookSource): Promise<string> {
  return decodeText(new Uint8Array(await toBuffer(source)))
}
