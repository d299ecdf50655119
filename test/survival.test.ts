// The application is killed while the editor, the tools and a feed refresh all write. Every page is whole, nothing that
// was reported as done is missing, the history and the database are sound, and the next start needs no help.
//
// A seed decides how long the writers run, but they never meet the kill twice in the same place: a failure here that
// does not come again is a fault all the same. For a long hunt: QUILLMERE_KILL_ROUNDS=30 npm test -- test/survival

import { execFileSync } from 'node:child_process'
import { existsSync, globSync, readFileSync, watch } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Row } from '@quillmere/core/db/connection.ts'
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type FeedSite, openFeedSite, rssText } from '../app/renderer/feeds/testing/feedSite.ts'
import { killApplication } from './processes.ts'
import { type CallTool, connectTools } from './toolCalls.ts'
import { startInHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

const ROUNDS = Number(process.env.QUILLMERE_KILL_ROUNDS ?? 1)
const LONGEST_RUN_MS = 1500
const NOTES = '输出/Notes.md'
const LONG = '输出/Long.md'
const FEEDS = ['ice', 'silt', 'tides']
const ITEMS_PER_FETCH = 20
/** The text is long enough for a kill to fall into its write. */
const FILLING = '湖水 and silt. '.repeat(1000).trim()

const pageOf = (...blocks: string[]) => `---\ntopic: Lakes\n---\n\n${blocks.join('\n\n')}\n`
const numbered = (count: number, name: string) => Array.from({ length: count }, (_, at) => `${name} ${at}.`)

let wiki: WikiWindow
let callTool: CallTool
let site: FeedSite

beforeAll(async () => {
  site = await openFeedSite()
  let fetches = 0
  for (const id of FEEDS) {
    site.answers[`/${id}`] = () => {
      const ETag = `fetch${++fetches}`
      const entries = numbered(ITEMS_PER_FETCH, ETag).map((title) => ({ title, content: FILLING.slice(0, 2000) }))
      return [200, 'application/rss+xml', rssText({ title: id, entries }), { ETag }]
    }
  }
  wiki = await startWithWiki({
    files: { 'questions/Lakes.md': '', [NOTES]: pageOf('Typed:'), [LONG]: pageOf(FILLING) },
    rows: { feeds: FEEDS.map((id) => ({ id, title: id, url: `${site.origin}/${id}`, created_at: 1 })) },
  })
  callTool = await connectTools(wiki.app)
})
afterAll(async () => {
  site.close()
  await wiki?.app.stop()
})

const git = (...args: string[]) => execFileSync('git', args, { cwd: wiki.root, encoding: 'utf8', stdio: 'pipe' })
const select = (sql: string) => wiki.app.page.evaluate((sql) => window.velto.db.select<Row>(sql), sql)
const editor = () => wiki.app.page.locator('.page-text[contenteditable="true"]:visible')
const typedIn = (text: string) => /^Typed:(.*)$/m.exec(text)?.[1] ?? ''
const countIn = (text: string, word: string) => text.split(`${word} `).length - 1
const madePages = () => globSync('输出/Made *.md', { cwd: wiki.root })

/** Runs one step after the other until the kill. `done` counts the steps that the application has reported as done. */
function writer(done: number, step: (at: number) => Promise<unknown>) {
  const progress = { done, doneBefore: done, failure: null as unknown }
  async function run(): Promise<never> {
    for (; ; progress.done++) await step(progress.done)
  }
  const ended = run().catch((error) => {
    progress.failure = error
  })
  return Object.assign(progress, { ended })
}

function startWriters() {
  const { page } = wiki.app
  const append = (title: string, rel: string) =>
    writer(countIn(wiki.read(rel), 'Added'), (at) =>
      callTool('edit_page', { action: 'edit', title, position: 'end', new_text: `Added ${at}.` }),
    )
  return {
    keys: writer(typedIn(wiki.read(NOTES)).length, (at) => page.keyboard.type(String(at % 10), { delay: 30 })),
    notes: append('Notes', NOTES),
    long: append('Long', LONG),
    made: writer(madePages().length, (at) =>
      callTool('edit_page', { action: 'create', kind: '总结', topic: 'Lakes', title: `Made ${at}`, body: FILLING }),
    ),
    feeds: writer(0, async () => {
      await page.evaluate(() => window.velto.db.execute('UPDATE feeds SET last_fetched_at = 1'))
      await callTool('check_feeds', { action: 'list' })
    }),
  }
}

/** Matches the number of steps that took effect. The step that was under way at the kill may be one of them. */
const doneOrOneMore = ({ done }: { done: number }) => expect.toBeOneOf([done, done + 1])

/** Resolves as soon as a file whose name matches is made or changed in this folder of the application's home. */
function nextWrite(dir: string, name: RegExp): Promise<void> {
  return new Promise((resolve) => {
    const watcher = watch(join(wiki.app.home, dir), (_event, file) => {
      if (!name.test(file ?? '') || !existsSync(join(wiki.app.home, dir, file ?? ''))) return
      watcher.close()
      resolve()
    })
  })
}

// The writes during which the application is killed. At most moments nothing is half written, so after its random wait
// each kill also waits for a write.
const MOMENTS = [
  ['a page', 'wiki/输出', /\.tmp$/],
  ['the history', 'wiki/.git', /\.lock$/],
  ['the database', 'data', /-wal$/],
] as const
const seed = seedsWith(1).at(-1) ?? 1
const random = seededRandom(seed)

test.each(Array.from({ length: ROUNDS }, () => MOMENTS).flat())(
  `a kill among all writers while %s is being written, seed ${seed}`,
  async (_what, dir, name) => {
    await wiki.open('Notes')
    // After a kill right behind a save, the line can be under review, with its old version above it.
    const line = editor().getByText('Typed:').last()
    await line.click()
    await line.evaluate((line) => getSelection()?.collapse(line, line.childNodes.length))
    const writers = startWriters()
    const laggards = () => Object.entries(writers).filter(([, { done, doneBefore }]) => done === doneBefore)
    await expect.poll(laggards).toEqual([])
    await sleep(random.below(LONGEST_RUN_MS))
    const savedKeys = typedIn(wiki.read(NOTES)).length
    const failures = Object.values(writers).flatMap(({ failure }) => failure ?? [])
    await nextWrite(dir, name)
    await killApplication(wiki.app)
    await Promise.all(Object.values(writers).map(({ ended }) => ended))
    await wiki.app.close()
    const [notes, long, made] = [wiki.read(NOTES), wiki.read(LONG), madePages()]

    wiki = await startInHome(wiki.app.home)
    callTool = await connectTools(wiki.app)
    expect(failures).toEqual([])

    const keys = Array.from(typedIn(notes), (_, at) => at % 10).join('')
    expect(keys.length).toBeGreaterThanOrEqual(savedKeys)
    expect(notes).toBe(pageOf(`Typed:${keys}`, ...numbered(countIn(notes, 'Added'), 'Added')))
    expect(long).toBe(pageOf(FILLING, ...numbered(countIn(long, 'Added'), 'Added')))
    expect(made.filter((rel) => readFileSync(join(wiki.root, rel), 'utf8') !== pageOf(FILLING))).toEqual([])
    expect([countIn(notes, 'Added'), countIn(long, 'Added'), made.length]).toEqual(
      [writers.notes, writers.long, writers.made].map(doneOrOneMore),
    )

    const tree = await wiki.app.page.evaluate((root) => window.velto.invoke('wiki_list_tree', { root }), wiki.root)
    const listed = tree.filter(({ isDir, name }) => !isDir && name !== 'CLAUDE.md').map(({ relPath }) => relPath)
    expect(listed.sort()).toEqual(['questions/Lakes.md', NOTES, LONG, ...made].sort())

    expect(await select('PRAGMA integrity_check')).toEqual([{ integrity_check: 'ok' }])
    expect(await select('PRAGMA foreign_key_check')).toEqual([])
    // A feed that remembers a fetch is never sent its items again.
    const incomplete = `SELECT id FROM feeds WHERE etag IS NOT NULL
      AND (SELECT count(*) FROM feed_items WHERE title LIKE etag || ' %') <> ${ITEMS_PER_FETCH}`
    expect(await select(incomplete)).toEqual([])

    const next = `Added ${countIn(long, 'Added')}.`
    await callTool('edit_page', { action: 'edit', title: 'Long', position: 'end', new_text: next })
    await expect.poll(() => git('show', `HEAD:${LONG}`) === wiki.read(LONG), { message: wiki.app.output() }).toBe(true)
    git('fsck', '--full')
    expect(git('ls-files', '*.tmp')).toBe('')
  },
)

test('a rename that is killed halfway is finished by the next start', async () => {
  const linking = numbered(40, 'Link').map((name) => `concepts/${name}md`)
  wiki.write('questions/Ponds.md', '')
  for (const rel of linking) wiki.write(rel, 'See [[Ponds]].\n')
  await wiki.open('Ponds')
  const firstRewrite = nextWrite('wiki/concepts', /^Link/)
  const renaming = callTool('manage_topics', { action: 'rename', topic: 'Ponds', new_name: 'Meres' }).catch(() => {})
  await firstRewrite
  await killApplication(wiki.app)
  await Promise.all([renaming, wiki.app.close()])

  wiki = await startInHome(wiki.app.home)
  const filesOf = (topic: string) => globSync(`questions/${topic}.*`, { cwd: wiki.root })
  await expect.poll(() => filesOf('Ponds')).toEqual([])
  expect(filesOf('Meres')).not.toEqual([])
  expect(linking.filter((rel) => wiki.read(rel) !== 'See [[Meres]].\n')).toEqual([])
})

test('the message and the to-do that the user had begun are in their fields again after a kill', async () => {
  async function showFields() {
    const { page } = wiki.app
    await page.getByRole('button', { name: 'Overview', exact: true }).click()
    await page.locator('[data-assistant-disc]').click()
    return [page.getByRole('textbox', { name: 'New to-do' }), page.locator('[data-assistant-panel] textarea')] as const
  }
  const [todo, message] = await showFields()
  await todo.fill('Measure 湖')
  await message.fill('How deep is')
  const stored = async () => (await select('SELECT value FROM settings')).map(({ value }) => value)
  await expect.poll(stored).toEqual(expect.arrayContaining(['Measure 湖', 'How deep is']))
  await killApplication(wiki.app)
  await wiki.app.close()

  wiki = await startInHome(wiki.app.home)
  const fields = await showFields()
  const texts = () => Promise.all(fields.map((field) => field.inputValue()))
  await expect.poll(texts).toEqual(['Measure 湖', 'How deep is'])
})
