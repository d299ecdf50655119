// Recordings and films. The file stays where it is; its text comes later, from speech recognition.

import { IMPORTED_EXTENSIONS } from '@quillmere/core/sourceFormats.ts'
import type { BookParser } from '../source.ts'
import { fileStem } from '../title.ts'

export const mediaParser: BookParser = {
  supportedExtensions: IMPORTED_EXTENSIONS.transcript,
  quickParse: async ({ path }) => ({
    title: fileStem(path) || '未命名媒体',
    author: '',
    language: '',
    coverData: null,
    toc: [],
    format: 'transcript',
    mediaPath: path,
  }),
  deepParse: async () => ({ totalChars: 0 }),
}
