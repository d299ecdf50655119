/*
 * Checks that a briefing's file is read back with the metadata and body it was written with, and
 * that a file changed by hand can still be read. The other tests cover the date argument of the
 * tools, the outline of a body and the topics in a page's header. All of them work on texts given
 * here, and a fixed time stands in for the clock where a date depends on it.
 */
import { expect, test } from 'vitest'
import { parentTopicsOf } from '../frontmatter.ts'
import { McpToolError } from '../toolError.ts'
import { digestDateArg, parseDigestFile, serializeDigest } from './digest.ts'
import { digestOutline } from './digestOutline.ts'

/**
 * Built from local parts, so today is 2026-03-09 in every time zone. Half an hour after midnight,
 * a date taken in UTC would still be the 8th in zones well east of it.
 */
const NOW = new Date(2026, 2, 9, 0, 30).getTime()
const EMPTY = { windowStart: null, windowEnd: null, generatedAt: null, generator: null, editedByUser: false }

test('a briefing is written in its fixed layout and read back', () => {
  const start = Date.UTC(2026, 2, 8, 9)
  const meta = {
    date: '2026-03-09',
    windowStart: start,
    windowEnd: start + 59_999,
    generatedAt: start + 60_000,
    generator: 'builtin',
    editedByUser: true,
  }
  // The blanks around the body are dropped and one line end is added. The `---` inside the body
  // must stay text and not be taken for the end of the frontmatter.
  const text = serializeDigest(meta, '\n\nLakes.\n\n---\n\nRivers.  \n')
  expect(text).toBe(`---
kind: digest
date: 2026-03-09
window_start: 2026-03-08T09:00:00.000Z
window_end: 2026-03-08T09:00:59.999Z
generated_at: 2026-03-08T09:01:00.000Z
generator: builtin
edited_by_user: true
---
Lakes.

---

Rivers.
`)
  expect(parseDigestFile(text, '2026-03-09')).toEqual({ meta, body: 'Lakes.\n\n---\n\nRivers.\n' })
})

test.each([
  [
    'quotes, capitals and blanks',
    '--- \r\ngenerator : " me "\r\nedited_by_user: TRUE\r\n...\r\n\r\nText',
    { generator: 'me', editedByUser: true },
    '\r\nText',
  ],
  [
    'a repeated key, a bad time, another date',
    '---\ngenerator: a\ngenerator:\nwindow_end: soon\ndate: 1999-01-01\n---',
    {},
    '',
  ],
  ['an open block', '---\ngenerator: a\nText', {}, null],
  ['an empty block', '---\n---\nText', {}, null],
  ['a block after a byte-order mark', '\ufeff---\ngenerator: a\n---\nText', {}, null],
])('a briefing that was changed by hand is read: %s', (_name, text, meta, body) => {
  // A null body in a row means that no frontmatter is recognised, so the whole text comes back as
  // the body. The date is that of the second argument, even where the header says 1999-01-01.
  expect(parseDigestFile(text, '2026-03-09')).toEqual({
    meta: { date: '2026-03-09', ...EMPTY, ...meta },
    body: body ?? text,
  })
})

test('the date argument must be an existing day; without it, today is meant', () => {
  const dates = [' 2028-02-29 ', '', 20260101, undefined].map((raw) => digestDateArg(raw, NOW, 'en'))
  expect(dates).toEqual(['2028-02-29', '2026-03-09', '2026-03-09', '2026-03-09'])
  // 2026-02-29 has the right form but rolls over to 1 March, so it does not come back as the same
  // text.
  for (const raw of ['2026-02-29', '2026-13-01', '2026-3-9', '../2026-03-09'])
    expect(() => digestDateArg(raw, NOW, 'en')).toThrow(
      new McpToolError(`Unrecognized date "${raw}": write it as YYYY-MM-DD (e.g. 2026-03-09); omit it for today.`),
    )
  expect(() => digestDateArg('昨天', NOW, 'zh')).toThrow(/^date「昨天」认不出来.*昨天是 2026-03-08。$/)
  expect(() => digestDateArg('Yesterday', NOW, 'en')).toThrow(/omit it for today\. Yesterday was 2026-03-08\.$/)
})

test('the outline holds the opening and the first sentence of each section, without citations', () => {
  const body = `# Monday
**Two** things [[FEED:a1]] on [[Lakes|the lakes]] [[book:b1|Walden]]:
1) [[Rivers]]

## Worth a look ##
### Algae
- The bloom[[feed:a2]] came early. More follows.
##Not a section
## 其余
`
  // The blank before the colon is left from the removed book reference. `##Not a section` starts
  // no section, since no blank follows its hashes.
  expect(digestOutline(body)).toEqual({
    summary: 'Two things on the lakes : Rivers',
    sections: [
      { heading: 'Worth a look', first: 'The bloom came early.' },
      { heading: '其余', first: '' },
    ],
  })
})

test.each([
  ['a quoted link with an alias', 'topic: "[[Lakes|the lakes]]"', ['Lakes']],
  ['an empty topic before older parents', 'topic:\nrelations:\n  parent: Lakes', ['Lakes']],
  ['one older parent', 'relations:\n  parent: "[[Lakes]]"', ['Lakes']],
  ['an inline list', 'relations :\n  related: x\n  parent: [Lakes, "[[Rivers]]", ]', ['Lakes', 'Rivers']],
  [
    'a list of lines',
    'relations:\n  parent:\n    - Lakes\n    - [[Rivers]]\n  related:\n    - Ink',
    ['Lakes', 'Rivers'],
  ],
  ['a parent outside the relations', 'relations:\n  related: x\nother:\n  parent: Lakes', []],
])('the topics of a page are read from its header: %s', (_name, block, topics) => {
  // The `topic` line after the closing `---` is added to each row to show that the body is not
  // searched.
  expect(parentTopicsOf(`---\n${block}\n---\ntopic: Text`)).toEqual(topics)
})
