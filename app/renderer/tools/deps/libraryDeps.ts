// The library's sources, their texts and their passages, for the tools.

import { bookChaptersFromDb } from '@quillmere/core/tools/bookText.ts'
import { findChunkFromDb, listChapterChunksFromDb } from '@quillmere/core/tools/chunkLookups.ts'
import type { ImportDeps, LibraryDeps, PassageDeps } from '@quillmere/core/tools/toolDeps.ts'
import { select } from '../../db/query.ts'
import { getContentRawText } from '../../library/articles/contentRaw.ts'
import { isDeepParsed } from '../../library/import/deepParse.ts'
import { findBookBySourceUrl, getAllBooks } from '../../library/libraryService.ts'
import { listBookIndexStatus } from '../../library/readingStatusRepo.ts'
import { getAllTopics } from '../../library/topicGroups.ts'
import { loadTranscriptBlocks } from '../../library/transcription/transcriptService.ts'

/**
 * The database lookups get the app's own `select` and the rest is handed on as it is, so a rule
 * about books belongs in the library modules.
 */
export const libraryDeps: LibraryDeps = {
  listBooks: getAllBooks,
  listTopics: getAllTopics,
  findBookBySourceUrl,
  listBookChapters: (bookId) => bookChaptersFromDb({ select }, bookId),
  // Stored text wins as soon as it holds one character that is not white space. Text of blanks and
  // line breaks counts as none, and the transcript's blocks are then joined with a blank line
  // between them; without blocks the result is an empty string and no error.
  async getBookRawText(bookId) {
    const stored = await getContentRawText(bookId)
    if (/\S/.test(stored)) return stored
    return (await loadTranscriptBlocks(bookId)).map(({ text }) => text).join('\n\n')
  },
}

export const importDeps: ImportDeps = { isTextStored: isDeepParsed }

export const passageDeps: PassageDeps = {
  listIndexStatus: listBookIndexStatus,
  findChunk: (chunkId) => findChunkFromDb({ select }, chunkId),
  listChapterChunks: (chapterChunkId) => listChapterChunksFromDb({ select }, chapterChunkId),
  // The search module is loaded at the first call, and later calls reuse it.
  searchBooks: async (input) => (await import('../search/searchBooks.ts')).searchBooks(input),
}
