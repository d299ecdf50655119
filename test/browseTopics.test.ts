/*
 * Starts the application with a prepared topic folder and queries it through the same tool
 * connection that an outside assistant uses. The answers build on each other: the search yields an
 * id and an offset, and the read continues from exactly there.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { connectTools } from './toolCalls.ts'
import { lakesFolder } from './topicFolder.ts'
import { startWithWiki, type WikiWindow } from './wikiWindow.ts'

interface Found {
  groups?: Array<{ hits: Array<{ id: string; snippets: Array<{ offset: number }> }> }>
}

let wiki: WikiWindow

beforeAll(async () => {
  const { files, rows } = lakesFolder()
  // The books are as an earlier release left them: with a length, but without a stored text.
  const books = (rows.books ?? []).map((book) => ({ ...book, total_chars: 1 }))
  wiki = await startWithWiki({ files, rows: { ...rows, books } })
})
afterAll(() => wiki?.app.stop())

test('an outside assistant lists a topic, finds a phrase in an EPUB, reads on from there and follows links', async () => {
  const callTool = await connectTools(wiki.app)
  const browse = <Result>(args: Record<string, unknown>) => callTool<Result>('browse_topics', args)

  // An empty object matches any group, so this asks for exactly three groups and looks into the
  // first.
  expect(await browse({ action: 'list' })).toMatchObject({
    groups: [{ status: 'In progress', topics: [{ topic: 'Lakes', books: 4, pages: 4 }] }, {}, {}],
  })

  const hitInBook = async () =>
    (await browse<Found>({ action: 'search', query: '"ponds, paragraph 149"' })).groups?.[0]?.hits[0]
  // The text of the books has to be extracted after the start, so the phrase is searched for until
  // it is found.
  await expect.poll(hitInBook, { timeout: 30_000, interval: 500 }).toBeDefined()
  const hit = await hitInBook()
  expect(await browse({ action: 'read', title: hit?.id, offset: hit?.snippets[0]?.offset })).toMatchObject({
    title: 'Walden',
    text: 'Ponds, paragraph 149 of many.\n\nPonds, paragraph 150 of many.',
  })

  expect(await browse({ action: 'map', title: 'Mud' })).toMatchObject({
    edges: [{ kind: 'Filed in topic' }, { relations: ['"Turnover" links to "Mud" in its body'] }],
  })
  // A topic is not a page, so reading it must fail with a message that says so.
  await expect(browse({ action: 'read', title: 'Lakes' })).rejects.toThrow('"Lakes" is a topic')
})
