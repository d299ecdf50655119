// `manage_feeds` on a real database, with sites on loopback.

import type { Row } from '@quillmere/core/db/connection.ts'
import { afterAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest'
import { openFeedSite } from '../feeds/testing/feedSite.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { runAppTool } from './runAppTool.ts'
import { callTool, database, resetTools, type ToolSeed } from './testing/testTools.ts'

/**
 * Calls manage_feeds action by action (list, follow, unfollow, update, mark) and checks both its
 * answer and what the database and the inbox store hold afterwards. One loopback site serves the
 * whole file; its answers and the seed are renewed before each test, so a test may change both
 * freely. Refusals run through one table that compares snapshots of the tables, and failed writes
 * are provoked with an SQLite trigger. A test that needs other data calls resetTools again first,
 * because its own seed has to be in place before it acts or sets a trigger.
 */
const LAST_WEEK = Date.now() - 7 * 86_400_000
const site = await openFeedSite()

/**
 * The arguments are spread after the action, so an "action" key in args would replace the first
 * parameter.
 */
const manage = (action: string, args: Row = {}) => callTool('manage_feeds', { action, ...args })
/**
 * Counts from 0: numbered(3, make) calls make with 0, 1 and 2, so the last of 120 feeds is "Feed
 * 119".
 */
const numbered = <Value>(count: number, make: (n: number) => Value) => Array.from({ length: count }, (_, n) => make(n))
/**
 * Reads the store and not the database, so an assertion on titles also shows that the store
 * followed the write.
 */
const titles = () => useInboxStore.getState().feeds.map(({ title }) => title)
/**
 * A snapshot of the three feed tables, for comparison before and after a call. Books are not in
 * it; the tests that care about them read that table themselves.
 */
const everything = () => Promise.all(['feeds', 'feed_folders', 'feed_items'].map((table) => database.rows(table)))
/**
 * Maps item ID to status straight from the table, so that a test can state its expectation as the
 * old map with a few entries replaced.
 */
const statuses = async () => Object.fromEntries((await database.rows('feed_items')).map((row) => [row.id, row.status]))
/**
 * Keeps the order of the rows, which several tests rely on to tell which target or feed got which
 * status.
 */
const outcomes = ({ results }: Row) => results.map(({ status }: Row) => status)

/**
 * Makes chosen writes fail as if the disk were full. The first argument completes "BEFORE", as in
 * "DELETE ON feeds", and the condition may use OLD and NEW as far as SQLite offers them for that
 * kind of write; "1" refuses each row. The trigger has one fixed name, so a test can hold only one
 * at a time.
 */
async function refuseWhen(write: string, condition: string): Promise<void> {
  const { connection } = database
  // RAISE(ABORT) undoes the statement that hit the trigger, but not earlier statements of the same
  // transaction. Undoing those is up to the code under test.
  await connection.execute(
    `CREATE TRIGGER refusal BEFORE ${write} WHEN ${condition} BEGIN SELECT RAISE(ABORT, 'disk is full'); END`,
  )
  // The trigger is dropped even when the test fails, or it would refuse writes of the tests that
  // follow. The drop runs on the connection that was captured when the trigger was made.
  onTestFinished(async () => void (await connection.execute('DROP TRIGGER refusal')))
}

/**
 * Four feeds, two of them in Water, one in Science and one in no category. Quanta has the address
 * of a directory feed, so it can be unfollowed without a confirmation, unlike the ones the user
 * added. Items without a feedId count as those of Rivers: two new ones and the saved one, which is
 * why unfollowing Rivers removes three. The item aaaa0002 dates from a week ago, so that period
 * "today" leaves it out.
 */
const SEED: ToolSeed = {
  books: [{ id: 'book' }],
  folders: [{ id: 'Water' }, { id: 'Science' }],
  feeds: [
    { id: 'Rivers', folderId: 'Water' },
    { id: 'Lakes', folderId: 'Water', enabled: false, lastError: 'HTTP 500', lastFetchedAt: 1000 },
    { id: 'Quanta', url: 'https://www.quantamagazine.org/FEED/', folderId: 'Science' },
    { id: 'Print' },
  ],
  items: [
    { id: 'aaaa0001-flood' },
    { id: 'aaaa0002-old', fetchedAt: LAST_WEEK },
    { id: 'bbbb0001-saved', status: 'saved', savedBookId: 'book' },
    { id: 'cccc0001-read', feedId: 'Lakes', status: 'seen' },
    { id: 'dddd0001-ink', feedId: 'Print' },
    { id: 'eeee0001-archived', feedId: 'Print', status: 'archived' },
  ],
}

beforeEach(async () => {
  // Replaces the fields on the same object, because the server is opened once and keeps running
  // between tests. Without this, answers and recorded requests of one test would reach the next.
  Object.assign(site, { answers: {}, requests: [] })
  await resetTools(SEED)
})
afterAll(() => site.close())

// Each row holds an action, its arguments and part of the message they must fail with. Several
// rows pair a good argument with a bad one, since the call must stop before the good one takes
// effect: aaaa0001 is found, but aaaa fits both aaaa0001-flood and aaaa0002-old. The word
// "constructor" is inherited by plain JavaScript objects, so looking options up by bare key would
// find it, and % is a wildcard in SQL LIKE. The short ID dddd is refused for "deleted" here, while
// the mark tests accept it for "seen".
test.each<[string, Row, string]>([
  ['remove', {}, 'Unrecognized manage_feeds action "remove"'],
  ['list', { category: 'Wader' }, 'No category named "Wader". Similar names: Water'],
  ['follow', { targets: [' '] }, 'action=follow needs targets'],
  ['follow', { target: 'Rivers', category: 'Wat' }, "Close matches: Water. The user's categories: Water, Science."],
  ['follow', { target: 'Qanta Magazine' }, 'Similar names: Quanta Magazine'],
  ['unfollow', { feed: 'Rivers of Europe', confirm: true }, 'No feed named "Rivers of Europe". Similar names: Rivers'],
  ['unfollow', { category: 'Water sports', confirm: true }, 'No category named "Water sports"'],
  ['update', { feeds: ['Rivers'], interval: 'constructor', category: 'New' }, 'Options: 15m / 1h / 6h / 1d.'],
  ['update', { categories: ['Water'], title: 'One' }, 'only be changed for one feed'],
  ['update', { feeds: ['Rivers of Europe'], paused: true }, 'Similar names: Rivers'],
  ['update', { category: 'Water sports', new_name: 'Sport' }, 'Similar names: Water'],
  ['mark', { status: 'seen', feed: 'Rivers of Europe' }, 'Similar names: Rivers'],
  ['mark', { status: 'deleted', category: 'ate' }, 'Similar names: Water'],
  ['update', { feeds: ['Rivers'], interval: 15 }, 'but not what to change'],
  ['update', { category: 'Water sports', delete_category: true }, 'No category named "Water sports"'],
  ['update', { category: 'Water', new_name: 'SCIENCE' }, 'A category named "Science" already exists'],
  ['update', { category: 'Water', new_name: 'uncategorized' }, 'is reserved'],
  ['update', { category: 'Water', new_name: '未分类' }, 'is reserved'],
  ['update', { category: '未分类' }, 'is not a real category'],
  ['mark', { status: 'constructor', all: true }, 'Unrecognized status "constructor"'],
  ['mark', { status: 'seen' }, 'mark needs to know which'],
  ['mark', { status: 'seen', items: ['aaaa0001', 'aaaa'] }, 'matches several items'],
  ['mark', { status: 'seen', items: ['aaaa0001', '%'] }, 'No item has the short ID "%"'],
  ['mark', { status: 'deleted', items: 'ffff0001', category: 'Water' }, 'No item has the short ID "ffff0001"'],
  ['mark', { status: 'seen', items: ['d'] }, 'No item has the short ID "d"'],
  ['mark', { status: 'deleted', items: ['dddd'] }, 'No item has the short ID "dddd"'],
  ['mark', { status: 'deleted', items: [48151623], category: 'Water' }, 'No item has the short ID "48151623"'],
  ['mark', { status: 'seen', items: [{ item: 'aaaa0001' }], category: 'Water' }, 'No item has the short ID'],
  ['mark', { status: 'seen', all: true, category: ['Sea'] }, 'No category named "Sea"'],
  ['mark', { status: 'deleted', items: ['aaaa0001'], feed: 'Rivers of Europe' }, 'No feed named'],
  ['mark', { status: 'deleted', feed: 'Rivers', period: 7 }, 'Unrecognized period "7"'],
  ['mark', { status: 'deleted', feed: 'Rivers', period: ['today'] }, 'Accepted forms'],
  ['mark', { status: 'deleted', feed: 'Rivers', query: 'flood' }, 'has no use for these parameters: query'],
  ['update', { categories: ['Water'], paused: true, query: 'Lakes' }, 'has no use for these parameters: query'],
  ['mark', { status: 'seen', category: 'Water', query: 'flood' }, 'has no use for these parameters: query'],
  ['mark', { status: 'deleted', feed: 'Print', category: 'Water' }, 'Feed "Print" is not in category "Water"'],
  ['mark', { status: 'seen', feeds: ['Rivers', 'Print'], category: 'Water' }, '"Print" is not in category "Water"'],
  ['unfollow', { category: 'Water', feeds: ['Rivers', 'Quanta'], confirm: true }, '"Quanta" is not in category'],
  ['update', { categories: ['Water'], feeds: ['Lakes', 'Print'], paused: true }, '"Print" is not in category'],
  ['update', { feeds: ['Rivers'], category: 'Water', new_name: 'Sea' }, 'new_name renames a category'],
  ['list', { category: 'Water', followed: false }, 'exclude each other'],
  ['unfollow', { feeds: ['Quanta'], period: 'today' }, 'parameters: period'],
  ['update', { category: 'Water', delete_category: true, new_name: 'Sea' }, 'parameters: new_name'],
  ['update', { category: 'Water', delete_category: true, feeds: ['Print'] }, 'parameters: feeds'],
  ['update', { categories: ['Water'], delete_category: true, paused: true }, 'parameters: paused'],
  ['update', { delete_category: true }, 'action=update needs category'],
  ['update', { category: 'Water', paused: true }, 'pass categories=["Water"]'],
  ['update', { category: 'New', interval: '1h' }, 'Nothing was changed'],
])('%s %j is refused, and changes nothing', async (action, args, text) => {
  const before = await everything()
  // A string given to toThrow needs only to be contained in the message, so the rows can quote the
  // part that tells one refusal from another.
  await expect(manage(action, args)).rejects.toThrow(text)
  expect(await everything()).toEqual(before)
})

// "AI" is exactly a category and the beginning of a feed; "Go" is exactly a feed and the beginning
// of a category. A destructive call must take neither the near match of the right kind nor the
// exact match of the other kind, so the three calls are refused and the tables stay as they were.
test('a category and a feed whose names begin alike are not mistaken for each other', async () => {
  await resetTools({
    folders: [{ id: 'AI' }, { id: 'Go players' }],
    feeds: [
      { id: 'AI Weekly', folderId: 'AI' },
      { id: 'Go', folderId: 'Go players' },
    ],
    items: [{ id: 'aaaa0001' }],
  })
  const before = await everything()
  await expect(manage('unfollow', { feed: 'AI', confirm: true })).rejects.toThrow('There is a category of this name')
  await expect(manage('mark', { status: 'deleted', feeds: ['AI'] })).rejects.toThrow('Similar names: AI Weekly')
  await expect(manage('unfollow', { category: 'Go', confirm: true })).rejects.toThrow('Similar names: Go players')
  expect(await everything()).toEqual(before)
})

test('the tool speaks Chinese, names unused arguments, and says so when the application is missing', async () => {
  await resetTools({ ...SEED, language: 'zh' })
  // The action is accepted with spaces and a capital letter. An argument without use, such as
  // confirm here, is only reported under "ignored", whereas the table above shows that query,
  // which would narrow the choice, is refused.
  expect(await manage(' Update ', { feeds: ['Print'], category: '印刷', confirm: false })).toMatchObject({
    note: '已更新 1 个源：放进分类「印刷」（新建的）。已有的文章没有动。',
    ignored: 'action=update 用不上这些参数，这次忽略了：confirm。',
  })
  // Takes one function out of the dependencies. That is enough for the tool to refuse, although
  // listing feeds has little to do with wiki pages.
  const { listWikiPages: _, ...closed } = appToolDeps
  await expect(runAppTool('manage_feeds', { action: 'list' }, closed)).rejects.toThrow('要由 Quillmere app 执行')
})

describe('list', () => {
  // Both queries run under each interface language, so a search word in the other language must
  // match too. Only the label of the group follows the interface: the query "investing" under zh
  // still answers with the Chinese name.
  test.each(['en', 'zh'] as const)('the directory is found in both languages (%s)', async (language) => {
    await resetTools({ ...SEED, language })
    const [inEnglish, inChinese] = [
      await manage('list', { query: 'investing' }),
      await manage('list', { query: '投资' }),
    ]
    const group = { en: 'Economics and investing', zh: '经济与投资' }[language]
    for (const { groups } of [inEnglish, inChinese])
      expect(groups.map(({ category }: Row) => category)).toContain(group)
  })

  test("the list shows the facts of followed feeds, and the user's categories", async () => {
    // The category "wat" is completed to Water, and the words of the query are alternatives:
    // "river" finds Rivers, while two words find Lakes, which still counts once. The category
    // counts cover the user's feeds as a whole and not just the matches, hence Science and
    // Uncategorized with 1 each. The stored time 1000 is in milliseconds and comes out as one
    // second after the epoch.
    expect(await manage('list', { category: 'wat', query: 'lakes.example river LAKES' })).toMatchObject({
      filter: { category: 'Water' },
      count: 2,
      your_categories: ['Water', 'Science'],
      category_counts: [
        { name: 'Water', feeds: 2 },
        { name: 'Science', feeds: 1 },
        { name: 'Uncategorized', feeds: 1 },
      ],
      groups: [
        {
          category: 'Self-added',
          feeds: [
            { title: 'Lakes', paused: true, last_error: 'HTTP 500', last_fetched_at: '1970-01-01T00:00:01.000Z' },
            { title: 'Rivers', followed: true, category: 'Water', type: 'RSS', interval_min: 60, self_added: true },
          ],
        },
      ],
    })
    // The seeded address writes its path in capitals. It must still be recognized as the
    // directory's feed, or the entry would turn up a second time under followed=false.
    const quanta = (followed: boolean) => manage('list', { query: 'quantamagazine', followed })
    expect([(await quanta(true)).count, (await quanta(false)).count]).toEqual([1, 0])
  })

  test('many feeds come as an overview, whose groups open as compact rows', async () => {
    // Feeds 0 to 19 go into Water and 20 to 119 into no category. The overview therefore shows 100
    // and 20, each with its first five titles: Feed 20 to 24 and Feed 0 to 4.
    const feeds = numbered(120, (n) => ({ id: `Feed ${n}`, folderId: n < 20 ? 'Water' : null }))
    await resetTools({ folders: [{ id: 'Water' }], feeds })
    expect((await manage('list', { followed: true })).groups).toEqual([
      { category: 'Uncategorized', count: 100, feeds: numbered(5, (n) => `Feed ${n + 20}`) },
      { category: 'Water', count: 20, feeds: numbered(5, (n) => `Feed ${n}`) },
    ])
    // The inner call runs first and supplies the name of a group, which the outer call passes back
    // as its query. This proves that a name shown in the overview is one that opens the group.
    // That group holds all 120 feeds, whatever their category, so 100 rows are shown and 20 are
    // left for the note.
    const { mode, groups, note } = await manage('list', { query: (await manage('list')).groups[0].category })
    expect([mode, groups[0].feeds.length, groups[0].feeds[0]]).toEqual([
      'compact',
      100,
      { title: 'Feed 0', followed: true, category: 'Water' },
    ])
    expect(note).toMatch(/^Showing the first 100, 20 more; /)
  })
})

describe('follow', () => {
  // Builds the link tags with which an HTML page announces its feeds. One address can be followed
  // directly; two make the tool ask for a choice.
  const announce = (...urls: string[]) =>
    urls.map((url) => `<link rel="alternate" type="application/rss+xml" href="${url}">`).join('')

  test('a site is followed into a new category, and its first items count as seen', async () => {
    // The names contain "$&", which String.replace expands to the matched text when it stands in a
    // replacement string. The title and the note must come out with it unchanged.
    site.answers['/'] = announce(site.publish('/tides', { title: 'Tides $&', entries: [{ title: 'Neap' }] }))
    const result = await manage('follow', { target: site.origin, category: 'Water $&', new_category: true })
    expect(result).toMatchObject({ status: 'followed', feed: 'Tides $&', category: 'Water $&', first_fetch_items: 1 })
    expect(result.note).toContain('Now following "Tides $&", in category "Water $&" (newly created); ')
    const { feeds, folders, items } = useInboxStore.getState()
    // Compares the last feed with the last folder, which shows that the feed was put into the
    // category made by this same call.
    expect(feeds.at(-1)?.folderId).toBe(folders.at(-1)?.id)
    expect(items.find(({ title }) => title === 'Neap')?.status).toBe('seen')
  })

  test('several targets each get their row, in their order', async () => {
    // The first two targets lead to the same feed, once directly and once through a page, and the
    // delay keeps the first fetch open while the second target is handled.
    const slow = site.publish('/slow', { title: 'Slow' }, { delayMs: 50 })
    site.answers['/page'] = announce(slow)
    site.answers['/two'] = announce('/a', '/b')
    site.answers['/bare'] = '<p>No feed.</p>'
    const pages = ['/page', '/two', '/bare'].map((path) => site.origin + path)
    const result = await manage('follow', { targets: [slow, ...pages, 'Print'], category: 'water' })
    // Which of the first two is followed and which finds it there already depends on timing, so
    // only the rows after them are compared. The summary is the same in both cases: one new, then
    // Print and the other of the pair as already followed.
    expect(outcomes(result).slice(2)).toEqual(['choose', 'failed', 'exists'])
    expect(result.summary).toBe(
      'Of 5: 1 newly followed, in category "Water"; 2 already followed, 1 need an address chosen, 1 failed.',
    )
    expect(titles().slice(4)).toEqual(['Slow'])
  })

  test('a feed whose first fetch fails is followed, and the receipt names the error', async () => {
    // The announced address leads to a page again, and only the first fetch asks for the feed that this one names.
    site.answers['/'] = announce(`${site.origin}/tides`)
    site.answers['/tides'] = announce(`${site.origin}/moved`)
    // An answer given as a pair is status and body. This one makes the first fetch fail after the
    // subscription itself has gone through, so the status stays "followed" and the error is
    // reported apart.
    site.answers['/moved'] = [503, '']
    const result = await manage('follow', { target: site.origin })
    expect(result).toMatchObject({ status: 'followed', first_fetch_error: expect.stringContaining('503') })
    expect(result.note).toContain(`but the first fetch failed: ${result.first_fetch_error}.`)
  })

  test('a site that does not open is not said to have no feed', async () => {
    site.answers['/bare'] = '<p>No feed.</p>'
    // Three kinds of failure in a fixed order: a page that opens without a feed, a path for which
    // no answer is set, and a port on which no server is expected to accept the connection.
    const targets = [`${site.origin}/bare`, `${site.origin}/missing`, 'http://127.0.0.1:1/']
    const { results } = await manage('follow', { targets })
    expect(results.map(({ reason }: Row) => reason)).toEqual(
      ['opens, but no feed', "Couldn't open this address (HTTP 404)", "Couldn't open"].map((text) =>
        expect.stringContaining(text),
      ),
    )
  })

  test('two targets with one address share its failure', async () => {
    const url = site.publish('/tides', { title: 'Tides' })
    site.answers['/'] = announce(url)
    // The condition "1" refuses each insertion. The second target leads to the address that just
    // failed, and must not be told that the feed exists because the first one tried it.
    await refuseWhen('INSERT ON feeds', '1')
    expect(outcomes(await manage('follow', { targets: [url, site.origin] }))).toEqual(['failed', 'failed'])
  })

  test('no category is created for feeds that are followed already', async () => {
    // Print is followed already, so new_category has nothing to do and the two seeded folders stay
    // the only ones.
    const result = await manage('follow', { target: 'Print', category: 'New', new_category: true })
    expect([result.status, (await database.rows('feed_folders')).length]).toEqual(['exists', 2])
  })
})

describe('unfollow', () => {
  test('a feed of the directory is unsubscribed at once, and one that the user added only after a yes', async () => {
    // Quanta is named twice in different case and gets one row, so four names give three rows.
    // Quanta goes at once, Oceans is unknown, and Rivers waits for the confirmation in the next
    // call. The book saved from one of its items outlives the feed.
    const result = await manage('unfollow', { feeds: ['Quanta', 'quanta', 'Oceans', 'Rivers'] })
    expect(outcomes(result)).toEqual(['unfollowed', 'failed', 'needs_confirm'])
    expect(result.note).toContain('"Rivers" is a feed the user imported')
    expect(await manage('unfollow', { feed: 'rivers', confirm: true })).toMatchObject({
      removed_items: 3,
      kept_books: 1,
    })
    expect([titles(), (await database.rows('books')).length]).toEqual([['Lakes', 'Print'], 1])
  })

  test('a call for a category first tells its impact; then a feed that cannot be deleted stops no other', async () => {
    // Without confirm the call only counts: the three categories cover all four feeds and all six
    // items.
    expect(await manage('unfollow', { categories: ['Water', 'Science', 'Uncategorized'] })).toMatchObject({
      needs_confirm: true,
      feeds: ['Rivers', 'Lakes', 'Quanta', 'Print'],
      removed_items: 6,
      kept_books: 1,
    })
    expect(titles()).toHaveLength(4)
    await refuseWhen('DELETE ON feeds', "OLD.id = 'Rivers'")
    // Rivers is the first feed of Water, so Lakes and Print show that the work goes on after a
    // failure. Quanta stays because this call no longer names Science.
    const result = await manage('unfollow', { categories: ['Water', 'Uncategorized'], confirm: true })
    expect(outcomes(result)).toEqual(['failed', 'unfollowed', 'unfollowed'])
    expect(result.note).toContain('Rows marked failed were not unfollowed')
    expect(titles()).toEqual(['Rivers', 'Quanta'])
  })

  test('a long receipt keeps its first 30 rows and every failure', async () => {
    await resetTools({ feeds: numbered(33, (n) => ({ id: `Feed ${n}` })) })
    await refuseWhen('DELETE ON feeds', "OLD.id = 'Feed 31'")
    const { results, summary } = await manage('unfollow', { all: true, confirm: true })
    // Feed 0 to 29 fill the first 30 rows, and Feed 31 is added as a failure. The successes Feed
    // 30 and Feed 32 have no row, but the summary counts them among its 32.
    expect([results.length, results.at(-1).feed]).toEqual([31, 'Feed 31'])
    expect(summary).toMatch(/^Of 33: 32 unfollowed .* out of 33\.$/)
  })
})

describe('update', () => {
  // Reads the store. join turns a null folder into an empty string, so a feed without a category
  // ends in a comma, as in "Rivers,true,1440,".
  const settings = () =>
    useInboxStore.getState().feeds.map(({ title, enabled, intervalMin, folderId }) => {
      return [title, enabled, intervalMin, folderId].join()
    })

  test('an update changes the settings of feeds', async () => {
    // Here categories selects the feeds and category is where they go; the Chinese word for
    // uncategorized takes them out of Water. "1D" becomes 1440 minutes.
    await manage('update', { categories: ['Water'], paused: false, interval: '1D', category: '未分类' })
    // The named feed wins over all=true, so only Print changes. The word "yes" is read as true.
    await manage('update', { feeds: ['Print'], all: true, title: 'Ink $&', paused: 'yes', category: 'science' })
    const expected = ['Rivers,true,1440,', 'Lakes,true,1440,', 'Quanta,true,60,Science', 'Ink $&,false,60,Science']
    expect(settings()).toEqual(expected)
    // Loads the feeds again from the database, so the second comparison proves that the settings
    // were stored and not merely set in the store.
    await useInboxStore.getState().loadFeeds()
    expect(settings()).toEqual(expected)
  })

  test('an update that cannot be stored fails, and changes no feed', async () => {
    const before = [settings(), await everything()]
    // Only Print, the last feed of the seed, is refused. An update that wrote feed after feed
    // without undoing anything would leave the others paused at 15 minutes.
    await refuseWhen('UPDATE ON feeds', "OLD.id = 'Print' AND NEW.interval_min = 15")
    const failing = manage('update', { all: true, paused: true, interval: '15m' })
    await expect(failing).rejects.toThrow(/disk is full.* 0 of 4 feed/)
    expect([settings(), await everything()]).toEqual(before)
  })

  test('an update creates, renames and deletes categories; their feeds stay', async () => {
    const statusOf = async (args: Row) => (await manage('update', args)).status
    expect(await statusOf({ category: 'water' })).toBe('exists')
    expect(await statusOf({ category: 'Water sports' })).toBe('created')
    expect(await statusOf({ category: 'Sci', new_name: 'SCIENCE' })).toBe('renamed')
    // Deleting matches whole names only, apart from case. "Science fiction" and "sports" fail
    // although similar categories exist, and Uncategorized is no real category. The rename above
    // is more lenient: there "Sci" stands for Science.
    const categories = ['Water', 'Science fiction', 'Uncategorized', 'sports', 'water sports']
    const deleted = await manage('update', { categories, delete_category: true })
    expect(outcomes(deleted)).toEqual(['deleted', 'failed', 'failed', 'failed', 'deleted'])
    expect(useInboxStore.getState().folders.map(({ name }) => name)).toEqual(['SCIENCE'])
    expect(titles()).toHaveLength(4)
  })
})

describe('mark', () => {
  // Each row gives the arguments and the statuses that may change. In the first, only the flood
  // item qualifies: aaaa0002 is a week old, bbbb0001 is saved and cccc0001 is seen already.
  // "deleted" is stored as "ignored" and reaches archived items, while "seen" leaves those alone.
  // Short IDs match in either case, and a period does not matter once items are named. Where
  // all=true meets a feed or items, the narrower choice holds.
  test.each<[Row, Row]>([
    [{ status: 'seen', category: 'Water', period: 'today' }, { 'aaaa0001-flood': 'seen' }],
    [{ status: 'seen', items: ['AAAA0002', 'bbbb', 'eeee'], period: 'never' }, { 'aaaa0002-old': 'seen' }],
    [
      { status: 'deleted', feeds: ['Lakes', 'Print'], query: '', followed: false },
      { 'cccc0001-read': 'ignored', 'dddd0001-ink': 'ignored', 'eeee0001-archived': 'ignored' },
    ],
    [{ status: 'deleted', feed: 'Lakes', category: 'Water' }, { 'cccc0001-read': 'ignored' }],
    [
      { status: 'deleted', feeds: ['Lakes', 'Print'], categories: ['Water', 'Uncategorized'] },
      { 'cccc0001-read': 'ignored', 'dddd0001-ink': 'ignored', 'eeee0001-archived': 'ignored' },
    ],
    [{ status: 'seen', items: ['aaaa0001'], feed: 'Rivers' }, { 'aaaa0001-flood': 'seen' }],
    [
      { status: 'seen', items: ['aaaa0001', 'dddd'], categories: ['Water', 'Uncategorized'] },
      { 'aaaa0001-flood': 'seen', 'dddd0001-ink': 'seen' },
    ],
    [{ status: 'deleted', items: ['aaaa0001'], feed: 'Rivers', category: 'Water' }, { 'aaaa0001-flood': 'ignored' }],
    [{ status: 'seen', feed: 'Print', all: true }, { 'dddd0001-ink': 'seen' }],
    [{ status: 'seen', items: ['dddd'], all: true }, { 'dddd0001-ink': 'seen' }],
  ])('%j changes and counts only the items that it may', async (args, changes) => {
    const before = await statuses()
    expect((await manage('mark', args)).changed).toBe(Object.keys(changes).length)
    // Lays the expected changes over the old map, so an item that changed without being listed
    // fails the comparison too.
    expect(await statuses()).toEqual({ ...before, ...changes })
  })

  test('a call that deletes everything first tells how much that is', async () => {
    // Five of the six items: the saved one is left out. Water counts three, the flood, the old one
    // and the one from Lakes, and Uncategorized the two of Print.
    const by_category = [
      { category: 'Water', changed: 3 },
      { category: 'Uncategorized', changed: 2 },
    ]
    const args = { status: 'deleted', all: true }
    expect(await manage('mark', args)).toMatchObject({ needs_confirm: true, would_change: 5, by_category })
    expect(await manage('mark', { ...args, confirm: true })).toMatchObject({ changed: 5, by_category })
  })

  test('a large call goes on batch by batch, and a failed write says how many were changed before it', async () => {
    await resetTools({ feeds: [{ id: 'Rivers' }], items: numbered(4500, (n) => ({ id: `item ${n}` })) })
    // The refused item lies behind the first 4000. Those were stored by earlier batches and stay
    // changed, while the batch that contains item 4400 leaves no trace, so the number in the
    // message equals what the table shows.
    await refuseWhen('UPDATE ON feed_items', "OLD.id = 'item 4400'")
    await expect(manage('mark', { status: 'seen', all: true })).rejects.toThrow(/disk is full\. 4000 item/)
    expect(Object.values(await statuses()).filter((status) => status === 'seen')).toHaveLength(4000)
  })
})
