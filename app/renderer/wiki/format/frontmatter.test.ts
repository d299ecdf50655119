/*
 * Checks how a page's header is read and edited as text. The reading cases compare the whole
 * result, warnings included, and hold the application's topic against the one that the core tools
 * find. The editing cases run fixed edits over headers, pages without one and native documents,
 * and compare the complete text, so a stray change anywhere fails them.
 */
import { parentTopicsOf } from '@quillmere/core/tools/frontmatter.ts'
import { unwrapLinkName } from '@quillmere/core/wiki/linkedPages.ts'
import { describe, expect, test } from 'vitest'
import {
  dropFrontmatterKey,
  legacyRelations,
  pageHead,
  parseMarkdownPage,
  readPageMeta,
  setPageTopic,
  setQuestionBookIds,
  setQuestionStatus,
} from './frontmatter.ts'
import { emptyMeta, type PageMeta } from './pageMeta.ts'

/**
 * The blank line after the closing fence belongs to the body, which is why the reading cases
 * expect "\nBody\n".
 */
const page = (header: string) => `---\n${header}\n---\n\nBody\n`

describe('reading', () => {
  // Each case lists only the fields that differ from an empty meta; without a third element no
  // warning may appear. An empty `status:` is accepted silently, but an empty `book_ids:` warns.
  // Of a repeated key the last counts. Warnings about unreadable lines precede those about bad
  // values, even if the bad value stands between those lines, as in the last case.
  test.each<[string, Partial<PageMeta>, string[]?]>([
    ['status: "已回答" # done', { status: '已回答' }],
    ['status: done', {}, ['status 非法值「done」，按未解答处理']],
    ['status: [已回答]', {}, ['status 不是标量，按未解答处理']],
    ['status:\ncreated_at: 2026-08-30', { createdAt: '2026-08-30' }],
    ['topic: C# basics # a remark', { topic: 'C# basics' }],
    ['topic: "[[Light]]"', { topic: '[[Light]]' }],
    ['topic: [[Light]]', {}, ['topic 不是标量，已忽略']],
    ['topic: first\n# a remark\ntopic: last', { topic: 'last' }],
    ['book_ids: [a, "b", a, ]', { bookIds: ['a', 'b'] }],
    ["book_ids:\n- a\n\n  # a remark\n  - 'b'\n  -\n  - a\nbook_id: c", { bookIds: ['a', 'b'], bookId: 'c' }],
    ['book_ids: a', {}, ['book_ids 不是字符串数组，已忽略']],
    ['book_ids:', {}, ['book_ids 不是字符串数组，已忽略']],
    ['merged_from: Old', { mergedFrom: ['Old'] }],
    ['merged_from:\n  - Old # stays', { mergedFrom: ['Old # stays'] }],
    ['merged_from:\n  a: b', {}, ['merged_from 不是列表，已忽略']],
    ['relations:\n  parent:\n    - "[[Light]]"', { topic: '[[Light]]', legacyRelations: true }],
    ['topic: Ice\nrelations:\n  parent: Light', { topic: 'Ice', legacyRelations: true }],
    ['relations: none', { legacyRelations: true }],
    ['__proto__:\n  topic: Ice\nconstructor: x', {}],
    [
      'word\nstatus: x\n  indented: 1',
      {},
      [
        'frontmatter 无法解析的行「word」，已跳过',
        'frontmatter 无法解析的行「indented: 1」，已跳过',
        'status 非法值「x」，按未解答处理',
      ],
    ],
  ])('the header %j is read whole, or warns', (header, meta, warnings = []) => {
    expect(parseMarkdownPage(page(header))).toEqual({ meta: { ...emptyMeta(), ...meta }, body: '\nBody\n', warnings })
  })

  // The opening fence must be the very first line, apart from a byte order mark, while "..."
  // closes a header as well as "---". An unclosed header makes everything body, with a warning.
  test.each<[string, string | null, string, string[]?]>([
    ['\uFEFF--- \r\ntopic: Ice\r\n...\r\nBody', 'Ice', 'Body'],
    ['---\ntopic: Ice\n---', 'Ice', ''],
    ['\n---\ntopic: Ice\n---\n', null, '\n---\ntopic: Ice\n---\n'],
    ['\uFEFF---\ntopic: Ice\n', null, '---\ntopic: Ice\n', ['frontmatter 围栏未闭合，整篇按正文处理']],
    ['', null, ''],
  ])('only a header between two fences is read: %j', (text, topic, body, warnings = []) => {
    expect(parseMarkdownPage(text)).toEqual({ meta: { ...emptyMeta(), topic }, body, warnings })
    // The head has to hold whatever the body lacks, down to the byte order mark, so that joining
    // the two gives back the page.
    expect(pageHead(text) + body).toBe(text)
  })

  test.each<[string, string | undefined]>([
    ['---\ntopic: Lakes # mine\n---\n', 'Lakes'],
    ['---\ntopic: C# basics\n---\n', 'C# basics'],
    ['\uFEFF---\ntopic: "[[Lakes|the lakes]]"\n---\n', 'Lakes'],
    ['---\r\ntopic: Lakes\r\n---\r\nBody', 'Lakes'],
    ['--- \ntopic : Lakes\n---\t\n', 'Lakes'],
    ['---\ntopic: Lakes\n...\ntopic: Rivers\n---\n', 'Lakes'],
    ['---\ntopic: Rivers\ntopic: Lakes\n---', 'Lakes'],
    ['---\ntopic:\nrelations:\n  parent: Lakes # mine\n---\n', 'Lakes'],
    ['---\ntopic: [Lakes]\n---\n', undefined],
    ['---\n---\ntopic: Lakes\n---\n', undefined],
    ['---\ntopic: Lakes\n', undefined],
  ])('the application and the tools without it find the same topic in %j', (text, topic) => {
    // The stored topic may be a link, such as "[[Lakes|the lakes]]", so it is unwrapped to "Lakes"
    // before the comparison. A missing topic becomes undefined, like the first element of an empty
    // list.
    const { topic: written } = readPageMeta(text)
    expect([written ? unwrapLinkName(written) : undefined, parentTopicsOf(text)[0]]).toEqual([topic, topic])
  })

  test('the retired `relations` key is read, also when it is badly written', () => {
    expect(legacyRelations(page('topic: Ice'))).toBeNull()
    // A value on the key's own line and the items below it add up: `parent` yields A and B. The
    // stray item is dropped, and kinds that are absent or empty still come back as empty lists.
    expect(
      legacyRelations(page('relations:\n  - stray\n  parent: A\n    - B\n  related: [C, D]\n  children:')),
    ).toEqual({
      parent: ['A', 'B'],
      children: [],
      related: ['C', 'D'],
      depends_on: [],
      conflicts_with: [],
    })
  })

  // Commas split names only outside quotes and link brackets, so "[[B, c|b]]" stays one name. An
  // apostrophe inside or before a word opens no quote. A "#" within the list belongs to its name,
  // as in "A #1", but after the closing bracket it starts a remark.
  test.each([
    [`[A, "C #1, 2", 'D' ] # "mine", [x]`, ['A', 'C #1, 2', 'D']],
    [`[Bob's, Ann's, '90s, "]"]`, ["Bob's", "Ann's", "'90s", ']']],
    ['[[A]], [[B, c|b]]', ['[[A]]', '[[B, c|b]]']],
    ['["[[A]]", [[B]]]', ['[[A]]', '[[B]]']],
    ['[A #1, B] # mine', ['A #1', 'B']],
  ])('the names in %s are read whole', (names, related) => {
    expect(legacyRelations(page(`relations:\n  related: ${names}`))).toMatchObject({ related })
  })
})

