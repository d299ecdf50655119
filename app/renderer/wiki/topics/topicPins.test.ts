/*
 * Checks the pins kept for each folder, what of them survives a reload, and how pinning and its
 * Undo work together. Most tests get a fresh store from `start`, which reads what localStorage
 * holds at that moment. The last test uses the store imported at the top, because `pinTopic` works
 * on that same instance.
 */
import { toast } from 'sonner'
import { beforeEach, expect, test, vi } from 'vitest'
import { emptyWikiIndex, type TopicStatus } from '../wikiIndex.ts'
import { pinnedTopicRels, pinTopic } from './topicPins.ts'
import { useTopicPinsStore } from './useTopicPinsStore.ts'

const KEY = 'velto.topicPins'

/** Loads the page anew with what an earlier run has stored. */
async function start(stored?: unknown) {
  // Without the reset the import would return the module already loaded, with its old state, and
  // would not read the storage again.
  vi.resetModules()
  // A string is stored as it is, so that a test can store broken JSON. Without an argument the
  // storage keeps what the last run wrote.
  if (stored !== undefined) localStorage.setItem(KEY, typeof stored === 'string' ? stored : JSON.stringify(stored))
  const { useTopicPinsStore } = await import('./useTopicPinsStore.ts')
  return useTopicPinsStore
}

beforeEach(() => localStorage.clear())

// A position counts in the list without the moved pin: taking "a" out leaves b, c, and place 1
// gives b, a, c. Positions outside the list are clamped; a plain splice at -1 would give a, c, b.
test.each<[string, (store: Awaited<ReturnType<typeof start>>) => void, string[]]>([
  ['a new pin goes last', (store) => store.getState().pin('/w', 'd'), ['a', 'b', 'c', 'd']],
  ['pinning a pinned topic again does not move it', (store) => store.getState().pin('/w', 'a'), ['a', 'b', 'c']],
  ['a pin moves down', (store) => store.getState().move('/w', 'a', 1), ['b', 'a', 'c']],
  ['a pin moves past the end', (store) => store.getState().move('/w', 'a', 9), ['b', 'c', 'a']],
  ['a pin moves before the start', (store) => store.getState().move('/w', 'c', -1), ['c', 'a', 'b']],
  ['a renamed topic keeps its place', (store) => store.getState().renameRel('/w', 'b', 'x'), ['a', 'x', 'c']],
  [
    'a topic renamed to another pinned topic is pinned once',
    (store) => store.getState().renameRel('/w', 'a', 'c'),
    ['b', 'c'],
  ],
  ['a deleted topic is no longer pinned', (store) => store.getState().removeRel('/w', 'b'), ['a', 'c']],
])('%s', async (_name, change, rels) => {
  const store = await start({ '/w': ['a', 'b', 'c'], '/other': ['z'] })
  change(store)
  expect(store.getState().pins).toEqual({ '/w': rels, '/other': ['z'] })
  // The second start stores nothing itself, so it sees only what the change has saved.
  expect((await start()).getState().pins).toEqual({ '/w': rels, '/other': ['z'] })
})

test.each([
  ['{', {}],
  [[1, 2], {}],
  [{ '/w': ['a', 1, 'b'], '/x': 'a' }, { '/w': ['a', 'b'] }],
])('stored pins that make no sense are ignored: %j', async (stored, pins) => {
  expect((await start(stored)).getState().pins).toEqual(pins)
})

test('a folder gets its first pins once', async () => {
  const topic = (rel: string, status: TopicStatus, mtimeMs: number | null) => ({ rel, status, mtimeMs })
  const topics = [
    topic('undated', '部分回答', null),
    topic('old', '部分回答', 1),
    topic('done', '已回答', 9),
    topic('new', '部分回答', 3),
    topic('newer', '部分回答', 4),
  ]
  const store = await start({ '/cleared': [] })
  store.getState().seedIfAbsent('/w', topics)
  store.getState().seedIfAbsent('/w', [topic('later', '部分回答', 10)])
  store.getState().seedIfAbsent('/cleared', topics)
  // "done" is left out despite the latest time of its status, and "undated" has no time to rank
  // by. The second call adds nothing, and an empty list counts as present, so a folder whose pins
  // were all removed stays empty.
  expect(store.getState().pins).toEqual({ '/w': ['newer', 'new', 'old'], '/cleared': [] })
})

test('pinning a topic opens the list of pins, and Undo removes the pin', () => {
  useTopicPinsStore.setState({ pins: { '/w': ['a', 'b'] }, pinnedOpen: false })
  pinTopic('/w', 'c', '一个比十四个字还要长得多的主题名', 1)
  // The new pin is first added at the end and then moved to place 1, between a and b.
  expect(useTopicPinsStore.getState()).toMatchObject({ pins: { '/w': ['a', 'c', 'b'] }, pinnedOpen: true })

  const notice = toast.getToasts()[0] as unknown as { title: string; action: { onClick(): void } }
  // The title has sixteen characters, of which the notice keeps fourteen.
  expect(notice.title).toContain('一个比十四个字还要长得多的主…')
  notice.action.onClick()
  const { pins } = useTopicPinsStore.getState()
  expect(pins).toEqual({ '/w': ['a', 'b'] })

  // Only b is in this index, so a is not shown, though its pin stays stored.
  const index = { ...emptyWikiIndex(), byRel: new Map([['b', { type: 'question' } as never]]) }
  expect(pinnedTopicRels(pins, '/w', index)).toEqual(['b'])
})
