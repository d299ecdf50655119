// The operations that rewrite many of the user's files, with the application killed in the middle of them.

import { readdirSync, watch } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { startApplication } from './application.ts'
import { pageOfTopic, topicFile } from './topicFolder.ts'
import { showTopicsHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

// Kills the application while it rewrites many pages, starts it again in the same home and checks
// what the folder then holds. Each test fills a folder of its own and puts its window into `wiki`.
// `killAt` replaces the application in there, so the helpers and the cleanup after each test work
// with the one that runs now.
vi.setConfig({ testTimeout: 120_000 })

const PATIENCE = { timeout: 60_000 }
const numbers = (count: number) => Array.from({ length: count }, (_, number) => number)

let wiki: WikiWindow
afterEach(() => wiki.app.stop())

/**
 * Hidden files such as `.keep` do not count as pages.
 */
const pagesIn = (folder: string) => readdirSync(join(wiki.root, folder)).filter((name) => !name.startsWith('.'))

/** Kills the application as soon as `begin` has led to a write of this page, and starts it again. */
async function killAt(folder: string, name: string, begin: () => Promise<unknown>): Promise<void> {
  const { app } = wiki
  // The watcher stands before `begin` runs, so the write cannot be missed. It reports names
  // relative to the folder, hence the comparison with a bare file name.
  const watcher = watch(join(wiki.root, folder), (_, written) => written === name && app.process.kill('SIGKILL'))
  await begin()
  await app.ended.finally(() => watcher.close())
  await app.close()
  // The browser keeps its profile locked until it notices that the main process has gone.
  await expect.poll(() => readdirSync(app.home, { recursive: true }).join(), PATIENCE).not.toContain('SingletonLock')
  // The root and the file helpers depend only on the folder, so they are carried over.
  wiki = { ...wiki, app: await startApplication({ home: app.home }) }
}

test('a migration that is killed goes on at the next start, and makes no page twice', async () => {
  const ring = numbers(8)
  // Each page links to the next and the last to the first: with 8 pages, S7 links to S0. Every
  // move therefore also changes a link in another page.
  const words = (number: number, folder: string) => `Words ${number}, see [[${folder}/S${(number + 1) % ring.length}]].`
  // The `.keep` file makes the target folder exist, since a missing folder cannot be watched.
  wiki = await startWithWiki({ files: { ...topicFile('Lakes', ['ice']), '输出/.keep': '' } })
  await killAt('输出', 'S3.md', async () => {
    for (const number of ring)
      wiki.write(`sources/S${number}.md`, `---\nbook_id: ice\n---\n\n${words(number, 'sources')}\n`)
    // Waits only until the navigation is committed, because the kill may come before the page has
    // loaded.
    await wiki.app.page.reload({ waitUntil: 'commit' })
  })
  await expect.poll(() => pagesIn('sources'), PATIENCE).toEqual([])
  expect(pagesIn('输出').map((name) => wiki.read(`输出/${name}`))).toEqual(
    ring.map((number) => pageOfTopic('Lakes', `[[book:ice]]\n\n${words(number, '输出')}`)),
  )
})

test('a rename that is killed leaves every page whole, and under a topic that exists', async () => {
  const pageOf = (topic: string, number: number) => pageOfTopic(topic, `Words ${number} on [[${topic}]].`)
  const pages = numbers(200).map((number) => [`输出/P${number}.md`, pageOf('Lakes', number)] as const)
  wiki = await startWithWiki({ files: { ...topicFile('Lakes'), ...Object.fromEntries(pages) } })
  await killAt('输出', 'P0.md', async () => {
    const home = await showTopicsHome(wiki.app.page)
    await home.getByRole('button', { name: 'Rename: Lakes' }).press('Enter')
    await wiki.app.page.keyboard.type('Meres\n')
  })
  // A page counts only if it equals its full text under one of the two topics. A half-written page
  // gives undefined, which breaks the comparison below.
  const topicOfEach = pages.map(([rel], n) => ['Meres', 'Lakes'].find((topic) => wiki.read(rel) === pageOf(topic, n)))
  // Both names must occur, which also proves that the kill came in the middle of the rename.
  expect(new Set(topicOfEach)).toEqual(new Set(['Meres', 'Lakes']))
  const home = await showTopicsHome(wiki.app.page)
  for (const topic of ['Lakes', 'Meres']) await home.getByRole('button', { name: `Open: ${topic}` }).waitFor()
})
