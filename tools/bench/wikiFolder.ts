// How long the page waits for the wiki folder's commands, in a folder of 5,000 pages.

import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openBareWindow } from './bareWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

const PAGES = 5000
/**
 * 64 characters repeated 64 times, so each page has about 4 KB and the folder about 20 MB.
 */
const TEXT = 'A sentence of a page, long enough to fill a line of it quickly. '.repeat(64)

export async function wikiFolderSpeed(): Promise<Measurement[]> {
  const app = await openBareWindow()
  const root = join(app.home, 'wiki')
  mkdirSync(join(root, 'concepts'), { recursive: true })
  // Written straight to the disk and not through the application's commands, so none of these
  // files has been committed yet.
  for (let page = 0; page < PAGES; page++) writeFileSync(join(root, `concepts/${page}.md`), `${page} ${TEXT}`)

  const { committed, uncommitted, listed } = await app.evaluate(async (root: string) => {
    const { invoke } = window.velto
    // Calls run one after another, nine in all, because each write builds on the one before.
    async function times(run: () => Promise<unknown>): Promise<number[]> {
      const results: number[] = []
      while (results.length < 9) {
        const start = performance.now()
        await run()
        results.push(performance.now() - start)
      }
      return results
    }
    const rel = 'concepts/0.md'
    let content = await invoke('wiki_read_file', { root, rel })
    // `base` is the text that the previous write left, and the added full stop makes every write a
    // real change. From "x" the first call sends "x." with base "x", the next "x.." with base
    // "x.".
    function write(commit: boolean): Promise<unknown> {
      const base = content
      content += '.'
      return invoke('wiki_write_file', { root, rel, content, commit, base })
    }
    // Commits the 5,000 new files untimed. Otherwise the first measured commit would have to take
    // them all in.
    await invoke('wiki_commit', { root })
    return {
      committed: await times(() => write(true)),
      uncommitted: await times(() => write(false)),
      listed: await times(() => invoke('wiki_list_tree', { root })),
    }
  }, root)
  await app.close()
  return [
    { name: 'wiki of 5,000 pages: a write with commit', milliseconds: median(committed), limit: 300 },
    { name: 'wiki of 5,000 pages: a write without commit', milliseconds: median(uncommitted) },
    { name: 'wiki of 5,000 pages: the listing', milliseconds: median(listed) },
  ]
}
