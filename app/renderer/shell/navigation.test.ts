/*
 * Runs the navigation functions against the real stores and compares the history they leave with
 * the expected one. The helper `after` puts a history, a window width and a state of unsaved text
 * in place, performs an action, waits for what it set off and returns the stack. Two tables of
 * cases go through it, and the tests below them also look at the recent entries, the pending
 * requests and the feeds store. The stores live as long as the module, so `beforeEach` sets most
 * of them again. The feeds store is not among these: a test that reads it first sets the fields it
 * depends on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testFeed } from '../feeds/testing/testFeeds.ts'
import { useInboxRequestStore } from '../feeds/useInboxRequestStore.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import type { Book } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import type { RouteEntry } from '../navigation/routes.ts'
import { usePeekRequestStore } from '../navigation/usePeekRequestStore.ts'
import { browserPlatform } from '../platform/browser.ts'
import { setPlatform } from '../platform/index.ts'
import { readRecentEntries } from '../wiki/recentEntries.ts'
import { testEntry, testIndex } from '../wiki/testing/testIndex.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'
import { followInboxRequests, openFeeds } from './feedsNavigation.ts'
import {
  goBack,
  openBook,
  openPage,
  openSavedBook,
  openTopic,
  readerBack,
  replaceTab,
  resetToTab,
} from './navigation.ts'
import { followPageMoves, type NavigationStack, useNavigationStack } from './navigationStack.ts'

const LAKE = 'questions/lake.md'
const TYPE = 'questions/type.md'
/**
 * The index gives this summary the topic lake, so opening it leads to the route of LAKE, and its
 * own path only goes into the peek request.
 */
const SUMMARY = '输出/phosphorus.md'

const home: RouteEntry = { page: 'tab', tab: 'home' }
const topics: RouteEntry = { page: 'tab', tab: 'questions' }
const feeds: RouteEntry = { page: 'tab', tab: 'feeds' }
const lake: RouteEntry = { page: 'wiki', rel: LAKE }
const type: RouteEntry = { page: 'wiki', rel: TYPE }
/**
 * This summary has no topic in the index, so it opens as a page of its own. The cases also use it
 * as the page with unsaved text.
 */
const note: RouteEntry = { page: 'outputDoc', rel: '输出/note.md' }
const essays: RouteEntry = { page: 'reader', bookId: 'essays' }
/** Returns the route of the topic, with a source to open beside it. */
const lakeWith = (bookId: string, position?: string) => ({
  ...lake,
  openBook: { bookId, position, seq: expect.any(Number) },
})

/**
 * The ends of the subscriptions that `beforeEach` starts, called after each test.
 */
let stops: Array<() => void>

beforeEach(() => {
  localStorage.clear()
  // The cast lets a book have only the fields that these cases need. The two transcripts differ in
  // `transcriptReady` alone.
  const book = (id: string, more: Partial<Book> = {}) => ({ id, format: 'epub', firstOpenedAt: 1, ...more }) as Book
  useBookStore.setState({
    books: [
      book('walden'),
      book('essays'),
      book('talk', { format: 'transcript', transcriptReady: true }),
      book('draft', { format: 'transcript', transcriptReady: false }),
    ],
  })
  // `openBook` takes the first topic of a source: walden belongs to LAKE and TYPE and opens beside
  // LAKE unless the caller names another topic. The source essays has no topic and goes to the
  // reader. The source talk has one, but goes to the reader too because it is a transcript.
  useWikiIndexStore.setState({
    index: testIndex(
      testEntry(LAKE, { bookIds: ['walden', 'talk'] }),
      testEntry(TYPE, { bookIds: ['walden'] }),
      testEntry(SUMMARY, { topic: '[[lake]]' }),
      '输出/note.md',
    ),
  })
  // Opening SUMMARY leaves a request here, which a later test could otherwise take for its own.
  usePeekRequestStore.setState({ request: null })
  useInboxRequestStore.setState({ request: null, digest: null })
  // Without these subscriptions, a briefing or an item would only leave a request in its store,
  // and moved pages would keep their old routes in the history.
  stops = [followPageMoves(), followInboxRequests()]
})

afterEach(() => {
  for (const stop of stops) stop()
  vi.unstubAllGlobals()
})

/**
 * The name completes the title of the test. The expected stack is `unknown[]` because it can hold
 * matchers such as `expect.any(Number)` in place of values.
 */
type Case = [name: string, act: () => unknown, situation: Situation, stack: unknown[]]

interface Situation {
  stack?: RouteEntry[]
  wide?: boolean
  /** When set, the open page has unsaved text, and this is the user's answer to whether to leave it. */
  leave?: boolean
}

