// The passage search in the assistant's process. It throws when it could not search, so that the model never takes an
// empty answer for a book without such passages.

import type { DbReader } from '../db/connection.ts'
import { searchChunksFts } from '../fts/searchChunksFts.ts'
import { messageOf } from '../messageOf.ts'
import { BOOK_SEARCH_TOP_K } from '../retrieval/constants.ts'
import { searchAcrossBooksCore, searchSimilarChunksCore } from '../retrieval/pipeline.ts'
import { createRetrievalPorts, type QueryClient, type RetrievalPorts } from '../retrieval/ports.ts'
import { withoutRepeats } from '../retrieval/ranking.ts'
import { serialQueue } from '../serialQueue.ts'
import { hitToSearchResult } from '../tools/refs.ts'
import type { PassageDeps } from '../tools/toolDeps.ts'
import { McpToolError } from '../tools/toolError.ts'
import { searchSimilarChunks } from '../vector/chunkVectors.ts'
import { createNodeHttp, resolveApiKey } from './searchClient.ts'

const NO_KEY =
  '未配置 硅基流动 API Key，请在设置中填写，否则无法做语义检索。（无头模式与 app 读同一个系统钥匙串条目。）本次没有检索，不要把空结果当成「书里没有」。'

const notSearched = (reason: string) =>
  `语义检索没能跑起来（${reason}），本次没有真正检索书库。这不代表书里没有相关内容——请把这个情况告诉用户，不要按「没找到」作答。`

type SearchBooks = PassageDeps['searchBooks']

/** Creates the `searchBooks` member of `ToolDeps`. Reads nothing until the search is called. */
export function searchBooksOn(db: DbReader): SearchBooks {
  const hasKey = async () => (await resolveApiKey(db)) !== ''
  return createNodeSearchBooks(createNodeRetrievalPorts(db, createNodeHttp(db)), hasKey)
}

export function createNodeRetrievalPorts(db: DbReader, client: QueryClient): RetrievalPorts {
  // The pipeline searches all books at once: without a queue their vectors would all be read before the first is
  // compared.
  const oneBookAtATime = serialQueue()
  return createRetrievalPorts({
    db,
    client,
    searchVectors: (request) => oneBookAtATime(() => searchSimilarChunks(db, request)),
    searchWords: (request) => searchChunksFts(db, request),
    warnings: {
      skippedVectors: (count) => `[core/search] ${count} 条向量因损坏/维度不符被跳过`,
      unknownChars: (bookId) => `[core/search] 查询已索引字数失败（book=${bookId}），按「未知」处理:`,
      unknownLanguage: (bookId) => `[core/search] 查询书籍语言失败（book=${bookId}），按「未知」处理:`,
    },
  })
}

export function createNodeSearchBooks(sharedPorts: RetrievalPorts, hasKey: () => Promise<boolean>): SearchBooks {
  return async ({ searchableBookIds: bookIds, action, bookTitles }) => {
    const [firstBookId] = bookIds
    if (firstBookId === undefined) return []
    if (!(await hasKey())) throw new McpToolError(NO_KEY)
    const { ports, embedFailure } = withEmbedProbe(sharedPorts)
    const hits = await (bookIds.length === 1
      ? searchSimilarChunksCore(ports, firstBookId, action.query, BOOK_SEARCH_TOP_K, { rerank: true })
      : searchAcrossBooksCore(ports, bookIds, action.query, BOOK_SEARCH_TOP_K, { rerank: true }))
    const failure = embedFailure()
    if (hits.length === 0 && failure !== null) throw new McpToolError(notSearched(failure))
    return withoutRepeats(hits).map((hit) => hitToSearchResult(hit, bookTitles))
  }
}

/** Records why an embedding failed, which the pipeline hides. Each search needs its own, since searches overlap. */
function withEmbedProbe(ports: RetrievalPorts): { ports: RetrievalPorts; embedFailure(): string | null } {
  let failure: string | null = null
  const embedQuery = (text: string) =>
    ports.embedQuery(text).catch((error: unknown) => {
      failure = messageOf(error)
      throw error
    })
  return { ports: { ...ports, embedQuery }, embedFailure: () => failure }
}
