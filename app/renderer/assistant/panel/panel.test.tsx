// @vitest-environment jsdom

import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { expect, test } from 'vitest'
import type { ChatBlock } from '../chatBlocks.ts'
import { createAnswerSplitter } from './answerParts.ts'
import { groupSessions } from './ChatHistory.tsx'
import { needleOf } from './flashCitation.ts'
import { MarkdownAnswer } from './MarkdownAnswer.tsx'
import { changedPages, groupByTurn } from './turns.ts'

/**
 * `flushSync` finishes the rendering before the function returns, so tests can query the box at
 * once. The empty `onCaughtError` keeps errors that an error boundary catches out of the test's
 * output.
 */
function drawn(text: string): HTMLElement {
  const box = document.createElement('div')
  flushSync(() => createRoot(box, { onCaughtError() {} }).render(<MarkdownAnswer text={text} />))
  return box
}

test('an answer loads nothing, and links only to the web', () => {
  const answer = drawn(
    [
      '![chart](https://evil.example/?q=secret) ![](/~asset/etc/passwd) ![ref][r]',
      '<img src="https://evil.example/raw"><script>alert(1)</script>',
      '[mail](mailto:a@b.c) [run](javascript:alert(1)) [file](file:///etc/passwd) [web](HTTPS://lakes.example)',
      '[r]: https://evil.example/ref',
    ].join('\n\n'),
  )
  // The Markdown images and the raw HTML must leave no element behind that would fetch or run
  // something.
  expect(answer.querySelectorAll('img, script, link')).toHaveLength(0)
  // Two of the images, one inline and one by reference, turn into links to their source. The local
  // image path and the mail, script and file targets yield no link, and a scheme in capitals is
  // accepted and kept as written.
  expect([...answer.querySelectorAll('a')].map((link) => link.getAttribute('href'))).toEqual([
    'https://evil.example/?q=secret',
    'https://evil.example/ref',
    'HTTPS://lakes.example',
  ])
})

// Each row gives a name, the Markdown, a selector and the expected text of every match. In the
// long table, 40 rows are split into batches of 16, 16 and 8 that each repeat the head, yet a
// single table with one head must be drawn.
test.each([
  ['a list with blank lines stays one list', '1. a\n\n   more\n\n2. b\n\nEnd', 'ol > li', ['amore', 'b']],
  ['a list counts on, and holds its inner list', '3. a\n   - b\n4. c', 'ol[start="3"] > li > ul > li', ['b']],
  ['a fence with blank lines stays one block', '```\na\n\n# b\n```', 'pre', ['a#b']],
  ['a fence that is still open is code already', 'See\n\n```\na\n\nb', 'pre', ['ab']],
  ['a table', 'So:\r\n\r\n| a | b |\r\n|---|---|\r\n| 1 | 2 |', 'td', ['1', '2']],
  ['a long table has one head', `| a |\n|---|\n${'| 1 |\n'.repeat(40)}`, 'table', [`a${'1'.repeat(40)}`]],
  ['a footnote', 'Ice[^1]\n\nfloats\n\n[^1]: Frozen', 'sup', ['1']],
  ['bold beside Chinese punctuation', '这是**「内源释放」**的结果', 'strong', ['「内源释放」']],
  ['ranges are not struck through', '3~5年，10~15年，~~错~~', 'del', ['错']],
])('in an answer, %s', (_name, markdown, selector, texts) => {
  const found = [...drawn(markdown).querySelectorAll(selector)]
  // White space is removed before comparing, so an item with the paragraphs "a" and "more" reads
  // "amore".
  expect(found.map(({ textContent }) => textContent.replace(/\s/g, ''))).toEqual(texts)
})

test.each([
  ['nested too deep', `${'>'.repeat(20_000)}a`],
  ['with thousands of unpaired marks', '*a '.repeat(20_000)],
])('an answer %s is shown as it was written', (_name, text) => {
  // The comparison is exact, white space included, because the fallback must show the source
  // itself.
  expect(drawn(text).textContent).toBe(text)
})

test('an answer that arrives letter by letter ends up as the same parts as the whole, and settled parts stay', () => {
  const answer = [
    '# Ice\r\n\r\nIt floats\n#not a heading\n\n1. a\n\n   more\n\n2. b\n\n10. c\n\nTitle\n---',
    'So:\n| a | b |\n|---|---|\n| 1 | 2 |\n\n```\na\n\n# b\n```\n\n> one\nlazy\n> - two\n\n    code\n\n    more',
    '[r]: https://a.example\n\n[r]: https://b.example\n\n- x\n\n\n- y\n\n***\n\nEnd',
  ].join('\n\n')
  // This one splitter lives through all the prefixes, while a new one splits each prefix from
  // scratch as the reference. Some prefixes end between "\r" and "\n" or inside a fence or table.
  const split = createAnswerSplitter()
  for (let length = 1; length <= answer.length; length++) {
    const text = answer.slice(0, length)
    expect(split(text), text).toEqual(createAnswerSplitter()(text))
  }
  // `toBe` compares identity. The last two blocks stay open, so the third from the end is the last
  // settled part, and both calls must return the very same object.
  expect(split(`${answer}.`).at(-3)).toBe(split(answer).at(-3))
  // A text that does not begin with the settled text makes the splitter start over.
  expect(split('Another')).toMatchObject([{ pieces: ['Another'] }])
})

test('a turn shows one card for each changed page, with its last change', () => {
  // The title tells the edits of one page apart, so the result shows which of them was kept.
  const edit = (path: string, title: string): ChatBlock => ({ kind: 'page', change: { action: 'edit', path, title } })
  const blocks = [
    edit('a', 'A1'),
    edit('b', 'B'),
    edit('a', 'A2'),
    { kind: 'user', text: '' } as const,
    edit('a', 'A3'),
  ]
  const cards = groupByTurn(blocks).map((turn) => changedPages(turn.blocks).map(({ title }) => title))
  // "A2" stands before "B" because a `Map` keeps a key's first position when its value is
  // replaced. The user block starts a second turn, so "A3" does not replace "A2".
  expect(cards).toEqual([['A2', 'B'], ['A3']])
})

test('a changed passage is looked for by its first words, without their marks', () => {
  const anchors = ['\n## The **old**   debt\nmore', '12. See [[Weeds]] in the shallow bays', '| Ice | **3** cm |']
  // Marks go first, then white space is collapsed, and only then is the text cut to 24 characters.
  // "See Weeds in the shallow" is exactly that long.
  expect(anchors.map(needleOf)).toEqual(['The old debt', 'See Weeds in the shallow', 'Ice 3 cm'])
})

test('stored chats are divided at local midnight, and found whatever the case', () => {
  // Built from local time, so the test holds in any time zone. Months count from 0.
  const at = (day: number, hour: number, minute: number) => new Date(2026, 2, day, hour, minute)
  const late = { path: 'a', title: 'Green lakes', modified: +at(3, 0, 1) }
  const early = { path: 'b', title: 'Ice', modified: +at(2, 23, 59) }
  // The chats are two minutes apart but on either side of midnight. A query of blanks filters
  // nothing out.
  expect(groupSessions([late, early], '  ', at(3, 9, 0))).toEqual([
    { label: 'histToday', chats: [late] },
    { label: 'histEarlier', chats: [early] },
  ])
  // The blank before the query is ignored, and a group without a match is left out.
  expect(groupSessions([late, early], ' ICE', at(3, 9, 0))).toEqual([{ label: 'histEarlier', chats: [early] }])
})
