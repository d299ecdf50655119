// An article can tell the model to write a picture whose address carries the user's words. So nothing is asked of a site
// in any view, whoever wrote the picture, until the user allows the site.

import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { changedPages } from './reviewedPages.ts'
import { connectTools } from './toolCalls.ts'
import { homeWithWiki, startInHome, type WikiWindow } from './wikiWindow.ts'

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * This makes 210 characters and the 11 of the ending, 221 in all: far too long for a button, yet
 * within the 253 that a host name may have.
 */
const FAR = `${'lakes.'.repeat(35)}example.org`
/**
 * Both sites write to this one list, so an empty list proves that neither was asked.
 */
const asked: string[] = []
const servers: Server[] = []
let home: string
let wiki: WikiWindow
let lakes: string
let rivers: string

/** Returns the site's host. */
async function startSite(): Promise<string> {
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    response.writeHead(200, { 'Content-Type': 'image/png' }).end(PNG)
  })
  servers.push(server)
  // Port 0 lets the system choose a free port. The two sites share an address and differ in the
  // port, which is part of the host that a button names.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  return `127.0.0.1:${(server.address() as AddressInfo).port}`
}

beforeAll(async () => {
  ;[lakes, rivers] = [await startSite(), await startSite()]
  const summary = (...blocks: string[]) => `---\ntopic: Lakes\n---\n\n${blocks.join('\n\n')}\n`
  const unchanged = `Kept ![](http://${lakes}/unchanged.png)`
  // The page is under review: its first version has two pictures, and the second has lost one of
  // them.
  const reviewed = changedPages({
    '输出/Reviewed.md': [summary(`![Gone](http://${lakes}/removed.png)`, unchanged), summary(unchanged)],
  })
  ;({ home } = await homeWithWiki({
    ...reviewed,
    files: {
      ...reviewed.files,
      'questions/Lakes.md': '',
      '输出/Notes.md': summary(`Start ![Mine](http://${lakes}/mine.png)`),
      '输出/Far.md': summary(`![](http://${FAR}/a.png)`),
    },
  }))
  wiki = await startInHome(home)
})
afterAll(async () => {
  await wiki?.app.stop()
  for (const server of servers) server.close()
})

/**
 * Pages opened earlier may remain in the document, so only what is visible counts.
 */
const shown = () => wiki.app.page.locator('.page-text:visible')
const placeholders = (host: string) => shown().getByRole('button', { name: `Show pictures from ${host}`, exact: true })

test('the pictures of a site load after one click on any of them, on every page and after a restart', async () => {
  const callTool = await connectTools(wiki.app)
  // Three more ways to bring in a picture: plain, in a table, and by reference in a card. In the
  // last address the part before the @ is a user name and password, so the site that would be
  // asked is the one after it.
  const new_text = [
    `![](http://${lakes}/tool.png?the-users-words)`,
    `| a |\n|---|\n| ![](<http://${lakes}/table.png>) |`,
    `:::card\n![x][r]\n:::\n\n[r]: http://${lakes}@${rivers}/disguised.png`,
  ].join('\n\n')
  await callTool('edit_page', { action: 'edit', title: 'Notes', position: 'end', new_text })

  await wiki.open('Reviewed')
  await shown().locator('[class*=review-del-block]').waitFor()
  // Two pictures of this page name the site, the removed one and the kept one, but one button is
  // expected.
  await expect.poll(() => placeholders(lakes).count()).toBe(1)
  await wiki.open('Notes')
  await expect.poll(() => placeholders(lakes).count()).toBe(3)
  // The disguised picture is listed under its true host, and after two pages with pictures no
  // request has gone out.
  expect([await placeholders(rivers).count(), asked]).toEqual([1, []])

  await placeholders(lakes).first().press('Enter')
  // The click on one button loads all three pictures of this site. The fourth belongs to the other
  // site and keeps its button.
  await expect.poll(() => shown().locator('img[src]').count()).toBe(3)
  expect(asked).toEqual(expect.arrayContaining(['/mine.png', '/table.png', '/tool.png?the-users-words']))

  // The new run has the same home folder, so the permission has to come from what the first run
  // saved there.
  await wiki.app.close()
  wiki = await startInHome(home)
  await wiki.open('Notes')
  await placeholders(rivers).waitFor()
  expect([await placeholders(lakes).count(), asked.includes('/disguised.png')]).toEqual([0, false])
})

test('the button shows the end of a long host, which tells whose site it is', async () => {
  await wiki.open('Far')
  const hidden = await placeholders(FAR)
    .locator('span')
    .evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
  // In text that runs from left to right, scrollWidth counts what sticks out behind the end, but
  // not what sticks out before the start. So 0 means that the end is in sight.
  expect(hidden).toBe(0)
})
