/*
 * Checks how a page's text becomes link names, a summary and an index entry. The two tables pair a
 * body with its expected result, and the last test writes a native topic to text and reads it back
 * through `pageEntryFromText`.
 */
import { extractLinkNames } from '@quillmere/core/wiki/pageLinks.ts'
import { expect, test } from 'vitest'
import { serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { testEntry } from '../testing/testIndex.ts'
import { pageEntryFromText } from './pageEntry.ts'

// Both `[[B|alias]]` and `[[B#part]]` name B, which is listed once. Of two backslashes the first
// escapes the second, so `[[B]]` after them is still a link. Three backticks do not close a fence
// of four, so the second `[[A]]` there is still code.
test.each<[string, string[]]>([
  ['[[B|alias]] [[concepts/A#^abc123]] [[B#part]] [[a [b] c]] [[ ]] [[two\nlines]]', ['B', 'concepts/A', 'a [b] c']],
  ['| [[A\\|in a table]] |', ['A']],
  ['\\[[A]] \\\\[[B]]', ['B']],
  ['````\n[[A]]\n```\n[[A]]\n````\n`[[B]]` [[C]]\r\n  ~~~\r\n[[D]]', ['C']],
  [
    '[x](notes/y.md#h) [x](z.MD "title") [x](<a b.md>) [x](c%20d.md) [a [b] c](e.md)',
    ['notes/y.md', 'z', 'a b', 'c d', 'e'],
  ],
  ['[x](https://example.org/y.md) [x](/y.md) [x](#y.md) ![x](y.png) [x](a b.md) \\[x\\](y.md)', []],
  [
    ':::excerpt{src=book:abc?pos=1}\n:::\n::::excerpt {block=abcd src="concepts/A I.md"}\n:::excerpt{src=book:}\n[[Z]]',
    ['Z', 'book:abc', 'concepts/A I.md'],
  ],
  ['[[book:abc?pos=a%2F%2Fb]] [[feed:item1]]', ['book:abc?pos=a//b', 'feed:item1']],
])('the body %j links to %j', (body, names) => {
  expect(extractLinkNames(body)).toEqual(names)
})

const fence = (meta: string) => `\`\`\`quillmere-module ${meta}\n<p>Source</p>\n\`\`\``

// The emoji takes two code units: a cut at 80 leaves its first half after the 79 letters, and that
// half must go too.
test.each([
  [
    '## Heading\n- item\n1) item\n:::note\n&nbsp;\n![a](a.png)\n---\n** **\nSee [[AI|the page]] **now** ^abcd\r\n',
    'See the page now',
  ],
  ['`[[AI#part]]` first, [[F# records#part]], [[C#]]', 'AI first, F# records, C#'],
  [`${fence('{"title":"Chart"}')}\n\nText`, 'Custom module: Chart'],
  [fence('not json'), 'Custom module'],
  [`${'a'.repeat(79)}😀`, 'a'.repeat(79)],
  ['## Nothing more', ''],
])('the summary of the page %j is %j', (body, summary) => {
  expect(pageEntryFromText('concepts/A.md', body, null).summary).toBe(summary)
})

test('a native topic gives its entry from its head and its document', () => {
  const native = toNativeTopicDoc(
    '---\nstatus: 已回答\nbook_ids: [b]\nrelations:\nstray\n---\n[[Ice]] [[book:b?pos=1]] [[book:b]]',
  )
  // The flag belongs to the document and not to its head, so it is set after the conversion.
  const text = serializeNativeTopicDoc({ ...native, noResearchNote: true })
  // The entry has no resolved links yet, so empty lists fill the two fields. The book counts 2,
  // since `book:b?pos=1` and `book:b` are different targets.
  expect({ ...pageEntryFromText('questions/a/Why.MD', text, 7), outLinks: [], danglingLinks: [] }).toEqual(
    testEntry('questions/a/Why.MD', {
      title: 'Why',
      status: '已回答',
      bookIds: ['b'],
      mtimeMs: 7,
      legacyRelations: true,
      noResearchNote: true,
      summary: 'Ice book:b?pos=1 book:b',
      linkNames: ['Ice', 'book:b?pos=1', 'book:b'],
      referenceBooks: new Map([['b', 2]]),
      parseWarnings: ['frontmatter 无法解析的行「stray」，已跳过'],
    }),
  )
})
