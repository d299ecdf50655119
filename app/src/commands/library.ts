// Runs the changes of the library that touch many tables.

import {
  type ChapterChunk,
  type ChunkContext,
  type ParagraphChunk,
  type Sentence,
  updateChunkContextsBatch,
  writeChapterPhase1,
} from '@quillmere/core/commands/chapterChunks.ts'
import {
  type BookMove,
  deleteBookWithDegrade,
  deleteTopicWithDegrade,
  moveBookToTopic,
} from '@quillmere/core/commands/library.ts'
import { type Check, list, number, optional, record, text } from '../arguments.ts'
import { executor } from '../db/index.ts'
import { db2, registerCommand } from './registry.ts'

// The executor is fetched inside the job, so the connection is looked up when the job's turn comes
// and not when the command is called. The other commands here do the same.
registerCommand('delete_book_with_degrade', { input: record({ bookId: text }) }, ({ input }) =>
  db2(() => deleteBookWithDegrade(executor(), input.bookId)),
)

registerCommand('delete_topic_with_degrade', { topicId: text }, ({ topicId }) =>
  db2(() => deleteTopicWithDegrade(executor(), topicId)),
)

/**
 * Narrows the value to the two allowed words, which the plain text check cannot do. The name holds
 * the path to the field, so a wrong value sent to move_book_to_topic is reported as "input.source
 * must be ...".
 */
const topicSource: Check<BookMove['source']> = (value, name) => {
  if (value === 'user' || value === 'ai') return value
  throw new Error(`BAD_ARGS: ${name} must be "user" or "ai"`)
}

registerCommand(
  'move_book_to_topic',
  { input: record({ bookId: text, topicId: optional(text), source: topicSource }) },
  ({ input: { bookId, topicId = null, source } }) =>
    db2(() => moveBookToTopic(executor(), { bookId, topicId, source })),
)

/**
 * The type argument ties each of these checks to its core type: a field that has no check does not
 * compile. A new field in the type therefore needs a line here too.
 */
const chapterChunk = record<ChapterChunk>({
  id: text,
  bookId: text,
  chapterHref: text,
  chapterTitle: optional(text),
  charCount: number,
  cfiStart: optional(text),
  cfiEnd: optional(text),
  summaryOrder: number,
})
const paragraphChunk = record<ParagraphChunk>({
  id: text,
  bookId: text,
  chapterChunkId: text,
  text,
  charCount: number,
  cfiStart: optional(text),
  cfiEnd: optional(text),
  seq: number,
  structGroupId: optional(text),
})
const sentence = record<Sentence>({
  id: text,
  bookId: text,
  chapterHref: text,
  chunkId: optional(text),
  seqInChunk: optional(number),
  ordinal: number,
  text,
  cfiRange: text,
  createdAt: number,
})

// The chapter chunk is required, while an absent list counts as empty. All three parts are written
// in one job, so no other queued statement can run between them.
registerCommand(
  'write_chapter_phase1',
  { chapterChunk, paragraphChunks: optional(list(paragraphChunk)), sentences: optional(list(sentence)) },
  ({ chapterChunk, paragraphChunks = [], sentences = [] }) =>
    db2(() => writeChapterPhase1(executor(), chapterChunk, paragraphChunks, sentences)),
)

registerCommand(
  'update_chunk_contexts_batch',
  { items: optional(list(record<ChunkContext>({ chunkId: text, bookId: text, contextText: text }))) },
  ({ items = [] }) => db2(() => updateChunkContextsBatch(executor(), items)),
)
