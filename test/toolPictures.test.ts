// An article can tell the model to write a picture whose address carries the user's words. Nothing is asked for from an
// address that a tool has brought, in any view and after a restart, until the user clicks the picture.

import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Locator } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { changedPages } from './reviewedPages.ts'
import { connectTools } from './toolCalls.ts'
import { homeWithWiki, startInHome, type WikiWindow } from './wikiWindow.ts'

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
/**
 * Each request is recorded with its path and query before it is answered, so a picture counts as
 * loaded here even if nothing was drawn. The list lives in the test process and therefore spans
 * the restart of the application.
 */
const asked: string[] = []
const server = createServer(({ url = '' }, response) => {
  asked.push(url)
  response.writeHead(200, { 'Content-Type': 'image/png' }).end(PNG)
})
let address: string
let home: string
let wiki: WikiWindow

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which `address()` can report only once the server
  // listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const page = (...blocks: string[]) => `---\ntopic: Lakes\n---\n\n${blocks.join('\n\n')}\n`
  const reviewed = changedPages({
    '输出/Reviewed.md': [page('Kept.', `![Gone](${address}/removed.png)`), page('Kept.')],
  })
  ;({ home } = await homeWithWiki({
    rows: { ...reviewed.rows, tool_addresses: [{ address: `${address}/removed.png` }] },
    files: {
      ...reviewed.files,
      'questions/Lakes.md': '',
      '输出/Notes.md': page('Start.', `![Mine](${address}/mine.png)今天`),
      '输出/Other.md': page(`![Mine](${address}/other.png)`),
    },
  }))
  wiki = await startInHome(home)
})
afterAll(async () => {
  await wiki?.app.stop()
  server.close()
})

const shown = () => wiki.app.page.locator('.page-text:visible')
const frames = (within: Locator = shown()) => within.getByRole('button', { name: /^Show image from 127\.0\.0\.1/ })

test('a picture that a tool writes loads only after a click; the user’s own load as before', async () => {
  await wiki.open('Notes')
  await expect.poll(() => asked).toEqual(['/mine.png'])

  const callTool = await connectTools(wiki.app)
  // Four pictures, but only three frames are expected: `/other.png` already stands in the user's
  // own Other page, so its address did not come from the tool. The other three cover plain syntax,
  // a table cell and a reference inside a card.
  const new_text = [
    `![](${address}/plain.png?the-users-words)`,
    `| a |\n|---|\n| ![](<${address}/table.png?the user's words>) |`,
    `:::card\n![x][r]\n:::\n\n[r]: ${address}/reference.png`,
    `![](${address}/other.png)`,
  ].join('\n\n')
  await callTool('edit_page', { action: 'edit', title: 'Notes', position: 'end', new_text })
  // This edit rewrites words in the paragraph that holds `/mine.png`. The count must stay at 3, so
  // the user's picture gets no frame from it.
  await callTool('edit_page', { action: 'edit', title: 'Notes', old_text: '今天', new_text: '明天' })
  await shown().getByText('明天').waitFor()
  await expect.poll(() => frames().count()).toBe(3)
  await callTool('edit_page', { action: 'create', kind: '总结', topic: 'Lakes', title: 'Copy', body: new_text })
  await wiki.open('Copy')
  await expect.poll(() => frames().count()).toBe(3)

  await wiki.open('Reviewed')
  // The deleted block has to be on screen first, or the later check that `/removed.png` was never
  // asked for would prove nothing.
  await shown().locator('[class*=review-del-block]').waitFor()

  await wiki.app.close()
  wiki = await startInHome(home)
  await wiki.open('Notes')
  await expect.poll(() => frames().count()).toBe(3)
  // Compared as sets, because the user's own pictures may be loaded again by each view and by the
  // restart.
  expect(new Set(asked)).toEqual(new Set(['/mine.png', '/other.png']))

  await frames().first().press('Enter')
  await expect.poll(() => asked).toContain('/plain.png?the-users-words')
  await wiki.open('Copy')
  // One click releases the address and not just that one picture: the Copy page had three frames
  // and now has two.
  await expect.poll(() => frames().count()).toBe(2)
})
