// Searches the two indexes of passages in the main process, which has the word segmenter and the vectors at hand.

import { backfillChunkFts } from '@quillmere/core/fts/chunkIndex.ts'
import { searchChunksFts } from '@quillmere/core/fts/searchChunksFts.ts'
import {
  type ChunkEmbedding,
  searchSimilarChunks,
  writeChunkEmbeddingsBatch,
} from '@quillmere/core/vector/chunkVectors.ts'
import { list, number, optional, record, text } from '../arguments.ts'
import { executor, getDb } from '../db/index.ts'
import { db2, registerCommand } from './registry.ts'

const searchFields = { bookId: text, topK: number, chapterChunkIds: optional(list(text)) }

registerCommand('search_similar_chunks', { ...searchFields, queryEmbedding: list(number) }, (request) =>
  db2(() => searchSimilarChunks(executor(), request)),
)

// The search gets the connection itself, since it caches what it knows about the index for that object.
registerCommand('search_chunks_fts', { ...searchFields, query: text }, (request) =>
  db2(() => searchChunksFts(getDb(), request)),
)

registerCommand('backfill_chunk_fts', { bookId: text }, ({ bookId }) => db2(() => backfillChunkFts(executor(), bookId)))

const chunkEmbedding = record<ChunkEmbedding>({
  chunkId: text,
  bookId: text,
  embedding: list(number),
  dim: number,
  model: text,
  createdAt: number,
})

registerCommand('write_chunk_embeddings_batch', { embeddings: optional(list(chunkEmbedding)) }, ({ embeddings = [] }) =>
  db2(() => writeChunkEmbeddingsBatch(executor(), embeddings)),
)
