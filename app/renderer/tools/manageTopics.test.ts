// `manage_topics` on a real wiki folder and database, with articles on loopback.

import type { Row } from '@quillmere/core/db/connection.ts'
import type { ImportResult } from '@quillmere/core/tools/records.ts'
import { toast } from 'sonner'
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { INBOX_ITEM_LIMIT } from '../feeds/store/inboxLists.ts'
import { type Answer, openTestSite } from '../library/import/testing/testSite.ts'
import { readPageMeta } from '../wiki/format/frontmatter.ts'
import { sourcesByTopic, topicFilesOf } from '../wiki/testing/testTopics.ts'
import type { TestWiki } from '../wiki/testing/testWiki.ts'
import { appToolDeps } from './deps/appToolDeps.ts'
import { runAppTool } from './runAppTool.ts'
import { callTool, database, resetTools, type ToolSeed } from './testing/testTools.ts'

/**
 * Calls manage_topics (create, rename, set_status, delete, move) and checks its answer against the
 * files of the wiki, the topics that list each source, the books table and the git history. The
 * wiki is made anew from the seed before each test, and a test with a seed of its own must store
 * the new wiki in the shared variable if it looks at files later. Articles come from one loopback
 * site, whose answers can be held back so that other calls run in the middle of an import. The
 * sentence is repeated to give the articles a body of some length.
 */
const PROSE = `<p>${'The tide comes in twice a day, and the moon is to blame for it. '.repeat(20)}</p>`
const ARTICLE = `<title>Tides</title><article>${PROSE}</article>`
const site = await openTestSite()
/**
 * Set again by each reset. The helpers below read it at the time of the call, so they see the wiki
 * of the running test.
 */
let wiki: TestWiki

const manage = (action: string, args: Row = {}) => callTool('manage_topics', { action, ...args })
/**
 * A page belongs to a topic through the "topic" field of its front matter, and that field is what
 * moves and renames have to rewrite.
 */
const page = (topic: string, body = 'Text.') => `---\ntopic: ${topic}\n---\n\n${body}\n`
const topicOf = (rel: string) => readPageMeta(wiki.read(rel)).topic
/**
 * The status is read from the JSON file beside the topic's Markdown page. It is stored under a
 * Chinese label whatever the interface language, so "In progress" in an answer is 部分回答 here.
 */
const statusOf = (title: string) => readPageMeta(wiki.read(`questions/${title}.tiptap.json`)).status
const outcomes = ({ results }: Row) => results.map(({ status }: Row) => status)
const numbered = <Value>(count: number, make: (n: number) => Value) => Array.from({ length: count }, (_, n) => make(n))

/**
 * The names are chosen to collide. The book "shared" is in two topics, "oldman" in none. "Unsorted
 * thoughts" begins like the reserved Unsorted, and the book title "1984" is also the beginning of
 * a feed item's ID. Floods and Delta belong to Rivers, while Old age belongs to Novels and only
 * links to Rivers.
 */
const SEED: ToolSeed = {
  files: {
    ...topicFilesOf({ Rivers: ['rhine0', 'shared'], Novels: ['orwell', 'shared'], 'Unsorted thoughts': [] }),
    '输出/Floods.md': page('Rivers'),
    'concepts/Delta.md': page('Rivers'),
    'concepts/Old age.md': page('Novels', 'Like [[Rivers]].'),
  },
  books: [
    { id: 'rhine0', title: 'The Rhine' },
    { id: 'shared', title: 'Shared' },
    { id: 'orwell', title: '1984' },
    { id: 'oldman', title: 'The Old Man and the Sea' },
  ],
  feeds: [{ id: 'Coast' }],
  items: [
    { id: '1984abcd-0000', title: 'A stranger', contentHtml: PROSE },
    { id: '2024abcd-0000', title: 'Another', contentHtml: PROSE },
  ],
}
/**
 * The sources of each topic as seeded. Tests spread it and replace the topics that should have
 * changed, so a change to another topic shows up as well.
 */
