// The search pipeline as the interface runs it: the main process searches the two indexes, the page ranks.

import { type ChunkRow, loadChunksByIds } from '@quillmere/core/retrieval/chunkRows.ts'
import {
  type RetrievalOptions,
  searchAcrossBooksCore,
  searchSimilarChunksCore,
} from '@quillmere/core/retrieval/pipeline.ts'
import { createRetrievalPorts, type RetrievalPorts } from '@quillmere/core/retrieval/ports.ts'
import type { RetrievalHit } from '@quillmere/core/retrieval/ranking.ts'
import { select } from '../../db/query.ts'
import { chapterHrefKey } from '../../library/toc.ts'
import { invoke } from '../../platform/index.ts'
import { searchClient } from './searchClient.ts'

const STRUCT_GROUP_NEIGHBORS = 4

type ChapterField = 'chapterTitle' | 'chapterHref' | 'bookLang'

/** A hit that itself says in which chapter its passage stands. */
export type BookHit = Omit<RetrievalHit, 'chunk'> & {
  chunk: Omit<ChunkRow, ChapterField>
} & Partial<Record<ChapterField, string | undefined>>

export function createRendererRetrievalPorts(): RetrievalPorts {
  return createRetrievalPorts({
    db: { select },
    client: searchClient,
    searchVectors: (request) => invoke('search_similar_chunks', request),
    searchWords: (request) => invoke('search_chunks_fts', request),
    warnings: {
      skippedVectors: (count) => `[search] Skipped ${count} vectors (corrupt or dimension mismatch)`,
      unknownChars: (bookId) => `[search] 查询已索引字数失败（book=${bookId}），按「未知」处理，跳过直读判定:`,
      unknownLanguage: (bookId) => `[search] Failed to read book language (book=${bookId}); treating as unknown:`,
    },
  })
}

/** All searches share these ports, so that each book's length and language are read once. */
const ports = createRendererRetrievalPorts()

export async function searchBookHits(
  bookId: string,
  query: string,
  topK: number,
  options?: RetrievalOptions,
): Promise<BookHit[]> {
  return (await searchSimilarChunksCore(ports, bookId, query, topK, options)).map(toBookHit)
}

export async function searchAcrossBooks(
  bookIds: readonly string[],
  query: string,
  kPerBook: number,
  options?: RetrievalOptions,
): Promise<BookHit[]> {
  return (await searchAcrossBooksCore(ports, bookIds, query, kPerBook, options)).map(toBookHit)
}

/** Returns the ids in reading order: a long chapter is stored in several parts. */
export async function getChapterChunkIds(bookId: string, chapterHref: string): Promise<string[]> {
  const parts = await select<{ id: string; href: string }>(
    'SELECT id, chapter_href AS href FROM chapter_chunks WHERE book_id = ? ORDER BY summary_order',
    [bookId],
  )
  return parts.filter(({ href }) => chapterHrefKey(href) === chapterHrefKey(chapterHref)).map(({ id }) => id)
}

/**
 * Returns for each passage its neighbours, if it has any: the other pieces of its list or table, else the passages
 * before and after it.
 */
export async function fetchNeighborChunks(chunkIds: readonly string[]): Promise<Map<string, BookHit[]>> {
  const neighbors = new Map<string, BookHit[]>()
  for (const anchor of (await loadChunksByIds({ select }, chunkIds)).values()) {
    const ids = await neighborIds(anchor)
    const chunks = await loadChunksByIds({ select }, ids)
    const hits = ids.flatMap((id) => chunks.get(id) ?? []).map((chunk) => toBookHit({ chunk, score: 0, matchedBy: [] }))
    if (hits.length > 0) neighbors.set(anchor.id, hits)
  }
  return neighbors
}

async function neighborIds({ id, chapterChunkId, seq, structGroupId }: ChunkRow): Promise<string[]> {
  const inChapter = 'SELECT id FROM paragraph_chunks WHERE chapter_chunk_id = ?'
  const rows = await (structGroupId
    ? select(`${inChapter} AND struct_group_id = ? AND id != ? ORDER BY seq LIMIT ${STRUCT_GROUP_NEIGHBORS}`, [
        chapterChunkId,
        structGroupId,
        id,
      ])
    : select(`${inChapter} AND seq IN (?, ?) ORDER BY seq`, [chapterChunkId, seq - 1, seq + 1]))
  return rows.map((row) => row.id)
}

function toBookHit(hit: RetrievalHit): BookHit {
  const { chapterTitle, chapterHref, bookLang, ...chunk } = hit.chunk
  return { ...hit, chunk, chapterTitle, chapterHref, bookLang }
}
