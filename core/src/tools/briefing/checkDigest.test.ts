/*
 * Passes small briefing bodies to `checkDigest` and compares either the text it returns or the
 * lines of the error it throws. `lint` builds the context for a body, taking the matches of its
 * references and the items of the window from the same item list, and `refusal` turns a thrown
 * message into lines. Accepted bodies go through twice, while refused ones are compared with
 * fragments of their problems. The later tests cover the limit on listed problems, an empty
 * window, very long texts and the assistant's own examples.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { McpFeedItem } from '../records.ts'
import { checkDigest, type LintContext } from './checkDigest.ts'
import { digestOutline } from './digestOutline.ts'
import { feedRefsOf } from './digestSyntax.ts'
import { windowItems } from './digestWindow.ts'

/**
 * Months count from 0, so this is 08:00 UTC on 16 October 2026. The window below includes both of
 * its ends and closes at 07:59:59.999 the next day.
 */
const START = Date.UTC(2026, 9, 16, 8)
const DAY_MS = 86_400_000
const window = { start: START, end: START + DAY_MS - 1 }

/**
 * The suffix makes an id longer than the short references in the bodies, so that a completed
 * citation differs from one that was merely copied.
 */
function item(id: string, given: Partial<McpFeedItem> = {}): McpFeedItem {
  const empty = { link: null, summary: null, publishedAt: null, savedBookId: null }
  return { id: `${id}-0001`, feedId: 'feed', title: `On ${id}`, fetchedAt: START, status: 'unseen', ...empty, ...given }
}

/**
 * The items differ in what a citation of them meets: a prefix shared by two ids, an ignored item,
 * one fetched in the window but published three days before, and one fetched a millisecond too
 * early. The forty ids from f0000010 to f0000049 share a prefix to test the shortened list of
 * matches.
 */
const ITEMS = [
  item('aaaa1111'),
  item('bbbb1111'),
  item('bbbb2222'),
  item('dead0000', { status: 'ignored' }),
  item('01d00000', { publishedAt: START - 3 * DAY_MS }),
  item('ea410000', { publishedAt: START - 3 * DAY_MS, fetchedAt: START - 1 }),
  ...Array.from({ length: 40 }, (_, index) => item(`f00000${index + 10}`)),
]

/**
 * Some names hold `$&` because a replacement string would expand it to the matched text. They come
 * through whole only if the replacement is given by a function. "Loose notes" has no topics, so a
 * conflict may not name it.
 */
function lint(body: string, given: Partial<LintContext> = {}, items = ITEMS): string {
  return checkDigest(body, {
    categories: ['Science', 'C#', 'Cost $& more'],
    topics: ['Transformer', 'Price $& Value', 'F#'],
    summaries: [
      { title: 'Attention $&', topics: ['Transformer'] },
      { title: 'Loose notes', topics: [] },
    ],
    feedMatches: new Map(feedRefsOf(body).map((ref) => [ref, items.filter(({ id }) => id.startsWith(ref))])),
    window,
    windowItemIds: new Set(windowItems(items, window).map(({ id }) => id)),
    lang: 'en',
    ...given,
  })
}

/**
 * An accepted body gives an empty list. Otherwise the first line counts the problems and the last
 * asks for the body again, with the problems between them.
 */
function refusal(...args: Parameters<typeof lint>): string[] {
  try {
    lint(...args)
  } catch (error) {
    return (error as Error).message.split('\n')
  }
  return []
}

const CITE = '[[feed:aaaa]]'
const CITED = '[[feed:aaaa1111-0001]]'
const OPENING = `Today ${CITE}.\n\n`