const FILED = { Rivers: ['rhine0', 'shared'], Novels: ['orwell', 'shared'], 'Unsorted thoughts': [] }

beforeEach(async () => {
  // The site stays open for the whole file, so its answers and its record of requests are cleared
  // here. Several tests count requests to prove that an address was fetched once.
  Object.assign(site, { answers: {}, requests: [] })
  wiki = await resetTools(SEED)
})
afterAll(() => site.close())

// Each row fails with a message that contains the given text. The seven names in the middle are
// tried with create and with rename, which makes 14 rows. A part of a name is enough for some
// arguments, as "riv" for Rivers, but a longer or inner match such as "Rivers of Europe" or
// "ought" is merely suggested. The spelling newName is read like new_name, since that row gets as
// far as the name check.
test.each<[string, Row, string]>([
  ['constructor', {}, 'Available: create / rename / set_status / delete / move.'],
  ['create', { intro: 'Why.' }, 'Missing the name argument'],
  ['create', { name: 'Tides', intro: ' ' }, 'requires intro'],
  ['create', { name: 'Tides', intro: 'Why.', status: 'soon' }, 'Unrecognized status "soon"'],
  ['create', { name: 'RIVERS', intro: 'Why.' }, 'already exists'],
  ['create', { new_topics: ['A', 'B'], items: ['Shared'] }, 'items is not accepted'],
  ...['a/b', '.a', 'a\nb', 'Claude', '未归类', 'UNSORTED', 'uncategorized'].flatMap((name): [string, Row, string][] => [
    ['create', { name, intro: 'Why.' }, 'Invalid topic name'],
    ['rename', { topic: 'Rivers', new_name: name }, 'Invalid topic name'],
  ]),
  ['rename', { topic: 'Rivers', newName: 'novels' }, 'already exists'],
  ['delete', { topic: 'Rivers of Europe' }, 'No topic named "Rivers of Europe". Similar names: Rivers'],
  ['rename', { topic: 'Rivers of Europe', new_name: 'Streams' }, 'Similar names: Rivers'],
  ['set_status', { topic: 'Old novels', status: '阶段完成' }, 'Similar names: Novels'],
  ['move', { topic: 'Rivers of Europe', items: ['Shared'] }, 'Similar names: Rivers'],
  ['delete', { topic: 'ought' }, 'Similar names: Unsorted thoughts'],
  ['delete', { topic: 'Unsorted' }, 'No topic named "Unsorted"'],
  ['delete', { topic: 'Rivers', items: ['The Rhine'] }, 'has no use for these parameters: items'],
  ['move', { topic: 'Rivers' }, 'Missing items parameter'],
  ['move', { topic: ['Rivers', 'Novels'], items: ['Shared'] }, 'exactly one topic, got 2'],
  ['move', { topic: 'Tides', items: ['Shared'] }, 'call again with new_topic=true'],
  ['move', { topic: 'Tides', items: ['Shared'], new_topic: true }, 'with move requires intro'],
  ['move', { topic: 'Tides', from_topic: 'Rivers of Europe', new_topic: true, intro: 'Why.' }, 'was not recognized'],
  ['move', { topic: 'Unsorted', from_topic: '未归类' }, 'are the same ("Unsorted")'],
  ['move', { topic: 'riv', from_topic: 'Rivers' }, 'are the same ("Rivers")'],
  ['move', { topic: 'Novels', from_topic: 'Rivers', kind: '总结' }, 'has no use for these parameters: kind'],
  ['move', { topic: '未归类', from_topic: 'Rivers', with_pages: true }, 'cannot go to Unsorted'],
  ['create', { name: 'Tides', intro: 'Why.', new_topics: [{ name: 'Ice', intro: 'Cold.' }] }, 'different topics'],
])('%s %j is refused, and changes nothing', async (action, args, text) => {
  const files = wiki.files()
  await expect(manage(action, args)).rejects.toThrow(text)
  // Compares the list of files and the sources of each topic, so neither a new page nor a moved
  // source can go unnoticed.
  expect([wiki.files(), sourcesByTopic(wiki)]).toEqual([files, FILED])
})

