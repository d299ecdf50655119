// How long an assistant waits for the largest changes of `manage_feeds` and `manage_topics`, and whether the window
// answers meanwhile.

import { randomUUID } from 'node:crypto'
import type { Row } from '@quillmere/core/db/connection.ts'
import type { RunningApplication } from '../../test/application.ts'
import { type CallTool, connectTools } from '../../test/toolCalls.ts'
import { topicFile } from '../../test/topicFolder.ts'
import { showTopicsHome, startWithWiki } from '../../test/wikiWindow.ts'
import { startWithFeeds } from './feeds.ts'
import { watchWaits } from './import.ts'
import type { Measurement } from './measurement.ts'

/**
 * The seeded total and the exact count expected back, so one constant keeps them equal. The figure
 * names spell out 50,000 by hand and have to change with it.
 */
const ITEMS = 50_000
const SOURCES = 500

export async function managingSpeed(): Promise<Measurement[]> {
  return [...(await feedChangeSpeed()), ...(await fromTopicSpeed())]
}

/**
 * The three calls share one database and must keep their order. Marking as deleted is sent without
 * `confirm` and is expected to answer with `would_change` alone. The next call still expects all
 * 50,000 items to change, which holds only if the first left them unseen. Unfollowing comes last,
 * since the other two need the feeds' items.
 */
async function feedChangeSpeed(): Promise<Measurement[]> {
  const app = await startWithFeeds('http://127.0.0.1:9', ITEMS, 8)
  try {
    await app.page.getByRole('button', { name: 'All items' }).first().click()
    await app.page.locator('li[data-item-id]').first().waitFor()
    // The items become unseen only after the start, whose clean-up would archive most of them again.
    await app.page.evaluate(() => window.velto.db.execute("UPDATE feed_items SET status = 'unseen'"))
    const callTool = await connectTools(app)
    // `all: true` comes before the spread, so a call could still override it.
    const time = (args: Row, expected: Row) => timeCall(app, callTool, 'manage_feeds', { all: true, ...args }, expected)
    const counted = await time({ action: 'mark', status: 'deleted' }, { would_change: ITEMS })
    const marked = await time({ action: 'mark', status: 'seen' }, { changed: ITEMS })
    const unfollowed = await time({ action: 'unfollow', confirm: true }, { action: 'unfollow' })
    return [
      { name: 'manage_feeds, 50,000 items: counted before deleting', milliseconds: counted.milliseconds },
      { name: 'manage_feeds, 50,000 items: all marked seen', milliseconds: marked.milliseconds, limit: 10_000 },
      { name: '  the longest that the window did not answer', milliseconds: marked.longestWait, limit: 200 },
      { name: 'manage_feeds, 50,000 items: all 200 feeds unfollowed', milliseconds: unfollowed.milliseconds },
    ]
  } finally {
    await app.stop()
  }
}

/**
 * Moves the first 500 of 10,000 books from one topic file to another. The other 9,500 rows belong
 * to neither topic and only make the library large.
 */
async function fromTopicSpeed(): Promise<Measurement[]> {
  const books = Array.from({ length: 10_000 }, (_, n) => ({
    id: randomUUID(),
    title: `Source ${n}`,
    file_path: `/source-${n}`,
    created_at: n + 1,
    total_chars: 1,
    format: 'article',
  }))
  const carried = books.slice(0, SOURCES).map(({ id }) => id)
  const { app } = await startWithWiki({ files: { ...topicFile('Old', carried), ...topicFile('New') }, rows: { books } })
  try {
    await showTopicsHome(app.page)
    const args = { action: 'move', from_topic: 'Old', topic: 'New' }
    // The arguments are evaluated first, so connecting the tools is finished before `timeCall`
    // reads the clock.
    const moved = await timeCall(app, await connectTools(app), 'manage_topics', args, { topic_books: SOURCES })
    return [{ name: 'manage_topics: 500 of 10,000 sources carried', milliseconds: moved.milliseconds, limit: 3000 }]
  } finally {
    await app.stop()
  }
}

async function timeCall(app: RunningApplication, callTool: CallTool, tool: string, args: Row, expected: Row) {
  // This has to run while the driver is still attached. The page keeps its own record during the
  // call, and it is read after `reattach`.
  await app.page.evaluate(watchWaits)
  // While the test driver is attached, the browser sends it a copy of every message of the bridge.
  await app.browser.close()
  // Only the tool call lies between the two clock readings, so detaching and attaching the driver
  // cost the figure nothing.
  const start = performance.now()
  const result = await callTool(tool, args)
  const milliseconds = performance.now() - start
  await app.reattach()
  // Compares just the expected fields, strictly. An answer of `changed: 49_999` would throw, so a
  // call that did less work cannot pass as a fast one.
  if (Object.entries(expected).some(([field, value]) => result[field] !== value))
    throw new Error(`${tool} did less than was to be measured: ${JSON.stringify(result)}`)
  return { milliseconds, longestWait: await app.page.evaluate(() => window.longestWait) }
}
