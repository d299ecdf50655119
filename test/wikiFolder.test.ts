// The writes of the source reader and the table of sources into the wiki folder.

import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { epub } from '../tools/books.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

/**
 * Drives the source table and the reader on a wiki folder with one topic and two books, then
 * checks the files that the application wrote. The tests share the window and run in order: the
 * setup opens the list of sources, the first test stays there, and the second opens a book from
 * it. Expected pages are compared as text, so that the user's own words are seen to survive.
 */
let wiki: WikiWindow

beforeAll(async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'quillmere-book-')), 'ponds.epub')
  // Only this book is opened in the reader, so only it needs a real file. The other is just a row
  // in the table.
  writeFileSync(file, epub({ title: 'The Ponds', pages: ['<p>Sky water.</p><p>It needs no fence.</p>'] }))
  wiki = await startWithWiki({
    files: { 'questions/Lakes.md': '---\nbook_ids: []\n---\n\nMy own words.\n' },
    rows: {
      books: [
        { id: 'ponds', title: 'The Ponds: a year', file_path: file, created_at: 1 },
        { id: 'shores', title: 'Shores', file_path: 'shores.epub', created_at: 2 },
      ],
    },
  })
  await wiki.app.page.getByRole('button', { name: 'Sources', exact: true }).click()
})
afterAll(() => wiki?.app.stop())

const patiently = { timeout: 20_000 }

test('a source is filed into a topic, moved to a new one, and brought back by Undo', async () => {
  const { page } = wiki.app
  // The locator is resolved anew at each use, so it still finds the button after its text has
  // changed to the name of a topic.
  const topicButton = page.getByRole('row', { name: 'Shores' }).locator('[aria-haspopup]').first()
  await topicButton.click()
  await page.getByRole('option', { name: 'Lakes' }).click()
  await page.getByText('Added to “Lakes”').waitFor()
  // The empty list `[]` becomes a block with one entry, and the text below stays as it was.
  const filed = '---\nbook_ids:\n  - shores\n---\n\nMy own words.\n'
  expect([wiki.read('questions/Lakes.md'), await topicButton.innerText()]).toEqual([filed, 'Lakes'])

  await topicButton.click()
  await page.getByRole('combobox').fill('Tides')
  await page.keyboard.press('Enter')
  const notice = page.getByRole('listitem').filter({ hasText: 'Created topic “Tides”' })
  await notice.hover()
  // The new topic is a JSON page that keeps its front matter as text in `head`, whereas the older
  // topic remains a markdown file.
  expect(JSON.parse(wiki.read('questions/Tides.tiptap.json')).head).toContain('  - shores\n')
  expect(wiki.read('questions/Lakes.md')).toContain('book_ids: []')

  await notice.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => topicButton.innerText(), patiently).toBe('Lakes')
  // Undo must restore the old page exactly and also remove the file of the topic that was created.
  expect([wiki.read('questions/Lakes.md'), existsSync(join(wiki.root, 'questions/Tides.tiptap.json'))]).toEqual([
    filed,
    false,
  ])
})

test("passages from the reader land on the source's excerpt page, and in the folder's history", async () => {
  const { page } = wiki.app
  await page.getByRole('main').getByText('The Ponds: a year', { exact: true }).click()
  for (const paragraph of [0, 1]) {
    // While the book is still opening, the page may move under the selection, which takes the bar away.
    await vi.waitFor(async () => {
      // While the book has no such paragraph yet, nothing is selected, the button below does not
      // appear, and the whole step is repeated.
      await page.evaluate((index) => {
        const book = document.querySelector<HTMLIFrameElement>('[data-embedded-reader] iframe')?.contentDocument
        const chosen = book?.querySelectorAll('p')[index]
        book?.getSelection()?.empty()
        if (chosen) book.getSelection()?.selectAllChildren(chosen)
      }, paragraph)
      // The short limit leaves time for further attempts within the 20 seconds of `patiently`.
      await page.getByRole('button', { name: 'Excerpt', exact: true }).click({ timeout: 2000 })
    }, patiently)
  }
  // Reads the page from the last commit, not from the folder. Git fails until the page is
  // committed, and the poll then tries again. The file name lacks the colon of the title.
  const committed = () =>
    execFileSync('git', ['show', 'HEAD:excerpts/The Ponds a year.md'], {
      cwd: wiki.root,
      encoding: 'utf8',
      stdio: 'pipe',
    })
  // Each passage ends with a link to its position in the book and a mark of six characters. The
  // `$` in the pattern below makes the second passage the last, so a repeated one would fail.
  const cited = String.raw` \[\[book:ponds\?pos=epubcfi\S+\]\] \^\w{6}\n`
  await expect
    .poll(committed, patiently)
    .toMatch(new RegExp(`book_id: ponds\n---\n\nSky water.${cited}\nIt needs no fence.${cited}$`))
})

test("an error of the wiki folder reaches the page in the interface's language", async () => {
  const read = wiki.app.page.evaluate(
    (root) => window.velto.invoke('wiki_read_file', { root, rel: '../a.md' }),
    wiki.root,
  )
  // The path leads out of the folder and must be refused. The message is English because the
  // window was started with the default language.
  await expect(read).rejects.toThrow('Invalid wiki path')
})