/** Returns the history after an action. */
async function after(act: () => unknown, { stack = [home], wide = true, leave }: Situation = {}) {
  // The store's type demands at least one entry, which a plain array does not promise. A case must
  // therefore never pass an empty stack.
  useNavigationStack.setState({ stack: stack as unknown as NavigationStack })
  // Only a case that sets `leave` has unsaved text, so `leave: false` differs from leaving it out.
  // The root is also the folder under which recent entries are noted and page moves are accepted.
  useWikiStore.setState({ root: '/wiki', dirty: leave !== undefined })
  vi.stubGlobal('matchMedia', () => ({ matches: wide }))
  setPlatform({
    ...browserPlatform,
    // Leaving `leave` out also counts as a no, so a question asked without unsaved text would stop
    // the navigation and fail the case.
    confirmDialog: async () => leave === true,
  })
  await act()
  // A request to the feeds screen is handled without being awaited.
  await new Promise((resolve) => setTimeout(resolve))
  return useNavigationStack.getState().stack
}

// Where `leave` is false and the history still changes, no question was asked. With [topics, lake]
// and the topic LAKE, for example, `openBook` finds the topic already shown, skips the question
// and replaces the last entry, so the stack keeps its two entries.
test.each<Case>([
  ['beside its topic', () => openBook('walden'), {}, [home, lakeWith('walden')]],
  [
    'in the reader, on a narrow window',
    () => openBook('walden'),
    { wide: false },
    [home, { page: 'reader', bookId: 'walden' }],
  ],
  [
    'beside the topic that asked for it',
    () => openBook('walden', { topic: TYPE }, 'page:3'),
    { stack: [topics, lake] },
    [topics, lake, { ...type, openBook: { bookId: 'walden', position: 'page:3', seq: expect.any(Number) } }],
  ],
  [
    'beside its topic without a new history entry when that topic is shown',
    () => openBook('walden', { topic: LAKE }),
    { stack: [topics, lake], leave: false },
    [topics, lakeWith('walden')],
  ],
  [
    'in place of another reader',
    () => openBook('walden', 'materials'),
    { stack: [home, essays] },
    [home, lakeWith('walden')],
  ],
  [
    'in the reader, when it has no topic',
    () => openBook('essays', 'materials', 'para:2'),
    {},
    [home, { ...essays, from: 'materials', locate: 'para:2' }],
  ],
  ['in the reader, when it is a transcript', () => openBook('talk'), {}, [home, { page: 'reader', bookId: 'talk' }]],
  ['not before its transcript is ready', () => openBook('draft'), {}, [home]],
  ['not when it is not in the library', () => openBook('gone'), {}, [home]],
  [
    'not when the user stays on a page with unsaved text',
    () => openBook('essays'),
    { stack: [home, note], leave: false },
    [home, note],
  ],
  [
    'when the user leaves the page with unsaved text',
    () => openBook('essays'),
    { stack: [home, note], leave: true },
    [home, note, essays],
  ],
  [
    'in place of the feed item it was saved from',
    () => openSavedBook('essays'),
    { stack: [feeds, { page: 'feedItem', itemId: 'i' }] },
    [feeds, essays],
  ],
  [
    'on top of the list that shows the feed item it was saved from',
    () => openSavedBook('essays'),
    { stack: [feeds] },
    [feeds, essays],
  ],
])('a source opens %s', async (_name, act, situation, stack) => {
  // `toEqual` ignores properties that are undefined, so a reader route with an undefined `from`
  // and `locate` equals one without them.
  expect(await after(act, situation)).toEqual(stack)
})

// For the two quick clicks, both calls of `goBack` note a depth of 3. The first one shortens the
// stack to 2, and the second then finds 2 instead of 3 and does nothing.
test.each<Case>([
  ['a page opens on top', () => openPage(TYPE), { stack: [topics, lake] }, [topics, lake, type]],
  ['a page that is shown stays', () => openPage(LAKE), { stack: [topics, lake] }, [topics, lake]],
  [
    'a summary without a topic opens by itself',
    () => openPage('输出/note.MD'),
    {},
    [home, { page: 'outputDoc', rel: '输出/note.MD' }],
  ],
  ['a summary of a topic opens inside it', () => openPage(SUMMARY), {}, [home, lake]],
  [
    'no page opens when the user stays on a page with unsaved text',
    () => openPage(TYPE),
    { stack: [topics, lake], leave: false },
    [topics, lake],
  ],
  ['Back asks about unsaved text too', goBack, { stack: [home, note], leave: false }, [home, note]],
  [
    'two quick clicks on Back lead one step',
    () => Promise.all([goBack(), goBack()]),
    { stack: [home, lake, note] },
    [home, lake],
  ],
  ['a briefing opens in the feeds screen', () => openPage('digests/2024-01-31.md'), { stack: [home, essays] }, [feeds]],
  ['opening a tab clears the history', () => resetToTab('questions'), { stack: [home, lake, essays] }, [topics]],
  ['a tab can replace the page', () => replaceTab('questions'), { stack: [home, note] }, [home, topics]],
  [
    'Back from a topic of the sidebar leads to the topics',
    () => openTopic(TYPE),
    { stack: [home, lake, essays] },
    [topics, type],
  ],
  [
    'the topic that is shown opens again without a question',
    () => openTopic(LAKE),
    { stack: [home, lake], leave: false },
    [topics, lake],
  ],
  [
    'back from a source leads to its topic',
    readerBack,
    { stack: [home, { ...essays, from: { topic: LAKE } }] },
    [home, lake],
  ],
  [
    'back from a source leads to its topic only once',
    readerBack,
    { stack: [topics, lake, { ...essays, from: { topic: LAKE } }] },
    [topics, lake],
  ],
  [
    'back from another source leads where it was opened',
    readerBack,
    { stack: [home, { page: 'materials' }, essays] },
    [home, { page: 'materials' }],
  ],
  ['there is no way back from the first screen', readerBack, { stack: [essays] }, [essays]],
])('%s', async (_name, act, situation, stack) => {
  expect(await after(act, situation)).toEqual(stack)
})

