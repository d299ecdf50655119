/*
 * Checks the words that the chat shows for a tool call, by running `toolStep` and comparing its
 * label and target with plain texts. The expected texts are English, and the language is shared by
 * all tests, so it is set again before each one. The last test also fills the two stores from
 * which `toolStep` takes the titles for short ids.
 */
import { TOOLS } from '@quillmere/core/tools/defs/catalogue.ts'
import { beforeEach, expect, test } from 'vitest'
import type { ListedFeedItem } from '../feeds/feed.ts'
import { useInboxStore } from '../feeds/useInboxStore.ts'
import { i18n } from '../i18n/index.ts'
import type { Book } from '../library/book.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { toolStep } from './toolSteps.ts'

/**
 * Joins both parts as one line and drops an empty target, so a `read` without arguments gives
 * "read a file" with no dot after it.
 */
const said = (tool: string, args: Record<string, unknown>) => {
  const { label, target } = toolStep(tool, args)
  return [label, target].filter(Boolean).join(' · ')
}

beforeEach(async () => {
  await i18n.changeLanguage('en')
})

test('every action of every tool has words of its own, in both languages', async () => {
  // A tool without a list of actions counts as one call with an empty action. `toolStep` leaves
  // that out of the key and looks for words under the tool's name alone.
  const calls = TOOLS.flatMap(({ name, inputSchema }) =>
    (inputSchema.properties?.action?.enum ?? ['']).map((action) => ({ name, action })),
  )
  for (const language of ['zh', 'en']) {
    await i18n.changeLanguage(language)
    const labels = calls.map(({ name, action }) => toolStep(name, { action }).label)
    // `toolStep` falls back to the action itself when it finds no words, so a label equal to its
    // action means that a text is absent. Comparing the filtered list with an empty one shows the
    // labels concerned when the test fails.
    expect(labels.filter((label, index) => label === '' || label === calls[index]?.action)).toEqual([])
    expect(new Set(labels).size).toBe(calls.length)
  }
})

// The order of the argument names in `toolStep` decides several rows. With `items` and `topic`,
// the items come first and the topic becomes the destination; with `from_topic` and `topic`, "Ice"
// is the target and "Sea" follows the arrow. A `constructor` action has no words and must appear
// as it stands, although every plain object inherits a property of that name.
test.each<[string, Record<string, unknown>, string]>([
  ['edit_page', { action: ' Delete ', titles: ['concepts/Ice.md', 'Mud'] }, 'delete pages · Ice, Mud'],
  ['manage_topics', { action: 'move', topic: '未归类', items: ['Ice', 'Mud'] }, 'move items · Ice, Mud → Unsorted'],
  ['manage_topics', { action: 'move', from_topic: 'Ice', topic: 'Sea' }, 'move items · Ice → Sea'],
  ['manage_topics', { action: 'create', new_topics: [{ name: 'Ice' }, { name: 'Sea' }] }, 'create Topics · Ice, Sea'],
  ['manage_topics', { action: 'rename', topic: 'Ice', new_name: 'Snow' }, 'rename a Topic · Ice → Snow'],
  ['manage_feeds', { action: 'unfollow', all: true }, 'unfollow feeds · all'],
  ['manage_feeds', { action: 'mark', status: 'deleted', items: ['3f9a'] }, 'delete feed articles · 3f9a'],
  ['browse_topics', { action: 'search', query: 'ice', topic: 'Sea' }, 'search Topics · ice'],
  ['bash', { command: 'ls\npwd' }, 'run a command · ls'],
  ['read', { path: 'C:\\data\\agent\\attachments\\1f\\Report.PDF.txt' }, 'read a file · Report.PDF'],
  ['manage_topics', { action: 'archive', topics: ['Ice', 'Sea'] }, 'archive · Ice, Sea'],
  ['edit_page', { action: 'constructor', title: 'Ice' }, 'constructor · Ice'],
  ['read', {}, 'read a file'],
])('a call of %s with %j reads "%s"', (tool, args, text) => {
  expect(said(tool, args)).toBe(text)
})

test('sources and articles that the model names by short ids are shown by their titles', async () => {
  useBookStore.setState({ books: [{ id: '3f9a1c00-aaaa', title: 'Walden' } as Book] })
  useInboxStore.setState({ items: [{ id: 'c0ffee00-aaaa', title: 'Cranes' } as ListedFeedItem] })
  // The first id loses `b_` and matches the start of the book's id, the second matches in lower
  // case, and the third has an article's form but matches no item, so it stays as written.
  const items = ['b_3f9a1c', 'C0FFEE00', 'deadbeef']
  expect(said('manage_topics', { action: 'move', topic: 'Lakes', items })).toBe(
    'move items · Walden, Cranes, deadbeef → Lakes',
  )
})