// In the fence row the tildes directly follow the citation, so the whole fence joins that cited
// paragraph, and neither its heading nor its list item is checked by itself.
test.each([
  ['a citation gets the whole id', '[[FEED: AAAA1111 |see]] [[ feed:aaaa]]', `${CITED} ${CITED}`],
  [
    'a topic gets its own case',
    `[[transformer#History|T]] [[f#]] ${CITE}`,
    `[[Transformer#History|T]] [[F#]] ${CITED}`,
  ],
  [
    'names with $& stay whole',
    `[[price $& value]] ${CITE}\n## cost $& more`,
    `[[Price $& Value]] ${CITED}\n## Cost $& more`,
  ],
  ['a book reference stays', `[[Book:b1?x=1|Optics]] ${CITE}`, `[[Book:b1?x=1|Optics]] ${CITED}`],
  [
    'conflicts become links',
    `It Differs from “ attention $& ”，与《[[Attention $&|它]]》 说法不同 ${CITE}`,
    `It differs from "[[Attention $&]]"，与《[[Attention $&]]》说法不同 ${CITED}`,
  ],
  [
    'headings are spelt as stored',
    `\r\n${CITE}\r\n## c#\r\n## science ##\n## uncategorized\n## 未分类\n## worth A look\n## everything else\nThe rest.\n`,
    `${CITED}\n## C#\n## Science\n## Uncategorized\n## 未分类\n## Worth a look\n## Everything else\nThe rest.`,
  ],
  [
    'a reason may be followed by a stop and citations',
    `${CITE}\n## 值得留意\n1. 一（与 [[transformer]] 相邻）。${CITE}\n2. Two ${CITE}\n   goes on (Covered by several feeds)!`,
    `${CITED}\n## 值得留意\n1. 一（与 [[Transformer]] 相邻）。${CITED}\n2. Two ${CITED}\n   goes on (Covered by several feeds)!`,
  ],
  [
    'a fence is no structure',
    `${CITE}\n~~~\n# a\n\n\`\`\`\n- b\n~~~\n\n* * *`,
    `${CITED}\n~~~\n# a\n\n\`\`\`\n- b\n~~~\n\n* * *`,
  ],
])('%s, and the stored text passes again unchanged', (_name, body, stored) => {
  // The second pass shows that stored text is valid input: a whole id still counts as the
  // beginning of itself, and the names already have their stored spelling.
  expect([lint(body), lint(stored)]).toEqual([stored, stored])
})

test.each([
  ['---\nkind: digest\n---\n# Title', ['starts with frontmatter']],
  [`\n\n# Title\n${OPENING}### Sub`, ['Line 1 is a level-1 heading "Title"', 'Line 4 is a level-3 heading "Sub"']],
  [`## Science\n${CITE}\n## SCIENCE`, ['"SCIENCE" on line 3 is a duplicate', 'opening summary is missing']],
  [
    `${OPENING}## Sciences`,
    [
      'close matches: Science. Level-2 headings may only be exact category names (Science, C#, Cost $& more, Uncategorized)',
    ],
  ],
  [`${OPENING}## 其余\n- a`, ['"其余" must be a single paragraph with no list (from line 3)']],
  [`${OPENING}## Everything else\na\n\nb`, ['must be a single paragraph']],
  ['No new updates today', ['Summary paragraph 1 (line 1 "No new updates today") has no source citation']],
  [
    `${OPENING}## Science\n- ${CITE}\n- [[Transformer|Models]] grow ever larger still`,
    ['"Science" item 2 (line 5 "Models grow ever lar…") has no source citation'],
  ],
  [
    `${OPENING}## Worth a look\n- a ${CITE}\n- b (not in your wiki yet) c ${CITE}\n- （多个源都在说）（知识库里还没有）${CITE}\n- ${CITE}（多个源都在说）`,
    [
      'has 4 items',
      '(line 4 "a") is missing a reason',
      '"(not in your wiki yet)" must come at the end',
      'gives 2 reasons',
    ],
  ],
  [
    '[[feed:9]] [[feed:9]]\n[[feed:]] [[feed: ]]',
    ['[[feed:9]] on line 1 matches no', 'Line 2 has an empty', 'Line 2 has an'],
  ],
  ['[[feed:bbbb]]', ['several items: bbbb1111 (On bbbb1111), bbbb2222 (On bbbb2222); copy']],
  ['[[feed:f]]', ['f0000039 (On f0000039), …; copy']],
  ['[[feed:dead]] [[feed:01d]] [[feed:ea4]]', ['deleted by the user', 'was published on 2026-10-13', 'is outside']],
  [
    `[[Transformers|x]] [[transformers]] ${CITE}`,
    ['[[Transformers|x]] on line 1 is not a research topic; close matches: Tr'],
  ],
  [
    `与《Attention》说法不同, differs from "[[Loose notes]]" ${CITE}`,
    [
      '"与《Attention》说法不同": "Attention" is not a summary under any research topic; close matches: "Attention $&".',
      '"Loose notes" is not',
    ],
  ],
])('the briefing %j is refused', (body, problems) => {
  // The lists must be equal, so a body has to give exactly these problems in this order.
  // `[[feed:9]]` written twice is reported once, while two empty references are reported twice.
  expect(refusal(body).slice(1, -1)).toEqual(problems.map((problem) => expect.stringContaining(problem)))
})