test('recent places begin with the last one, and a source comes before the topic beside it', async () => {
  // `resetToTab` records nothing. For walden, `openBook` first records the route of LAKE and then
  // the source, which puts the source in front of its topic.
  await after(async () => {
    await openPage('输出/note.md')
    await resetToTab('home')
    await openBook('essays')
    await openBook('walden')
  })
  expect(readRecentEntries('/wiki')).toEqual([
    { kind: 'reader', key: 'walden' },
    { kind: 'wiki', key: LAKE },
    { kind: 'reader', key: 'essays' },
    { kind: 'outputDoc', key: '输出/note.md' },
  ])
})

test('a summary opens the next time its topic is shown when the user stays on another page first', async () => {
  // `openPage` stores the request before it asks about the unsaved text, so the request outlives
  // the answer no.
  await after(() => openPage(SUMMARY), { stack: [home, note], leave: false })
  expect(usePeekRequestStore.getState().request).toEqual({ topicRel: LAKE, rel: SUMMARY })
})

test('the history follows pages that move, but only those of its own wiki folder', async () => {
  const moves = [
    { from: TYPE, to: '输出/type.md' },
    { from: '输出/note.md', to: 'concepts/note.md' },
  ]
  // The open folder is /wiki, so `followPageMoves` ignores moves noted for another root, although
  // the paths match routes in the history.
  const stack = await after(() => useWikiStore.getState().noteRelMoves('/elsewhere', moves), {
    stack: [home, type, note],
  })
  expect(stack).toEqual([home, type, note])
  useWikiStore.getState().noteRelMoves('/wiki', moves)
  // The type page becomes an `outputDoc` because its new path lies among the summaries. The note
  // leaves them, but `movedRoute` changes only its path and keeps the kind of page.
  expect(useNavigationStack.getState().stack).toEqual([
    home,
    { page: 'outputDoc', rel: '输出/type.md' },
    { page: 'outputDoc', rel: 'concepts/note.md' },
  ])
})

test('a request for an item opens the feeds screen, unless the user stays on the page', async () => {
  const { open } = useInboxRequestStore.getState()
  // Both fields start with values other than those expected below, so the check proves that the
  // request set them.
  useInboxStore.setState({ scope: { kind: 'folder', folderId: 'f' }, feedView: 'manage' })
  expect(await after(() => open('i'), { stack: [home, lake], leave: true })).toEqual([feeds])
  expect(useInboxStore.getState()).toMatchObject({ scope: { kind: 'all' }, feedView: 'digest' })
  expect(useInboxRequestStore.getState().request).toMatchObject({ itemId: 'i', background: false })

  expect(await after(() => open('j'), { stack: [home, lake], leave: false })).toEqual([home, lake])
  // Unlike the peek request for a summary, a refused request for an item is dropped and cannot
  // open the item later.
  expect(useInboxRequestStore.getState().request).toBeNull()
})

test('opening a folder chooses its feeds in the list of all, and opens a folder without feeds as a list of its own', async () => {
  const feed = (id: string, folderId: string | null) => testFeed({ id, folderId })
  useInboxStore.setState({
    folders: [
      { id: 'water', name: 'Water', sortOrder: 0, createdAt: 1 },
      { id: 'empty', name: 'Empty', sortOrder: 1, createdAt: 1 },
    ],
    feeds: [feed('lakes', 'water'), feed('rivers', 'water'), feed('paper', 'deleted')],
  })
  const shown = async (folderId: string | null) => {
    // Each call starts again from the home tab, but the feeds store keeps the filter of the call
    // before. The empty list expected for the last folder thus also shows that the feed paper was
    // cleared from it.
    expect(await after(() => openFeeds({ kind: 'folder', folderId }))).toEqual([feeds])
    const { scope, feedView, filters } = useInboxStore.getState()
    return { scope, feedView, feedIds: filters.feedIds }
  }
  expect(await shown('water')).toEqual({ scope: { kind: 'all' }, feedView: 'stream', feedIds: ['lakes', 'rivers'] })
  // The folder of paper is not in the list of folders, so the feed counts as one without a folder.
  expect(await shown(null)).toEqual({ scope: { kind: 'all' }, feedView: 'stream', feedIds: ['paper'] })
  expect(await shown('empty')).toEqual({
    scope: { kind: 'folder', folderId: 'empty' },
    feedView: 'stream',
    feedIds: [],
  })
})
