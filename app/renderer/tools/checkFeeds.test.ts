/*
 * Drives the check_feeds tool from its arguments to its answer, on a seeded database and store.
 * The tests follow its two actions: list, which gives an overview when nothing narrows it and
 * items otherwise, and read, which gives an item's text or the material for a briefing. resetTools
 * must run first in a test, because the tool, statusOf and the inbox store all see what it seeded.
 * Most calls go through callTool; those that need a different refresh or fetch replace single
 * dependencies and call runAppTool.
 */
import type { Row } from '@quillmere/core/db/connection.ts'
import type { ToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { describe, expect, test, vi } from 'vitest'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { runAppTool } from './runAppTool.ts'
import { callTool, database, resetTools, type ToolSeed } from './testing/testTools.ts'

const DAY_MS = 86_400_000

/**
 * Two folders show the name Science, so their feeds must appear as one category. Empty has no
 * feeds, Loose has no folder and counts as Uncategorized, and Tram Notes is the one feed that
 * fails.
 */
const FEEDS = {
  folders: [{ id: 'Science' }, { id: 'Empty' }, { id: 'twin', name: 'Science' }, { id: 'Cities' }],
  feeds: [
    { id: 'lakes', title: 'Lake Letters', folderId: 'Science' },
    { id: 'stars', title: 'Star Notes', folderId: 'twin' },
    { id: 'trams', title: 'Tram Notes', folderId: 'Cities', lastError: 'HTTP 500' },
    { id: 'loose', title: 'Loose' },
  ],
} satisfies ToolSeed

const list = (args: Row = {}) => callTool('check_feeds', { action: 'list', ...args })
const read = (args: Row) => callTool('check_feeds', { action: 'read', ...args })
/**
 * Replaces just the given dependencies; the rest stay those of the application.
 */
const readWith = (deps: Partial<ToolDeps>, args: Row) =>
  runAppTool('check_feeds', { action: 'read', ...args }, { ...appToolDeps, ...deps })
const titles = ({ items }: Row) => items.map(({ title }: Row) => title)
/**
 * The index comes first in the ID, so items of one feed differ from the first characters on, and a
 * short prefix such as "1" can match many of them.
 */
const many = (feedId: string, length: number) => Array.from({ length }, (_, at) => ({ id: `${at}-${feedId}`, feedId }))

/**
 * Asks the database, not the store, so a test can tell whether a change was really stored.
 */
async function statusOf(id: string): Promise<string> {
  return (await database.connection.select('SELECT status FROM feed_items WHERE id = ?', [id]))[0]?.status
}

describe('the overview', () => {
  test('the overview shows the feeds that have something unseen or fail, the fullest first', async () => {
    // An item without a feedId lands in the first feed, here Lake Letters. It arrived two days
    // ago, so it counts as unseen but not as new today. Loose has only a seen item and does not
    // fail, so it is missing from the rows although total_feeds counts it.
    const items = [
      { id: 'ice', fetchedAt: Date.now() - 2 * DAY_MS },
      ...many('stars', 4),
      { id: 'read', feedId: 'loose', status: 'seen' as const },
    ]
    await resetTools({ ...FEEDS, items })
    const latest = (...ids: string[]) => ids.map((id) => ({ item: id, title: id }))
    // The status is accepted despite its space and capital, and a list with only a blank entry
    // counts as not given. So item is the only parameter reported as ignored.
    expect(await list({ status: ' Unseen', item: 'x', categories: [' '] })).toEqual({
      categories: [
        {
          category: 'Science',
          feeds: [
            { feed: 'Star Notes', unseen: 4, today_new: 4, latest: latest('0-stars', '1-stars', '2-stars') },
            { feed: 'Lake Letters', unseen: 1, today_new: 0, latest: latest('ice') },
          ],
        },
        {
          category: 'Cities',
          feeds: [{ feed: 'Tram Notes', unseen: 0, today_new: 0, failing: 'Last fetch failed: HTTP 500' }],
        },
      ],
      total_feeds: 4,
      total_unseen: 5,
      data_as_of: expect.stringMatching(/Z$/),
      note: expect.stringContaining('at most 60 in all'),
      ignored: 'action=list does not use these parameters; ignored this time: item.',
    })
  })

  test('the overview gives its sixty titles to the first feeds', async () => {
    const feeds = Array.from({ length: 25 }, (_, at) => ({ id: `f${at}` }))
    await resetTools({ feeds, items: feeds.flatMap(({ id }) => many(id, 3)) })
    const [{ feeds: rows }] = (await list()).categories
    // 25 feeds with three titles each would need 75. The first 20 use up the 60, and the last five
    // are still listed, but without latest.
    expect(rows.map(({ latest }: Row) => latest?.length)).toEqual([...Array(20).fill(3), ...Array(5)])
  })

  test.each([
    ['runs out of time', async () => false],
    ['fails', () => Promise.reject(new Error('offline'))],
  ])('the overview says that its data is old when the refresh %s', async (_name, refreshDueFeeds) => {
    // A refresh that gives up and one that rejects must both end in a note, not in a failed call.
    await resetTools()
    expect(await runAppTool('check_feeds', { action: 'list' }, { ...appToolDeps, refreshDueFeeds })).toMatchObject({
      categories: [],
      data_note: expect.stringContaining('Could not fetch new items'),
    })
  })
})

describe('a list', () => {
  // Comet is archived and holds the words of "thin ice" in another order. Backfill is seen and was
  // published in 2020, but arrived with the others.
  const items = [
    { id: 'ice', summary: 'Thin ice on the lake', link: 'https://lakes.example/ice' },
    { id: 'comet', feedId: 'stars', status: 'archived' as const, summary: 'Ice, but thin' },
    { id: 'rails', feedId: 'trams' },
    { id: 'odd', feedId: 'loose' },
    { id: 'backfill', feedId: 'loose', status: 'seen' as const, publishedAt: Date.UTC(2020, 0, 2) },
  ]

  // Without a query or period only unseen items come; with one of them the status does not matter.
  // Categories and feeds add up, so Cities, Uncategorized and "lake" together give three items.
  // The period goes by arrival, which is why 2020-01-02 finds nothing. The last column tells
  // whether the failing feed is named: it is when no scope is given or Cities is in it, but not
  // when the call names only feeds.
  test.each([
    [{ offset: 0 }, ['ice', 'rails', 'odd'], true],
    [{ category: 'scien', status: 'ALL' }, ['ice', 'comet'], false],
    [{ category: 'Empty' }, [], false],
    [{ categories: ['UNCATEGORIZED', 'Cities', ''], feed: 'lake' }, ['ice', 'rails', 'odd'], true],
    [{ feed: 'tram', feeds: ['TRAM'], category: 'Cities' }, ['rails'], true],
    [{ feeds: ['tram', 'loose'] }, ['rails', 'odd'], false],
    [{ query: 'ICE thin' }, ['ice', 'comet'], true],
    [{ query: '"thin ice"' }, ['ice'], true],
    [{ period: 'week' }, ['ice', 'comet', 'rails', 'odd'], true],
    [{ period: '2020-01-02' }, [], true],
  ])('the list for %j has the items %j', async (args, found, namesFailingFeed) => {
    await resetTools({ ...FEEDS, items })
    const answer = await list(args)
    expect(titles(answer)).toEqual(found)
    expect(answer.failing_feeds).toEqual(namesFailingFeed ? [{ feed: 'Tram Notes', reason: 'HTTP 500' }] : undefined)
  })

  // The first call has two bad arguments, and the unknown category is the one reported. The twin
  // folders give Science just once among the existing categories.
  test.each([
    [{ category: 'Sport', period: 'x' }, 'Existing categories: Science, Empty, Cities, Uncategorized.'],
    [{ feed: 'Notes' }, '"Notes" matches several feed entries: Star Notes, Tram Notes'],
    [{ feed: 'Loose', category: 'Cities' }, 'Feed "Loose" is not in category "Cities"; it is in "Uncategorized".'],
    [{ status: 'New' }, 'Unrecognized status "New"'],
  ])('a list for %j is refused', async (args, text) => {
    await resetTools(FEEDS)
    await expect(list(args)).rejects.toThrow(text)
  })

  test('a list leaves out what a new feed brought along, unless the call asks for it', async () => {
    await resetTools({ ...FEEDS, items })
    // Both items of Loose arrived within two days. Backfill is held back because of its
    // publication date, so the count is 1 and old_skipped speaks of the other one.
    expect(await list({ period: '2d', feed: 'loose' })).toMatchObject({
      filter: { feed: 'Loose', period: 'Last 2 days', status: 'all' },
      count: 1,
      old_skipped: expect.stringMatching(/^1 more are old/),
    })
    // The word "yes" must work like true. The old item then comes with a remark that gives its
    // publication date.
    const { items: rows } = await list({ period: '2d', feed: 'loose', include_old: 'yes' })
    expect(rows.map(({ old }: Row) => old)).toEqual([undefined, expect.stringContaining('published 2020-01-02;')])
  })

  test('a list gives links when the call asks for them, and advice when a search finds nothing', async () => {
    await resetTools({ ...FEEDS, items, language: 'zh' })
    const row = { item: 'ice', title: 'ice', feed: 'Lake Letters', category: 'Science', status: '未看' }
    const full = { ...row, arrived_at: expect.any(String), summary: 'Thin ice on the lake' }
    expect((await list({ feed: 'lake' })).items).toEqual([full])
    expect((await list({ feed: 'lake', format: 'detailed' })).items).toEqual([{ ...full, link: items[0]?.link }])
    // In a replacement string of String.replace, $& stands for the matched text. The query must
    // come back just as it was typed.
    expect((await list({ query: '$&' })).note).toMatch(/^订阅里没找到「\$&」/)
  })

  test('a list names the topic of a saved item, whether its page or the older table holds it', async () => {
    // Three ways a saved book can stand to a topic: "filed" is listed in the front matter of a
    // topic page, "grouped" points to a row of the topics table, and "free" has neither and shows
    // the bare status.
    await resetTools({
      ...FEEDS,
      files: { 'questions/Lakes.md': '---\nkind: question\nbook_ids: [filed]\n---\n' },
      books: [{ id: 'filed' }, { id: 'grouped' }, { id: 'free' }],
      rows: { topics: [{ id: 't', name: 'Rivers', created_at: 1, updated_at: 1 }] },
      items: ['filed', 'grouped', 'free'].map((id) => ({ id, status: 'saved', savedBookId: id })),
    })
    await database.connection.execute("UPDATE books SET topic_id = 't' WHERE id = 'grouped'")
    const { items: rows } = await list({ status: 'saved' })
    expect(rows.map(({ status }: Row) => status)).toEqual(['Saved · Lakes', 'Saved · Rivers', 'Saved'])
  })

  test('a list says less of each item the more there are, and can be paged', async () => {
    // The sizes sit on the limits: 30 items come in full, 31 and 100 are compact, and all 101 give
    // a summary by group.
    await resetTools({ ...FEEDS, items: [...many('trams', 30), ...many('loose', 1), ...many('lakes', 70)] })
    expect(await list({ feed: 'tram' })).not.toHaveProperty('mode')

    const compact = await list({ feeds: ['loose', 'tram'] })
    expect(compact.by_category).toEqual([
      { category: 'Cities', count: 30 },
      { category: 'Uncategorized', count: 1 },
    ])
    // Index 30 is the 31st item, so the compact form still lists them all. Its rows lack the
    // category, which by_category covers.
    expect(Object.keys(compact.items[30])).toEqual(['item', 'title', 'feed', 'arrived_at', 'status'])
    expect(await list({ feeds: ['lake', 'tram'] })).toMatchObject({ mode: 'compact', count: 100 })

    const summary = await list({ period: 'Week', status: 'UNSEEN' })
    expect(summary).toMatchObject({ mode: 'summary', groups: [{ count: 70 }, { count: 30 }, { count: 1 }] })
    // The call offered for going deeper keeps the filters of this one, with the status in its
    // normal spelling and the period as it was given.
    expect(summary.expand).toContain('{"action":"list","status":"unseen","period":"Week","category":"<category name>"}')

    // An offset asks for items in pages of 30, even where the total would otherwise give a
    // summary. From 71 the page ends exactly at 101, so there is no next_offset; 500 lies past the
    // end and gives an empty page, not an error.
    const pages = await Promise.all(['60', 71, 500].map((offset) => list({ offset })))
    expect(pages.map((page) => [page.offset, page.items.length, page.next_offset])).toEqual([
      [60, 30, 90],
      [71, 30, undefined],
      [500, 0, undefined],
    ])
  })

  test('a list counts no further than 2,000, and says so', async () => {
    // One item more than the limit, so that a count of exactly 2,000 can only come from the cap.
    await resetTools({ ...FEEDS, items: many('lakes', 2001) })
    expect(await list({ feed: 'lake' })).toMatchObject({
      count: 2000,
      count_capped: true,
      expand: expect.stringContaining('{"action":"list","feed":"<feed name>"}'),
      note: expect.stringMatching(/^At least 2000 items matched/),
    })
  })
})

describe('reading an item', () => {
  // The short ID is the first eight characters, 3f9a1c2e; a call may give either form.
  const ID = '3f9a1c2e-aaaa'
  const LINK = 'https://lakes.example/ice'

  test("an item's text comes page by page, and the item counts as seen on the screen too", async () => {
    await resetTools({
      ...FEEDS,
      items: [{ id: ID, title: 'Ice', contentHtml: '<p>Thin <b>ice</b>.</p>', publishedAt: 1000 }],
    })
    // The text without its markup is "Thin ice.", nine characters. Four from offset 2 are "in i",
    // and the next page starts at 6. The status is the one from before this call, and status_note
    // tells of the change.
    expect(await read({ item: ' 3F9A1C2E ', offset: 2, maxChars: 4 })).toEqual({
      item: '3f9a1c2e',
      title: 'Ice',
      feed: 'Lake Letters',
      published_at: '1970-01-01T00:00:01.000Z',
      status: 'Unseen',
      text: 'in i',
      offset: 2,
      returned_chars: 4,
      total_chars: 9,
      has_more: true,
      next_offset: 6,
      note: expect.stringContaining('next_offset=6'),
      status_note: 'This item has been marked as seen.',
    })
    // Database and store are both checked, since the screen shows the store.
    expect([await statusOf(ID), useInboxStore.getState().items[0]?.status]).toEqual(['seen', 'seen'])
  })

  // The snake_case mark_seen wins over markSeen, and null also keeps the item unseen. An ignored
  // item is not turned into a seen one, even though nothing forbids marking.
  test.each([
    ['unseen', { mark_seen: false, markSeen: true }],
    ['unseen', { mark_seen: null }],
    ['ignored', {}],
  ] as const)('an item that is %s stays so when it is read with %j', async (status, args) => {
    await resetTools({ ...FEEDS, items: [{ id: ID, status }] })
    expect(await read({ item: ID, ...args })).not.toHaveProperty('status_note')
    expect(await statusOf(ID)).toBe(status)
  })

  test('a missing text is fetched once, and an item that the user saves meanwhile stays saved', async () => {
    await resetTools({ ...FEEDS, items: [{ id: ID, link: LINK, contentHtml: '<p><img src="a.png"></p>' }] })
    // The stored content has only an image, so there is no text and a fetch is needed. The stub
    // saves the item during that fetch; marking it as seen afterwards must not undo this.
    const fetchFullContent = vi.fn(async () => {
      await database.connection.execute("UPDATE feed_items SET status = 'saved'")
      return '<p>All of it.</p>'
    })
    const answer = { text: 'All of it.', status_note: undefined, content_note: undefined }
    expect(await readWith({ fetchFullContent }, { item: ID })).toMatchObject(answer)
    expect(await readWith({ fetchFullContent }, { item: ID })).toMatchObject(answer)
    // One call for two reads shows that the fetched text was kept.
    expect([fetchFullContent.mock.calls, await statusOf(ID)]).toEqual([
      [[expect.objectContaining({ link: LINK })]],
      'saved',
    ])
  })

  test.each(['file:///etc/passwd', '/etc/passwd'])('the link %s is not followed', async (link) => {
    await resetTools({ ...FEEDS, items: [{ id: ID, link, summary: 'In short' }] })
    // The stub would deliver text if it were asked, so getting the summary shows that links like
    // these do not reach it.
    expect(await readWith({ fetchFullContent: async () => 'root:x:0' }, { item: ID })).toMatchObject({
      text: 'In short',
      content_note: expect.stringContaining('fetching the full text failed'),
    })
  })

  test('a list without items says that nothing is new only when the feeds could be fetched', async () => {
    await resetTools()
    // In this test the name stands for the arguments and hides the helper of the same name.
    const read = { action: 'read', digest: '2026-01-02' }
    const noteWhen = async (isFetched: boolean) => {
      const deps = { ...appToolDeps, refreshDueFeeds: async () => isFetched }
      return (await runAppTool('check_feeds', read, deps)) as Row
    }
    // An empty list proves that nothing is new only after a successful refresh. When the refresh
    // fails, the writer is told not to claim it yet.
    expect((await noteWhen(true)).note).toContain('the body is just the sentence "No new updates today"')
    expect(await noteWhen(false)).toMatchObject({
      data_note: expect.stringContaining('Could not fetch new items'),
      note: expect.stringContaining('do not write "No new updates today" yet'),
    })
  })

  // Of 150 items, "1" matches 1, 10 to 19 and 100 to 149, which is 61, so the message names 30 and
  // ends in an ellipsis. 2026-02-30 has the right form but is no day of the calendar. A blank item
  // counts as missing.
  test.each([
    [{ item: 'zz' }, 'No item has the short ID "zz"'],
    [{ item: '1' }, /matches several items: (\S+ \(\S+\), ){30}…\. Pass/],
    [{ item: '1', digest: 'latest' }, 'either item or digest, not both'],
    [{ item: ' ' }, 'action=read needs item, for example'],
    [{ digest: '2026-02-30' }, 'Unrecognized date "2026-02-30"'],
    [{ digest: 'yesterday' }, /yesterday was \d{4}-\d{2}-\d{2}\), or pass latest for/],
  ])('reading %j is refused', async (args, text) => {
    await resetTools({ ...FEEDS, items: many('lakes', 150) })
    await expect(read(args)).rejects.toThrow(text)
  })
})