describe('create', () => {
  test('a new topic has its page and its intro line, and holds the items of the call', async () => {
    // The line break in the intro has to become a space, because the introduction file keeps each
    // topic on one line. "$&" would be expanded if the text were used as a replacement string.
    const new_topics = [{ name: 'Tides $&', intro: 'Why\n the $& sea moves.' }]
    // "b_rhi" is the beginning of a book ID and "Delta" the title of a page. Both count as
    // succeeded, but only the book is a source, hence 2 of 2 and yet 1 source.
    expect(await manage('Create', { new_topics, status: 'in progress', items: ['b_rhi', 'Delta'] })).toMatchObject({
      topic: 'Tides $&',
      status: 'In progress',
      path: 'questions/Tides $&.md',
      summary: '2 of 2 succeeded, 0 failed; "Tides $&" now has 1 source(s).',
    })
    // The book has left Rivers: filing a source under a topic moves it there and does not add a
    // second place.
    expect(sourcesByTopic(wiki)).toEqual({ ...FILED, Rivers: ['shared'], 'Tides $&': ['rhine0'] })
    expect([statusOf('Tides $&'), topicOf('concepts/Delta.md')]).toEqual(['部分回答', 'Tides $&'])
    expect(wiki.read('主题介绍.md')).toContain('[[Tides $&]]：Why the $& sea moves.')
  })

  test('each of several new topics gets its row', async () => {
    // Five entries give four rows. Ice is created, ICE is the same name in other case, Mud comes
    // without an intro, and the last entry has an intro but no name. One bad entry does not undo
    // the good one.
    const new_topics = [{ name: 'Ice', intro: 'Cold.' }, { name: 'ICE', intro: 'Again.' }, 'Mud', null, { intro: 'x' }]
    const result = await manage('create', { new_topics })
    expect(outcomes(result)).toEqual(['created', 'failed', 'failed', 'failed'])
    expect(result.results[0]).toMatchObject({ topic: 'Ice', topic_status: 'To research', path: 'questions/Ice.md' })
  })
})

describe('rename', () => {
  test('a rename counts the links and the pages that follow', async () => {
    const result = await manage('rename', { topic: 'riv', new_name: 'Streams $&' })
    // The three are Floods and Delta, whose topic field changes, and Old age, whose link does.
    expect(result).toMatchObject({ topic: 'Streams $&', renamed_from: 'Rivers', backlinks_updated: 3 })
    expect(topicOf('输出/Floods.md')).toBe('Streams $&')
    expect(wiki.read('concepts/Old age.md')).toContain('[[Streams $&]]')
  })

  test('a rename reports a page that it could not rewrite, and does not count it', async () => {
    // Makes the write of this one page fail. The topic is renamed all the same, the count falls
    // from 3 to 2, and the page is named in the answer so that the user knows where the old link
    // still stands.
    wiki.fail('wiki_write_file', 'concepts/Old age.md')
    const result = await manage('rename', { topic: 'Rivers', new_name: 'Streams' })
    expect(result).toMatchObject({ backlinks_updated: 2, pages_not_updated: ['concepts/Old age.md'] })
    expect(result.note).toContain('1 page(s) could not be rewritten')
  })
})

