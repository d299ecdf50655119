// How long the assistant waits for `edit_page` in a large wiki, commits included, and for a module's compile check.

import { checkModuleSource } from '@quillmere/core/tools/modules/moduleCheck.ts'
import { MODULE_SOURCE_LIMIT } from '@quillmere/core/wikiModuleSpec.ts'
import { connectTools } from '../../test/toolCalls.ts'
import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'

/**
 * The edits, appends and deletions touch only Page 0 to Page 6, one page for each run. The other
 * pages are there for their number, since the calls are timed in a wiki of this size.
 */
const PAGES = 2000
const RUNS = 7

export async function editPageSpeed(): Promise<Measurement[]> {
  return [...(await measureCalls()), ...(await measureCompileCheck())]
}

/**
 * The order of the four timings matters. Replacement and append change the same seven pages, and
 * deletion comes last because it removes them. Within one timing each run has its own page, so a
 * run still finds its "Old words" there to replace.
 */
async function measureCalls(): Promise<Measurement[]> {
  const files: Record<string, string> = { 'questions/Lakes.md': '' }
  for (let n = 0; n < PAGES; n++) {
    const filler = 'The lake turns over twice a year.\n\n'.repeat(60)
    // The links form a ring: Page 0 links to Page 1, and Page 1999 back to Page 0. So each page, a
    // deleted one too, starts with a link from another page.
    files[`concepts/Page ${n}.md`] = `---\ntopic: Lakes\n---\n\nOld words, [[Page ${(n + 1) % PAGES}]].\n\n${filler}`
  }
  const wiki = await startWithWiki({ files })
  const callTool = await connectTools(wiki.app)
  const timeOf = (args: (run: number) => object) => medianMs((run) => callTool('edit_page', { ...args(run) }))
  const page = (run: number) => ({ action: 'edit', title: `Page ${run}` })
  const replacement = await timeOf((run) => ({ ...page(run), old_text: 'Old words', new_text: 'New words' }))
  const append = await timeOf((run) => ({ ...page(run), position: 'end', new_text: 'More.' }))
  const creation = await timeOf((run) => ({
    action: 'create',
    kind: '总结',
    topic: 'Lakes',
    title: `New ${run}`,
    body: 'Text.',
  }))
  const deletion = await timeOf((run) => ({ ...page(run), action: 'delete' }))
  await wiki.app.stop()
  return [
    { name: `edit_page among ${PAGES} pages: a replacement`, milliseconds: replacement, limit: 300 },
    { name: '  an append', milliseconds: append, limit: 300 },
    { name: '  a creation', milliseconds: creation, limit: 1000 },
    { name: '  a deletion', milliseconds: deletion, limit: 1000 },
  ]
}

async function measureCompileCheck(): Promise<Measurement[]> {
  const row = '  <li className="row" onClick={() => pick((now: number) => now + 1)}>{label}</li>\n'
  function timeOf(bytes: number): Promise<number> {
    // One row fewer than would fit leaves room for the 31 characters around the rows, so the
    // source stays below the given size. A row has 82 characters, so 20 KB gives 20,480 / 82 - 1 =
    // 248.7, which repeat cuts to 248 rows.
    const source = `export default () => <ul>\n${row.repeat(bytes / row.length - 1)}</ul>`
    return medianMs(async () => {
      const [issue] = await checkModuleSource('react', source)
      // A sample with an issue ends the benchmark, so that the check of a rejected source is not
      // reported as the time of a good one.
      if (issue) throw new Error(`The sample has the issue ${issue.kind}`)
    })
  }
  return [
    { name: 'the compile check of a module of 20 KB', milliseconds: await timeOf(20 * 1024), limit: 100 },
    { name: '  of 512 KB', milliseconds: await timeOf(MODULE_SOURCE_LIMIT), limit: 1500 },
  ]
}

/** Returns the median time, so that the slow first run does not count: it loads the code and reads the folder. */
async function medianMs(work: (run: number) => Promise<unknown>): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < RUNS; run++) {
    const start = performance.now()
    await work(run)
    times.push(performance.now() - start)
  }
  return median(times)
}