describe('editing', () => {
  const edits = {
    status: (text: string) => setQuestionStatus(text, '已回答'),
    // The expected result is a and b: ids are trimmed, and the empty and the repeated one are left
    // out.
    books: (text: string) => setQuestionBookIds(text, [' a', 'b', '', 'a']),
    'no books': (text: string) => setQuestionBookIds(text, []),
    topic: (text: string) => setPageTopic(text, ' Ice '),
    drop: (text: string) => dropFrontmatterKey(text, 'old'),
  }

  // A key that exists is replaced where it stands, together with its value's lines and any later
  // duplicate. A new `status` or `book_ids` goes to the top of the header, a new `topic` to its
  // end. Setting the topic also removes the retired `parent`, and `relations` altogether if only
  // empty lists would remain. The indented `status` under `x` is not the page's own.
  test.each<[keyof typeof edits, string, string]>([
    ['status', '# mine\nstatus :  未解答 # why\nx:  1', '# mine\nstatus: 已回答\nx:  1'],
    ['status', 'x:\n  status: inner', 'status: 已回答\nx:\n  status: inner'],
    ['books', 'x: 1', 'book_ids:\n  - a\n  - b\nx: 1'],
    ['books', 'x: 1\nbook_ids:\n- c\n\n  - d\n\ny: 2\nbook_ids: [e]\n', 'x: 1\nbook_ids:\n  - a\n  - b\n\ny: 2'],
    ['no books', 'book_ids:\n  - c\n# mine', 'book_ids: []\n# mine'],
    ['topic', 'x: 1', 'x: 1\ntopic: Ice'],
    ['topic', 'topic:\n  - A\n\nx: 1', 'topic: Ice\nx: 1'],
    ['topic', 'relations:\n  parent:\n    - A\n  related: []\nx: 1', 'x: 1\ntopic: Ice'],
    ['topic', 'relations:\n  parent:\n  - A\n  related:\n    - B', 'relations:\n  related:\n    - B\ntopic: Ice'],
    ['drop', 'x: 1\nold:\n- a\n  b\n\ny: 2', 'x: 1\ny: 2'],
    ['drop', 'older: 1', 'older: 1'],
  ])('setting "%s" in the header %j keeps every other byte', (name, before, after) => {
    const asOnWindows = (text: string) => `\uFEFF${text.replaceAll('\n', '\r\n')}`
    expect(edits[name](page(before))).toBe(page(after))
    // The same edit on a page with a byte order mark and "\r\n" must keep both, also in the lines
    // it adds.
    expect(edits[name](asOnWindows(page(before)))).toBe(asOnWindows(page(after)))
  })

  // An unclosed fence counts as body, so the new header is put before it. Dropping a key never
  // makes a header.
  test.each<[keyof typeof edits, string, string]>([
    ['status', '\uFEFFA\r\n', '\uFEFF---\nstatus: 已回答\n---\n\nA\r\n'],
    ['no books', 'A\r\n', '---\r\nbook_ids: []\r\n---\r\n\r\nA\r\n'],
    ['topic', '---\nunclosed', '---\ntopic: Ice\n---\n\n---\nunclosed'],
    ['drop', '---\nold: 1\n', '---\nold: 1\n'],
  ])('setting "%s" in the page %j, which has no header, makes one if it must', (name, before, after) => {
    expect(edits[name](before)).toBe(after)
  })

  // Written bare, some of these would read back as something else: "Issue #1" would lose its end
  // as a remark, and "[2024]" would be taken for a list.
  test.each(['C#', 'Issue #1', '#1', '[2024]', '[[Light]]', '"Ice" ages', "'Tis ice", `"It's" ice`, 'a: b'])(
    'the topic %s reads back as it was written',
    (topic) => {
      expect(readPageMeta(setPageTopic('', topic)).topic).toBe(topic)
    },
  )

  test('a native document has its head edited, and keeps its other fields in their order', () => {
    const stored = (head: string) => ({
      format: 'quillmere-topic',
      version: 1,
      head,
      doc: { type: 'doc', content: [] },
      future: { field: true },
    })
    const text = JSON.stringify(stored('---\nx: 1\n---\n'))
    // The input is compact JSON, but an edited document is written with an indent of two and a
    // final line feed. The unknown field `future` has to survive this.
    expect(edits.topic(text)).toBe(`${JSON.stringify(stored('---\nx: 1\ntopic: Ice\n---\n'), null, 2)}\n`)
    // Without the key to drop, the text comes back as it was, still compact.
    expect(edits.drop(text)).toBe(text)
    // An unsupported version must throw; otherwise the edit might treat the JSON as markdown and
    // put a header before it.
    expect(() => edits.status(text.replace('"version":1', '"version":2'))).toThrow("file format isn't supported")
  })
})