test('set_status sets each topic once, and answers in the language of the interface', async () => {
  wiki = await resetTools({ ...SEED, language: 'zh' })
  // The lists topics and topic are joined, and "riv" is Rivers once more, so four names give three
  // rows. The unknown Zzz does not keep Novels from being updated. The label of the interface,
  // 阶段完成, is stored as 已回答.
  const result = await manage('set_status', { topics: ['Rivers', 'riv', 'Zzz'], topic: 'Novels', status: '阶段完成' })
  expect([outcomes(result), result.summary]).toEqual([
    ['updated', 'failed', 'updated'],
    '3 个里改为阶段完成 2 个、失败 1 个。',
  ])
  expect([statusOf('Rivers'), statusOf('Novels')]).toEqual(['已回答', '已回答'])
})

describe('delete', () => {
  test('a deleted topic takes its pages along, once their last words are in the history', async () => {
    await manage('create', { name: 'Ice', intro: 'Cold.' })
    // Writes the page behind the tool's back, so its newest text is in no commit yet. The deletion
    // must commit it before removing the file, or the words could not be recovered.
    wiki.write('输出/Floods.md', page('Rivers', 'Never committed.'))
    // The two pages are Floods and Delta. Only the Rhine book becomes uncategorized, because the
    // shared one is still in Novels; no book leaves the database.
    expect(await manage('delete', { topic: 'rivers' })).toMatchObject({
      removed_topic_pages: 2,
      books_to_uncategorized: 1,
    })
    expect([wiki.exists('输出/Floods.md'), (await database.rows('books')).length]).toEqual([false, 4])
    // The patches of the log contain the text, although the file itself is gone.
    expect(wiki.git('log', '-p')).toContain('Never committed.')
  })

  test('the other topics are deleted although one name is unknown and one deletion fails', async () => {
    // One page of Rivers cannot be deleted, which makes the deletion of that topic fail.
    wiki.fail('wiki_delete_file', 'concepts/Delta.md')
    const { results } = await manage('delete', { topics: ['Rivers', 'Novels', 'Novels of the sea'] })
    // Names that match no topic are listed first, ahead of the topics that were tried. For Novels
    // one book is counted, not two, since the shared one is still held by Rivers, which was not
    // deleted.
    expect(results).toMatchObject([
      { topic: 'Novels of the sea', status: 'failed' },
      { topic: 'Rivers', status: 'failed', reason: 'disk failure' },
      { topic: 'Novels', status: 'deleted', removed_topic_pages: 1, books_to_uncategorized: 1 },
    ])
    expect(Object.keys(sourcesByTopic(wiki))).toEqual(['Rivers', 'Unsorted thoughts'])
  })
})

test('a name that only a page has exactly neither deletes nor empties a topic with a similar name', async () => {
  // The added page is called exactly "Thoughts", while the only topic of a similar name is
  // "Unsorted thoughts". An exact hit on a page must not count as permission to delete or empty
  // that topic.
  wiki = await resetTools({ ...SEED, files: { ...SEED.files, 'concepts/Thoughts.md': page('Rivers') } })
  const similar = 'Similar names: Unsorted thoughts'
  await expect(manage('delete', { topic: 'Thoughts' })).rejects.toThrow(similar)
  await expect(manage('move', { topic: 'Rivers', from_topic: 'thoughts' })).rejects.toThrow(similar)
})

