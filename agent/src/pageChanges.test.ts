/*
 * Checks how the receipt of a tool call becomes page cards, and which words of an edit's new text
 * a card leads to. The first table passes through pageChangesOf and then cardsOf, the second calls
 * anchorOf alone.
 */
import { expect, test } from 'vitest'
import { anchorOf, cardsOf, pageChangesOf } from './pageChanges.ts'

const topic = (name: string) => ({ action: 'create', path: `${name}.md`, title: name, kind: '主题' })
const row = (name: string, status: string) => ({ topic: name, path: `${name}.md`, status })
const briefing = { date: '2025-03-05', path: 'd.md' }

test.each([
  [
    'edit_page',
    { kind: 'digest' },
    briefing,
    [{ action: 'create', path: 'd.md', title: briefing.date, kind: 'digest' }],
  ],
  [
    'edit_page',
    {},
    { ...briefing, overwritten: true },
    [{ action: 'edit', path: 'd.md', title: briefing.date, kind: '速递' }],
  ],
  [
    'edit_page',
    { title: '光', new_text: 'x' },
    { action: 'create', path: 'a.md' },
    [{ action: 'create', path: 'a.md', title: '光' }],
  ],
  ['edit_page', {}, { action: 'delete', path: 'a.md', page: '光' }, []],
  ['edit_page', {}, { action: 'edit' }, []],
  ['edit_page', {}, 'a text', []],
  ['manage_topics', {}, { action: 'create', path: 'a.md', topic: 'a' }, [topic('a')]],
  ['manage_topics', {}, { action: 'create', results: [row('a', 'created'), row('b', 'exists')] }, [topic('a')]],
  ['manage_topics', {}, { action: 'create', rows: [row('b', 'created')] }, [topic('b')]],
  ['manage_topics', {}, { action: 'rename', path: 'a.md' }, []],
  ['browse_topics', {}, { action: 'create', path: 'a.md' }, []],
])('a call of %s with %j and the receipt %j shows these cards', (tool, args, receipt, cards) => {
  // Deletion needs both steps: pageChangesOf still returns a change for the deleted page, and
  // cardsOf drops it. A new page gets no anchor although its arguments have new_text, since only
  // an edit gets one.
  expect(cardsOf({ pageChanges: pageChangesOf(tool, args, receipt) })).toEqual(cards)
})

// A line that is empty without its markup is passed over: "> " gives way to the list item below
// it. Only the boolean true counts as a rewrite, so the string 'true' still yields an anchor. The
// removed feed citation leaves the spaces on both its sides, hence two before "bays".
test.each([
  [{ new_text: '\n> \n- **bold** `item` ^abc-1 ' }, 'bold item'],
  [{ new_text: '[[Page]] text', rewrite: 'true' }, 'Page text'],
  [
    { new_text: '[[Algae|Green]] [[book:b_12ab34|Walden]] [[feed:3f9a1c2e]] [bays](https://a.b/c)' },
    'Green Walden  bays',
  ],
  [{ new_text: '字'.repeat(100) }, '字'.repeat(80)],
  [{ new_text: '---\n' }, undefined],
  [{ new_text: 'text', rewrite: true }, undefined],
  [{ new_text: 'text', module: 'm1' }, undefined],
])('the card of the edit %j leads to the words %j', (args, anchor) => {
  expect(anchorOf(args)).toBe(anchor)
})