test('the error lists twelve problems and counts the rest', () => {
  const lines = refusal(Array.from({ length: 15 }, (_, index) => `- 第${index}`).join('\n'), { lang: 'zh' })
  expect([lines[0], ...lines.slice(12)]).toEqual([
    '速递没有写入，有 15 处要改：',
    '12. 今日总结第 12 条（第 12 行「第11」）没有出处角标：每段至少带一个 [[feed:短ID]]。',
    '（还有 3 处，先改上面这些）',
    '改完把整篇再传一次。',
  ])
})

// An empty item list leaves the window without ids, and the checks of sections and citations are
// skipped. The full stop is ignored in the comparison but stays in the returned text.
test('without new items only the fixed sentence is accepted, in either language', () => {
  expect(lint(' no new updates today. ', { lang: 'zh' }, [])).toBe('no new updates today.')
  expect(lint('今天没有新的动态。', {}, [])).toBe('今天没有新的动态。')
  expect(refusal('No new updates today\n\n## Science', {}, [])[1]).toContain('just the sentence "No new updates today"')
})

// A pattern that backtracks would take hours for these texts, and fail by the test's time limit.
const BLANKS = ' '.repeat(500_000)
test.each([
  ['an open quote', `differs from "${BLANKS}x`],
  ['an open title', `与《${BLANKS}x`],
  ['many open titles', '与《'.repeat(250_000)],
  ['many open citations', '[[feed:'.repeat(100_000)],
  ['a wide heading', `\n## Science${BLANKS}#`],
  ['an open reason', `\n## Worth a look\n- (related to${BLANKS}（与${BLANKS}x`],
])('%s is checked without delay', (_name, text) => {
  // The bound is loose, and an accepted body passes too with its empty list. What counts is that
  // the call ends in time.
  expect(refusal(`${CITE} ${text}`).length).toBeLessThan(6)
})

test('the outline keeps the "#" in a name such as "C#"', () => {
  expect(digestOutline('## C#\nOne.\n## Go ##\nTwo.').sections.map(({ heading }) => heading)).toEqual(['C#', 'Go'])
})

test("the example briefings in the assistant's skill are valid", () => {
  const skill = readFileSync(new URL('../../../../agent/skills/daily-briefing/SKILL.md', import.meta.url), 'utf8')
  const examples = [...skill.matchAll(/^```markdown\n(.*?)^```/gms)].map(([, body = '']) => body)
  const names = {
    categories: ['Science', 'Cities', '科学', '城市'],
    topics: ['Sleep', '睡眠'],
    summaries: ['What naps are good for', '午睡有什么用'].map((title) => ({ title, topics: ['Sleep'] })),
  }
  const items = feedRefsOf(examples.join('\n')).map((id) => item(id))
  // A fault in an example makes `lint` throw, and a third example would make the lists differ in
  // length.
  expect(examples.map((body) => lint(body, names, items))).toEqual([
    expect.stringContaining('differs from "[[What naps are good for]]"'),
    expect.stringContaining('与《[[午睡有什么用]]》说法不同'),
  ])
})