describe('move', () => {
  // Moves one item and returns its row. The topic is Rivers unless another is given.
  const moveOne = async (item: string, topic = 'Rivers') => (await manage('move', { topic, items: [item] })).results[0]

  // Each row is an input and what its result must contain. An exact title wins over the beginning
  // of an ID, so "1984" is the book and "1984a" the feed item. "2024" begins an item's ID but is
  // not taken for it. "old man" finds the book by a part of its title, and "old" the page Old age.
  // "b_o" fits both b_orwell and b_oldman, so it is refused and not decided by order.
  test.each<[string, Row]>([
    ['1984', { status: 'already in library', book_id: 'b_orwell', topic: 'Rivers' }],
    ['1984a', { status: 'imported', title: 'A stranger', topic: 'Rivers' }],
    ['2024', { status: 'failed', reason: expect.stringMatching(/^Unrecognized input/) }],
    ['old man', { status: 'already in library', book_id: 'b_oldman' }],
    ['old', { title: 'Old age', reason: expect.stringMatching(/^Concept page; only its topic/) }],
    ['The Rhine in winter', { status: 'failed', reason: expect.stringContaining('Similar names: The Rhine') }],
    ['Old age pensions', { status: 'failed', reason: expect.stringContaining('Old age (concept page)') }],
    ['b_o', { status: 'failed', reason: expect.stringContaining('matches several sources') }],
    ['~/Tides.pdf', { status: 'failed', reason: expect.stringContaining('full path') }],
    ['rsshub://a/b', { status: 'failed', reason: expect.stringContaining('manage_feeds follow') }],
    ['§§', { status: 'failed', reason: expect.stringMatching(/^Unrecognized input/) }],
  ])('an item "%s" is found, or the answer says why not', async (input, row) => {
    expect(await moveOne(input)).toMatchObject({ input, ...row })
  })

  test('a move into Unsorted takes a source out of every topic, and refuses a page', async () => {
    expect(outcomes(await manage('move', { topic: '未归类', items: ['Shared', 'Floods'] }))).toEqual([
      'already in library',
      'failed',
    ])
    // The shared book was in two topics and is now in neither. A page needs a topic, so Floods
    // fails while the book beside it still goes through.
    expect(sourcesByTopic(wiki)).toEqual({ ...FILED, Rivers: ['rhine0'], Novels: ['orwell'] })
    const refused = await manage('move', { topic: '未归类', items: ['Floods'] })
    expect(refused.summary).toBe('0 of 1 succeeded, 1 failed.')
    // Nothing went to Unsorted in this call, so the note must not speak as if something had.
    expect(refused.note).not.toContain('Unsorted')
  })

  test('a move with new_topic goes to an existing topic only if the name is exact', async () => {
    const args = { items: ['b_oldman'], new_topic: true, intro: 'Salt.' }
    // "novels" equals the existing name apart from case, so no topic is created. "Novels of the
    // sea" resembles it but is a new name, and new_topic=true settles the matter in favour of
    // creating it.
    expect((await manage('move', { ...args, topic: 'novels' })).created_topic).toBeUndefined()
    expect((await manage('move', { ...args, topic: 'Novels of the sea' })).created_topic).toBe(true)
    expect(sourcesByTopic(wiki)).toEqual({ ...FILED, 'Novels of the sea': ['oldman'] })
  })

  test('two moves at once into one new topic lose nothing', async () => {
    const args = { topic: 'Sea', new_topic: true, intro: 'Salt.' }
    // Both calls are started before either is awaited, and both ask for the same new topic. One
    // has to create it and the other to find it; if both worked from the same old state, the later
    // write would drop the first book.
    await Promise.all(['b_oldman', 'b_rhine0'].map((item) => manage('move', { ...args, items: [item] })))
    expect(sourcesByTopic(wiki).Sea).toEqual(['oldman', 'rhine0'])
  })

  test('pages that are moved out of a topic outlive its deletion by the next call', async () => {
    // Deliberately not awaited: the deletion starts while the move may still be running. It would
    // take the pages of Rivers along, so it must see that Floods and Delta belong to Novels by
    // then.
    const moving = manage('move', { topic: 'Novels', items: ['Floods', 'Delta'] })
    await Promise.all([moving, manage('delete', { topic: 'Rivers' })])
    expect([topicOf('输出/Floods.md'), topicOf('concepts/Delta.md')]).toEqual(['Novels', 'Novels'])
  })

  test('a link is imported once, and stays in the library when its topic is renamed while it is fetched', async () => {
    // Two promises steer the fetch: the first resolves when the request has reached the site, the
    // second is the body, which is held back until the test releases it.
    const [asked, answer] = [Promise.withResolvers<void>(), Promise.withResolvers<string>()]
    site.answers['/tides'] = () => {
      asked.resolve()
      return answer.promise
    }
    const moving = moveOne(`${site.origin}/tides`)
    // Waiting for the request makes sure that the rename falls between the start of the import and
    // its end.
    await asked.promise
    await manage('rename', { topic: 'Rivers', new_name: 'Streams' })
    answer.resolve(ARTICLE)
    // The article is in the library, but the topic it was meant for no longer has that name, so
    // the row fails and says where the book is. The ID is kept for the next call.
    const { book_id, ...row } = await moving
    expect(row).toMatchObject({
      status: 'failed',
      title: 'Tides',
      reason: expect.stringContaining('is in the library'),
    })
    // The second try finds the book by its link and does not fetch again, so the site has seen one
    // request. Streams now has the two sources of Rivers and this one.
    expect(await moveOne(`${site.origin}/tides`, 'Streams')).toMatchObject({ status: 'already in library', book_id })
    expect([site.requests.length, sourcesByTopic(wiki).Streams?.length]).toEqual([1, 3])
  })

  test('a link that is named twice is imported once', async () => {
    site.answers['/tides'] = ARTICLE
    const link = `${site.origin}/tides`
    // The second mention of the link in one call must find the book that the first has just
    // imported.
    const result = await manage('move', { topic: 'Rivers', items: [link, link] })
    expect([outcomes(result), site.requests.length]).toEqual([['imported', 'already in library'], 1])
  })

  // Rivers starts with two sources. A result that carries a bookId is filed and makes three, even
  // while its transcript is pending. Without one there is nothing to file, so the count stays at
  // 2, and "duplicate" then has to be reported as failed.
  test.each<[Partial<ImportResult>, Row]>([
    [
      { status: 'transcribing', bookId: 'oldman' },
      { status: 'no transcript yet', topic_books: 3 },
    ],
    [
      { status: 'duplicate', bookId: 'oldman' },
      { status: 'already in library', topic_books: 3 },
    ],
    [{ status: 'background' }, { status: 'processing in background', topic_books: 2 }],
    [{ status: 'duplicate' }, { status: 'failed', topic_books: 2 }],
  ])('an import that ends as %j is filed only when it has a source', async (imported, expected) => {
    // Replaces the import with a fixed result, so that its possible endings can be tried without a
    // real recording.
    const importToBookshelf = async () => [{ source: '/talk.mp3', title: 'Talk', ...imported } as ImportResult]
    const args = { action: 'move', topic: 'Rivers', items: ['/talk.mp3'] }
    const { results, topic_books } = (await runAppTool('manage_topics', args, {
      ...appToolDeps,
      importToBookshelf,
    })) as Row
    expect({ status: results[0].status, topic_books }).toEqual(expected)
  })

  test('old feed items are saved too, again when their source is gone, and never from a file', async () => {
    // Fills the inbox up to its limit, and the item after that has the oldest date, so it can only
    // be found by looking beyond the newest ones. The second is marked as saved, but its book does
    // not exist. The third has a file of the wiki as its link.
    const items = [
      ...numbered(INBOX_ITEM_LIMIT, (n) => ({ id: `ffff${n}` })),
      { id: 'aaaa0001', title: 'Old', contentHtml: PROSE, fetchedAt: 1 },
      { id: 'bbbb0001', title: 'Lost', contentHtml: PROSE, status: 'saved' as const, savedBookId: 'gone' },
      { id: 'cccc0001', title: 'Hostile', link: `${wiki.root}/concepts/Delta.md` },
    ]
    wiki = await resetTools({ ...SEED, items })
    const result = await manage('move', {
      topic: 'Novels',
      items: ['aaaa0001', 'bbbb0001', 'cccc0001', 'aaaa', 'ffff'],
    })
    // "aaaa" is the first item again, now in the library, and "ffff" fits far too many. Two
    // imports join the two sources of Novels, which gives 4.
    expect(outcomes(result)).toEqual(['imported', 'imported', 'failed', 'already in library', 'failed'])
    expect(result.topic_books).toBe(4)
    expect(result.results[2].reason).toMatch(/no (content|link)/i)
    // Counts the IDs offered in the message: the list of candidates stops at 30.
    expect(result.results[4].reason.match(/ffff\d/g)).toHaveLength(30)
  })

  test('a feed item whose site is silent holds up no call for long, and a notice tells the end', async () => {
    const notice = vi.spyOn(toast, 'error')
    const [asked, answer] = [Promise.withResolvers<void>(), Promise.withResolvers<Answer>()]
    site.answers['/silent'] = () => {
      asked.resolve()
      return answer.promise
    }
    // The item has a link and no stored text, so saving it depends on a site that gives no answer
    // yet.
    await resetTools({ ...SEED, items: [{ id: 'aaaa0001', title: 'Ebb', link: `${site.origin}/silent` }] })
    // The second call waits for the same import, and adds no notice of its own.
    const moving = [moveOne('aaaa0001'), manage('move', { topic: 'Rivers', items: ['aaaa0001'] })] as const
    // The import is under way from here on. Both calls return while the answer is still held back,
    // which shows that they do not wait for the site.
    await asked.promise
    expect(await moving[0]).toMatchObject({ title: 'Ebb', status: 'processing in background' })
    expect((await moving[1]).summary).toMatch(/^0 of 1 succeeded, 0 failed, 1 still importing;/)
    expect(notice).not.toHaveBeenCalled()
    answer.resolve([404, 'text/html'])
    // The notice comes some time after the answer is released, hence the polling. Comparing the
    // whole list of calls also proves that two waiting calls lead to a single notice.
    await expect.poll(() => notice.mock.calls).toEqual([[expect.stringContaining('“Ebb” failed to import')]])
    expect(site.requests).toHaveLength(1)
  })

  test('from_topic leaves shared sources, and says what is left', async () => {
    const args = { topic: 'thoughts', from_topic: 'Rivers' }
    // Only the Rhine book moves. The shared one is also in Novels, so it stays behind as 1 source,
    // together with the pages Floods and Delta.
    expect((await manage('move', args)).note).toContain('"Rivers" still has 1 source(s) and 2 summary')
    expect((await manage('move', { ...args, with_pages: true })).note).toContain('1 source(s) and 0 summary')
    // Named explicitly, the shared book does move, and it leaves Novels as well as Rivers, as the
    // next comparison shows.
    expect((await manage('move', { ...args, items: ['Shared'] })).note).toContain('"Rivers" is now empty')
    expect(sourcesByTopic(wiki)).toEqual({ Rivers: [], Novels: ['orwell'], 'Unsorted thoughts': ['rhine0', 'shared'] })
    expect(topicOf('输出/Floods.md')).toBe('Unsorted thoughts')
    const stay = 'summaries, concepts and entities stay'
    // The remark that pages stay behind makes sense only after moving a source. Moving a page must
    // not bring it up.
    expect((await manage('move', { topic: 'Novels', items: ['Floods'] })).note).not.toContain(stay)
    expect((await manage('move', { topic: 'Novels', items: ['Shared'] })).note).toContain(stay)
  })

  // An item that is not recognized must not be treated as if no items were given, for then the
  // whole topic would move, with its pages. The Chinese word is the beginning of a page title in
  // Rivers, and the last item is an object where a string belongs.
  test.each([
    ['one letter off', 'The Rhime'],
    ['the beginning of a Chinese title', '睡眠'],
    ['a file that is no source', '/shelf/rhine.epub'],
    ['of another type', { title: 'The Rhine' }],
  ])('an item of from_topic that is not found (%s) moves nothing of it', async (_name, item) => {
    const { files, books = [] } = SEED
    const seed = { files: { ...files, '输出/睡眠与记忆.md': page('Rivers') }, books }
    wiki = await resetTools(seed)
    // Takes the contents and not only the names, since a moved page keeps its path and changes
    // only its topic field.
    const before = wiki.files().map(wiki.read)
    const moving = manage('move', { topic: 'Novels', from_topic: 'Rivers', with_pages: true, items: [item] })
    // The call may be rejected or return a failed row. Both become ["failed"], because what
    // matters here is that nothing moved.
    expect(await moving.then(outcomes, () => ['failed'])).toEqual(['failed'])
    expect(wiki.files().map(wiki.read)).toEqual(before)
  })

  test('items of from_topic are moved without the rest of it', async () => {
    wiki = await resetTools({
      files: { ...topicFilesOf({ Old: ['ice001', 'snow01', 'hail01'], New: [] }), 'concepts/Fog.md': page('Old') },
      books: [{ id: 'ice001', title: 'Ice' }, { id: 'snow01' }, { id: 'hail01' }],
    })
    // The calls run one after the other and name a book by title, a book by ID as a bare string,
    // and a page. The book hail01 is never named and has to stay in Old.
    for (const items of [['Ice'], 'b_snow01', ['Fog']]) await manage('move', { topic: 'New', from_topic: 'Old', items })
    expect(sourcesByTopic(wiki)).toEqual({ Old: ['hail01'], New: ['ice001', 'snow01'] })
    expect(topicOf('concepts/Fog.md')).toBe('New')
  })

  test('with_pages makes one commit, and a page that cannot be written stops no other', async () => {
    // The topic is written as a quoted wiki link here, a second form that must be recognized as
    // belonging to Old.
    const pages = numbered(12, (n) => [`concepts/Page ${n}.md`, '---\ntopic: "[[Old]]"\n---\nText.\n'])
    wiki = await resetTools({ files: { ...topicFilesOf({ Old: [], New: [] }), ...Object.fromEntries(pages) } })
    await manage('set_status', { topic: 'Old', status: '研究中' })
    // Counted after set_status has finished, so the difference at the end comes from the move
    // alone.
    const commits = wiki.commits().length
    wiki.fail('wiki_write_file', 'concepts/Page 3.md')
    const { summary, results } = await manage('move', { topic: 'New', from_topic: 'Old', with_pages: true })
    // Page 3 fails, and Page 9 shows that pages after it are still written. The eleven changed
    // pages share one commit.
    expect(summary).toMatch(/^11 of 12 succeeded/)
    expect(results.find(({ status }: Row) => status === 'failed').input).toBe('Page 3')
    expect([topicOf('concepts/Page 9.md'), wiki.commits().length]).toEqual(['New', commits + 1])
  })

  test('from_topic writes each topic once, however many sources it carries', async () => {
    const ids = numbered(40, (n) => `book${n}`)
    wiki = await resetTools({ files: topicFilesOf({ Old: ids, New: [] }), books: ids.map((id) => ({ id })) })
    const result = await manage('move', { topic: 'New', from_topic: 'Old' })
    // The rows are cut off at 30, but the summary counts all 40.
    expect([result.results.length, result.summary]).toEqual([
      30,
      '40 of 40 succeeded, 0 failed; "New" now has 40 source(s).',
    ])
    // One write for Old and one for New. Writing book by book would need far more and could leave
    // the topics half moved if it broke off.
    expect(wiki.calls.filter(({ command }) => command === 'wiki_write_file')).toHaveLength(2)
  })

  test('sources that could not be moved are listed as failed, and stay where they were', async () => {
    // Without a path, the failure applies to each write. Unsorted holds one source, the book that
    // no topic lists, so one row fails and the topics stay as seeded.
    wiki.fail('wiki_write_file')
    const result = await manage('move', { topic: 'Rivers', from_topic: 'Unsorted' })
    expect([outcomes(result), sourcesByTopic(wiki)]).toEqual([['failed'], FILED])
    expect(result.note).toContain('1 source(s) in Unsorted could not be moved')
  })
})
