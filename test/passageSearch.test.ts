// The passage search in the real window: its two indexes are on the other side of the bridge, its key is in the key
// ring, and its requests leave through the main process. No screen or tool calls it, so the test loads its script
// itself.

import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { openAppDb } from '@quillmere/core/db/node.ts'
import { FILLER, storeBook } from '@quillmere/core/retrieval/testing/testBooks.ts'
import { startEmbeddingService } from '@quillmere/core/retrieval/testing/testEmbeddingService.ts'
import type { ToolSearchResult } from '@quillmere/core/tools/refs.ts'
import { expect, onTestFinished, test } from 'vitest'
import { startApplication } from './application.ts'
import { homeWithWiki } from './wikiWindow.ts'

const ASSETS = join(import.meta.dirname, '..', 'app', 'dist', 'assets')

test('a passage is found by its meaning, another by its words, and the reranker orders them', async () => {
  const service = await startEmbeddingService()
  onTestFinished(service.close)
  const { apiKey, requests } = service.openAccount()
  const { home } = await homeWithWiki({})
  const db = await openAppDb(join(home, 'data'))
  const passages = [FILLER, 'the sun rises', 'a prism of glass']
  await storeBook(
    db,
    'optics',
    passages.map((text) => ({ passages: [text] })),
  )
  // Only the passage about the sun keeps a vector.
  await db.execute('DELETE FROM chunk_embeddings WHERE embedding = zeroblob(12)')
  db.close()
  const app = await startApplication({ home, env: { QUILLMERE_SILICONFLOW_URL: service.url } })
  onTestFinished(async () => void (await app.stop()))
  await app.page.evaluate((key) => window.velto.invoke('set_api_key', { provider: 'siliconflow', key }), apiKey)
  expect(await app.page.evaluate(() => window.velto.invoke('backfill_chunk_fts', { bookId: 'optics' }))).toBe(3)

  const script = readdirSync(ASSETS).find((name) => /^searchBooks-.*\.js$/.test(name))
  // The function is given as a text, since the test runner rewrites every import() in a function.
  const results = await app.page.evaluate<ToolSearchResult[]>(`import('/assets/${script}').then(({ searchBooks }) =>
    searchBooks({ searchableBookIds: ['optics'], action: { query: 'light prism' }, bookTitles: new Map() }))`)
  expect(results.map(({ snippet }) => snippet)).toEqual(['a prism of glass', 'the sun rises'])
  expect(requests.map(({ path }) => path)).toEqual(['/v1/embeddings', '/v1/rerank'])
})
