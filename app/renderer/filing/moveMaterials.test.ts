/*
 * Checks moves of sources against a test wiki: the topics' contents afterwards, the notice shown,
 * and what its Undo restores. Each test starts from the same two topics with the index loaded from
 * them. The sources are then read back from the wiki, and the notice from sonner's own list, so no
 * component is rendered.
 */
import { toast } from 'sonner'
import { beforeEach, expect, test } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { sourcesByTopic, topicFilesOf } from '../wiki/testing/testTopics.ts'
import { resetWiki, type TestWiki } from '../wiki/testing/testWiki.ts'
import { topicRelOf } from '../wiki/topics/topicFiles.ts'
import { useTopicPinsStore } from '../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { createTopicAndMove, moveMaterials } from './moveMaterials.ts'

/**
 * Long enough to be shortened in a notice, where it becomes “All about la…”.
 */
const LAKES = 'All about lakes'
const BEFORE = { [LAKES]: ['a', 'b'], Birds: ['c'] }
let wiki: TestWiki

beforeEach(async () => {
  await i18n.changeLanguage('en')
  // Sonner keeps its notices in module state, beyond the end of a test. One left over would be
  // mistaken for the result of a move that shows none.
  toast.getToasts().forEach(({ id }) => void toast.dismiss(id))
  wiki = await resetWiki(topicFilesOf(BEFORE))
  // `createTopicAndMove` looks for an existing title in this index, so it must match the new wiki.
  await useWikiIndexStore.getState().refresh()
})

/** Returns the text of the last notice, and its Undo. */
function notice(): { text: unknown; undo: () => Promise<void> } | undefined {
  const last = toast.getToasts().at(-1) as { title?: unknown; action?: { onClick(): Promise<void> } } | undefined
  return last && { text: last.title, undo: async () => last.action?.onClick() }
}

// The wording depends on whether a source left another topic: "c" leaves Birds, while "x" had no
// topic. "a" is in the target already, so moving it alone changes nothing, succeeds and shows no
// notice.
test.each<[string[], string | null, string | undefined, typeof BEFORE]>([
  [['x'], LAKES, 'Added to “All about la…”', { [LAKES]: ['a', 'b', 'x'], Birds: ['c'] }],
  [['a', 'x'], LAKES, 'Added to “All about la…”', { [LAKES]: ['a', 'b', 'x'], Birds: ['c'] }],
  [
    ['a', 'c'],
    LAKES,
    'Added to “All about la…” and removed from its previous topic',
    { [LAKES]: ['a', 'b', 'c'], Birds: [] },
  ],
  [['b'], null, 'Removed from topic. The source is back in Unsorted.', { [LAKES]: ['a'], Birds: ['c'] }],
  [['a'], LAKES, undefined, BEFORE],
])('moving the sources %j into the topic %s shows: %s', async (ids, target, text, moved) => {
  expect(await moveMaterials(wiki.root, ids, target && topicRelOf(target))).toBe(true)
  expect([sourcesByTopic(wiki), notice()?.text]).toEqual([moved, text])
  // Without a notice there is nothing to undo, and the topics must still be as before.
  await notice()?.undo()
  expect(sourcesByTopic(wiki)).toEqual(BEFORE)
})

test('a new topic takes the sources from their old ones, and Undo removes it completely', async () => {
  expect(await createTopicAndMove(wiki.root, ' Tides ', ['a', 'x'])).toBe(true)
  expect(sourcesByTopic(wiki)).toEqual({ [LAKES]: ['b'], Birds: ['c'], Tides: ['a', 'x'] })
  expect(notice()?.text).toBe('Created topic “Tides” and added the sources')
  // Pinned after its creation, so that Undo has to remove the pin together with the page.
  useTopicPinsStore.getState().pin(wiki.root, 'questions/Tides.md')
  await notice()?.undo()
  expect(sourcesByTopic(wiki)).toEqual(BEFORE)
  expect(useTopicPinsStore.getState().pins[wiki.root]).toEqual([])
})

test('creating a topic with an existing title moves the sources into the existing topic', async () => {
  expect(await createTopicAndMove(wiki.root, 'Birds', ['x'])).toBe(true)
  expect(sourcesByTopic(wiki)).toEqual({ [LAKES]: ['a', 'b'], Birds: ['c', 'x'] })
})

test('a failed move changes nothing, and the notice shows the reason when there is one', async () => {
  // `createTopicAndMove` shows nothing itself when no page was created, so this notice comes from
  // within `createTopicPage`.
  expect(await createTopicAndMove(wiki.root, 'a/b', ['x'])).toBe(false)
  expect(notice()?.text).toContain("can't contain")

  await moveMaterials(wiki.root, ['x'], topicRelOf('Birds'))
  // Keeps the Undo of the successful move, because the failures that follow put newer notices
  // last.
  const { undo } = notice() ?? {}
  const mend = wiki.fail('wiki_write_file')
  expect([await moveMaterials(wiki.root, ['y'], topicRelOf(LAKES)), notice()?.text]).toEqual([false, 'disk failure'])
  expect([await createTopicAndMove(wiki.root, 'Tides', ['a']), notice()?.text]).toEqual([false, 'disk failure'])
  mend()
  // An error with an empty message gives no reason to show, so the notice falls back to its own
  // text. The undo fails, so "x" stays in Birds.
  wiki.before('wiki_write_file', () => Promise.reject(new Error('')))
  await undo?.()
  expect([notice()?.text, sourcesByTopic(wiki)]).toEqual(["Couldn't undo", { ...BEFORE, Birds: ['c', 'x'] }])
})
