// The reading tools have two sets of data: the interface's, and the assistant's own for while the application is
// closed. A model must not get two different answers to one question.

import type { DbConnection, Row } from '@quillmere/core/db/connection.ts'
import { openAppDb } from '@quillmere/core/db/node.ts'
import { createNodeToolDeps } from '@quillmere/core/node/toolDeps.ts'
import { runLocally } from '@quillmere/mcp/dispatch.ts'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { seedFeeds } from '../app/renderer/feeds/testing/testFeeds.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { lakesFolder } from './topicFolder.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/** The fields that may differ: only the application fetches feeds and articles, and knows the topic of a source. */
const MAY_DIFFER = ['data_note', 'content_note', 'data_as_of', 'topic']
const DAY = '2025-06-10'

let wiki: WikiWindow
let db: DbConnection
let callApp: CallTool

beforeAll(async () => {
  const { files, rows } = lakesFolder()
  const fetchedAt = new Date(`${DAY}T09:00`).getTime()
  await seedFeeds(
    { insert: async (table, tableRows) => void Object.assign(rows, { [table]: tableRows }) },
    {
      folders: [{ id: 'Science' }],
      feeds: [
        { id: 'lakes', title: 'Lake Letters', folderId: 'Science' },
        { id: 'trams', title: 'École des trams', lastError: 'HTTP 500' },
      ],
      items: [
        { id: 'aaaa1111', title: 'Thaw', summary: 'In short', contentHtml: `<p>${'Ice &amp; snow. '.repeat(200)}</p>` },
        { id: 'bbbb2222', title: 'Reeds', summary: 'Only this', fetchedAt, publishedAt: fetchedAt, status: 'seen' },
        { id: 'cccc3333', title: 'École', feedId: 'trams', fetchedAt },
        // The item is from the day of the stored briefing: whether an empty day means "no news" depends on who can
        // fetch.
        { id: 'dddd4444', title: 'Silt', fetchedAt: fetchedAt - 86_400_000 },
      ],
    },
  )
  wiki = await startWithWiki({ files: { ...files, 'digests/2025-06-09.md': '## Science\n\nNothing.\n' }, rows })
  callApp = await connectTools(wiki.app)
  db = await openAppDb(wiki.app.dataDir, { migrate: false })
  // The book's text is stored in the background.
  const readBook = () => callApp('browse_topics', { action: 'read', title: 'Walden' })
  await vi.waitFor(async () => expect((await readBook()).text).toContain('paragraph 1 '), { timeout: 30_000 })
})
afterAll(() => {
  db?.close()
  return wiki?.app.stop()
})

function comparable(answer: unknown): unknown {
  return JSON.parse(JSON.stringify(answer, (key, value) => (MAY_DIFFER.includes(key) ? undefined : value)))
}

test.each<[string, Row]>([
  ['check_feeds', { action: 'list' }],
  ['check_feeds', { action: 'list', category: 'science', status: 'all' }],
  ['check_feeds', { action: 'list', query: 'école' }],
  ['check_feeds', { action: 'list', period: DAY, status: 'all' }],
  ['check_feeds', { action: 'read', item: 'aaaa', mark_seen: false }],
  ['check_feeds', { action: 'read', item: 'bbbb2222', mark_seen: false }],
  ['check_feeds', { action: 'read', digest: 'latest' }],
  ['check_feeds', { action: 'read', digest: DAY }],
  ['browse_topics', { action: 'list', kind: '原文' }],
  ['browse_topics', { action: 'read', title: 'Walden' }],
  ['browse_topics', { action: 'read', title: 'On Ice', offset: 1000 }],
  ['browse_topics', { action: 'search', query: '"paragraph 149"', kind: '原文' }],
])('%s %j is answered alike with and without the application', async (tool, args) => {
  const own = await runLocally(tool, args, createNodeToolDeps(db))
  expect(comparable(own)).toEqual(comparable(await callApp(tool, args)))
  if (tool === 'browse_topics') expect(own).toMatchObject({ data_note: expect.stringContaining('not running') })
})
