import { toast } from 'sonner'
import { beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { testEntry, testIndex } from '../wiki/testing/testIndex.ts'
import type { TopicSourcesChange } from '../wiki/topics/bookTopics.ts'
import { useTopicPinsStore } from '../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { createTopicAndMove, moveMaterials } from './moveMaterials.ts'

/** The topic pages: from each path to the sources that it lists. */
let pages: Record<string, string[]>
let failure: Error | null

vi.mock('../wiki/topics/bookTopics.ts', () => ({
  async moveBooksToTopic(_root: string, ids: string[], target: string | null): Promise<TopicSourcesChange[]> {
    if (failure) throw failure
    const changes = Object.entries(pages).map(([rel, listed]) => ({
      rel,
      added: rel === target ? ids.filter((id) => !listed.includes(id)) : [],
      removed: rel === target ? [] : ids.filter((id) => listed.includes(id)),
    }))
    return write(changes.filter(({ added, removed }) => added.length + removed.length > 0))
  },
  async revertBooksTopics(_root: string, changes: TopicSourcesChange[]) {
    if (failure) throw failure
    write(changes.map(({ rel, added, removed }) => ({ rel, added: removed, removed: added })))
  },
}))

vi.mock('../wiki/topics/topicFiles.ts', async (original) => ({
  ...(await original<object>()),
  async createTopicFile(_root: string, title: string, _status: string, ids: string[]) {
    pages[`questions/${title}.md`] = ids
    return `questions/${title}.md`
  },
  async deleteFile(_root: string, rel: string) {
    delete pages[rel]
  },
  refreshWikiTreeAndIndex: async () => {},
}))

function write(changes: TopicSourcesChange[]): TopicSourcesChange[] {
  for (const { rel, added, removed } of changes) {
    pages[rel] = [...(pages[rel] ?? []).filter((id) => !removed.includes(id)), ...added]
  }
  return changes
}

beforeEach(async () => {
  await i18n.changeLanguage('en')
  toast.getToasts().forEach(({ id }) => void toast.dismiss(id))
  failure = null
  pages = { lakes: ['a', 'b'], birds: ['c'] }
  const topics = Object.keys(pages).map((rel) => testEntry(rel, { title: `All about ${rel}` }))
  useWikiIndexStore.setState({ index: testIndex(...topics) })
})

/** What the last notice says, and its way back. */
function notice(): { text: unknown; undo: () => Promise<void> } | undefined {
  const last = toast.getToasts().at(-1) as { title?: unknown; action?: { onClick(): Promise<void> } } | undefined
  return last && { text: last.title, undo: async () => last.action?.onClick() }
}

test.each<[string[], string | null, string | undefined, typeof pages]>([
  [['x'], 'lakes', 'Added to “All about la…”', { lakes: ['a', 'b', 'x'], birds: ['c'] }],
  [['a', 'x'], 'lakes', 'Added to “All about la…”', { lakes: ['a', 'b', 'x'], birds: ['c'] }],
  [
    ['a', 'c'],
    'lakes',
    'Added to “All about la…” and removed from its previous topic',
    { lakes: ['a', 'b', 'c'], birds: [] },
  ],
  [['a'], null, 'Removed from topic. The source is back in Unsorted.', { lakes: ['b'], birds: ['c'] }],
  [['a'], 'lakes', undefined, { lakes: ['a', 'b'], birds: ['c'] }],
])('%j into %s: %s', async (ids, target, text, moved) => {
  const before = structuredClone(pages)
  expect(await moveMaterials('/wiki', ids, target)).toBe(true)
  expect(pages).toEqual(moved)
  expect(notice()?.text).toBe(text)
  await notice()?.undo()
  for (const rel in before) expect(new Set(pages[rel])).toEqual(new Set(before[rel]))
})

test('a new topic takes the sources from their old ones, and goes without a trace', async () => {
  expect(await createTopicAndMove('/wiki', ' Tides ', ['a', 'x'])).toBe(true)
  expect(pages).toEqual({ lakes: ['b'], birds: ['c'], 'questions/Tides.md': ['a', 'x'] })
  expect(notice()?.text).toBe('Created topic “Tides” and added the sources')
  useTopicPinsStore.getState().pin('/wiki', 'questions/Tides.md')
  await notice()?.undo()
  expect(pages).toEqual({ lakes: ['b', 'a'], birds: ['c'] })
  expect(useTopicPinsStore.getState().pins['/wiki']).toEqual([])
})

test('a title that a topic has already leads there', async () => {
  expect(await createTopicAndMove('/wiki', 'All about birds', ['x'])).toBe(true)
  expect(pages).toEqual({ lakes: ['a', 'b'], birds: ['c', 'x'] })
})

test('what cannot be done is said, in the words of the failure where it has some', async () => {
  expect(await createTopicAndMove('/wiki', 'a/b', ['x'])).toBe(false)
  expect(notice()?.text).toContain("can't contain")

  await moveMaterials('/wiki', ['x'], 'lakes')
  const { undo } = notice() ?? {}
  failure = new Error('The disk is full')
  expect(await moveMaterials('/wiki', ['y'], 'lakes')).toBe(false)
  expect(notice()?.text).toBe('The disk is full')
  failure = new Error('')
  await undo?.()
  expect(notice()?.text).toBe("Couldn't undo")
})
