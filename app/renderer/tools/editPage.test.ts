// `edit_page` on a real folder: what each action writes, and that a refusal writes nothing.

import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { forgetLastTurn, forgetReadPages, noteUserSave } from '../wiki/pages/typedWords.ts'
import { useWikiIndexStore } from '../wiki/useWikiIndexStore.ts'
import { callTool, resetTools, type ToolSeed } from './testing/testTools.ts'

/**
 * Tests build a page as HEAD plus a body and compare the whole file, so this string must stay byte
 * for byte what the tool writes for a page of topic Sleep. startWith() also cuts HEAD.length
 * characters off to get at the body.
 */
const HEAD = '---\ntopic: Sleep\n---\n'
const MEMORY = '输出/Memory.md'
/**
 * The $& in the source would be expanded by String.replace with a string replacement, so the exact
 * comparisons fail if a module ever passes through one unescaped. The state is there to show that
 * an edit of the code keeps it.
 */
const CHART = '```quillmere-module {"version":1,"title":"Chart","format":"html","state":{"a":1}}\n<p>$&</p>\n```'
/**
 * This is how a read shows CHART. Callers quote it in old_text to match the module and repeat it
 * in new_text to keep it; its inner words and the code behind it cannot be matched.
 */
const PLACEHOLDER = '[quillmere-module m1: Chart (html, code omitted)]'
const QUOTED = '> ```quillmere-module {}\n> <p>quoted</p>\n> ```'
/**
 * The run "aaaa" tells the counting of matches: "aaa" fits once without overlaps, while "aa" fits
 * twice and is refused. The feed id belongs to no item that start() seeds, so edits of this page
 * pass only because the citation was there before.
 */
const BODY = `\nFirst aaaa. ^ab12\n\n${CHART}\n\nSee [[Dreams]] and [[feed:1234abcd]].\n`
/**
 * Block ids sit at the end of a one-line paragraph, of a two-line paragraph and of two list items,
 * the three places where a deletion has to decide whether the id goes too.
 */
const CITED = '\nOne. ^aa11\n\nTwo,\ntwo. ^bb22\n\n- a ^cc33\n- b ^dd44\n'
const REACT = 'export default () => <p>Hi</p>'
/**
 * Both ids begin with 12ab, so b_12ab is ambiguous, while b_12ab3 and b_12ab9 each find one book.
 * Only the first is listed in a topic, which leaves the second for the refusal about a source
 * without one.
 */
const BOOKS = [
  { id: '12ab34cd', title: 'Why We Rest' },
  { id: '12ab99ef', title: 'Unfiled' },
]

const fence = (json: string, source: string) => `\`\`\`quillmere-module ${json}\n${source}\n\`\`\``
const editPage = (args: Record<string, unknown>) => callTool('edit_page', args)
/**
 * The caller's arguments are spread last, so a case can name another page, or replace a default by
 * undefined to leave it out.
 */
const edit = (args: Record<string, unknown>) => editPage({ action: 'edit', title: 'Memory', ...args })
const create = (args: Record<string, unknown>) =>
  editPage({ action: 'create', kind: '总结', topic: 'Sleep', title: 'New', body: 'Text.', ...args })

/**
 * Seeds a small wiki whose parts refer to each other: the topic lists the first book, Dreams links
 * to Memory, and two feed items share the prefix 77777777 so that their short id is ambiguous. The
 * given files are spread last, so a test that passes the MEMORY key replaces the default page
 * instead of adding one.
 */
function start(files: ToolSeed['files'] = {}, language: ToolSeed['language'] = 'en') {
  return resetTools({
    language,
    feeds: [{ id: 'feed' }],
    items: [{ id: '3f9a1c2e-ebb' }, { id: '77777777-1' }, { id: '77777777-2' }],
    books: BOOKS,
    files: {
      'questions/Sleep.md': '---\nbook_ids:\n  - 12ab34cd\n---\n',
      'concepts/Dreams.md': `${HEAD}\nThey need [[Memory]].\n`,
      'excerpts/Quotes.md': '---\nbook_id: 12ab34cd\n---\n\nA quote.\n',
      [MEMORY]: HEAD + BODY,
      ...files,
    },
  })
}

describe('create', () => {
  test('the first summary of a wiki is written whole, with its sources, and committed', async () => {
    const wiki = await start()
    // Without the folder, the tool has to make it before it can write the page.
    wiki.remove('输出')
    // The heading equals the title apart from its case, so it is dropped as a repetition. The
    // dollar signs and {title} must come out as typed, which fails if the body is run through a
    // replacement pattern or a message template.
    const receipt = await create({ books: ['b_12AB3'], body: '# new\n\nDreams cost $$1$$ and $& {title}.' })
    expect(receipt).toEqual({
      action: 'create',
      page: 'New',
      kind: 'Summary',
      path: '输出/New.md',
      frontmatter: HEAD,
      committed: true,
      warnings: [expect.stringContaining('without linking them: Dreams.')],
      note: expect.stringMatching(/^Created Summary page "New".*Removed the level-1 heading/),
    })
    const text = `${HEAD}\n[[book:12ab34cd]]\n\nDreams cost $$1$$ and $& {title}.\n`
    expect([wiki.read('输出/New.md'), wiki.git('show', 'HEAD:输出/New.md').trim()]).toEqual([text, text.trim()])
    // A new page must go through wiki_create_file, which leaves an existing file alone; the plain
    // write command would replace a file that had appeared in the meantime.
    expect(wiki.calls.filter(({ command }) => command === 'wiki_write_file')).toEqual([])
  })

  test('a concept may have the longest title and cite by short ids, and the receipt names a similar one', async () => {
    const wiki = await start({}, 'zh')
    // 6 letters and 74 characters make 80, the longest title allowed; the list of refusals has one
    // of 81.
    const title = `Dreams${'梦'.repeat(74)}`
    // The link to the page's own title must pass although the page does not exist yet. The pipe
    // before the label is escaped because it stands in a table cell, and the escape has to survive
    // when b_12ab9 becomes 12ab99ef.
    const body = `| [[ book:b_12ab9\\|它]] |\n\n[[${title}]]`
    const receipt = await create({ kind: ' Concept Page ', title, books: ['why we'], body })
    expect(receipt).toMatchObject({
      kind: '概念',
      warnings: [expect.stringContaining('相近的概念：Dreams。'), expect.anything()],
    })
    expect(wiki.read(`concepts/${title}.md`)).toContain(
      `topic: Sleep\n---\n\n[[book:12ab34cd]]\n\n| [[ book:12ab99ef\\|它]] |\n\n[[${title}]]\n`,
    )
  })

  test("a summary of a source, which is a retired kind, becomes one of that source's topic", async () => {
    const wiki = await start()
    // Neither title nor topic is given: the title is taken from the book that b_12ab34 finds, and
    // the topic is the one whose book_ids hold that book.
    const receipt = await editPage({ action: 'create', kind: '总结页', book: 'b_12ab34', body: 'Text.' })
    expect(receipt).toMatchObject({ kind: 'Summary', note: expect.stringMatching(/^Summary pages have been merged/) })
    expect(wiki.read('输出/Why We Rest.md')).toBe(`${HEAD}\n[[book:12ab34cd]]\n\nText.\n`)
  })

  test('a file that appears at the last moment is left alone, and the page keeps its heading under another name', async () => {
    const wiki = await start()
    // The hook runs after the tool has looked for namesakes but before the file is made. It
    // removes itself first, so the second attempt, under "New 2", meets no further obstacle.
    const stop = wiki.before('wiki_create_file', () => {
      stop()
      wiki.write('输出/New.md', 'Mine.\n')
    })
    // This adds text once the page exists and is being read back. "Theirs." must still be there at
    // the end, so the tool may not answer the difference by writing its own text again.
    const stopWriting = wiki.before('wiki_read_file', ({ rel = '' }) => {
      if (rel !== '输出/New 2.md') return
      stopWriting()
      wiki.write(rel, `${wiki.read(rel)}Theirs.\n`)
    })
    // The heading "# New" would be dropped on a page named New, but here the page ends up as "New
    // 2", so the heading says something the title does not and is demoted to level 2.
    expect(await create({ body: '# New\n\nText.' })).toMatchObject({
      page: 'New 2',
      note: expect.stringContaining('Demoted'),
    })
    expect([wiki.read('输出/New.md'), wiki.read('输出/New 2.md')]).toEqual([
      'Mine.\n',
      `${HEAD}\n## New\n\nText.\nTheirs.\n`,
    ])
  })
})

describe('edit', () => {
  // Each row holds the arguments, the body expected after the edit and a part of the note. The
  // first expected body uses a replacer function because a plain string "$& $1 $$" would be
  // expanded by the test itself. In the last row the id ^ab12 moves to another paragraph, which is
  // accepted since it is still on the page, and the short form of the placeholder brings the whole
  // module back.
  test.each<[string, Record<string, unknown>, string, string]>([
    ['literally', { old_text: ' First\n', new_text: '$& $1 $$' }, BODY.replace('First', () => '$& $1 $$'), 'Replaced'],
    ['without overlaps', { oldText: 'aaa', newText: 'b' }, BODY.replace('aaa', 'b'), 'Replaced'],
    ['by deleting', { old_text: 'First' }, BODY.replace('First', ''), 'Replaced'],
    ['a module away', { old_text: PLACEHOLDER, new_text: '' }, BODY.replace(`${CHART}\n`, ''), 'module(s): "Chart". '],
    ['at the end', { position: ' End ', new_text: 'More.' }, `${BODY}\nMore.\n`, 'left untouched.'],
    [
      'the whole body',
      { rewrite: 'true', new_text: '# Other\n\n[quillmere-module m1]\n\nMoved. ^ab12' },
      `\n## Other\n\n${CHART}\n\nMoved. ^ab12\n`,
      'Demoted',
    ],
  ])('an edit changes %s', async (_name, args, body, note) => {
    const wiki = await start()
    expect(await edit(args)).toMatchObject({ action: 'edit', path: MEMORY, note: expect.stringContaining(note) })
    expect(wiki.read(MEMORY)).toBe(HEAD + body)
    // An empty status means that the file on disk equals the committed one, so the edit was
    // committed and nothing was written after that.
    expect(wiki.git('status', '--porcelain', MEMORY)).toBe('')
  })

  test('older names of actions and parameters still work, and the receipt names the new ones', async () => {
    const wiki = await start()
    // The meaning of title depends on the call. With edit_module, page names the page and title is
    // the module's new title, so Chart becomes Graph. In the last call both are given to a plain
    // edit, and title wins: the full stop of "Back." changes in Dreams, and nothing counts as
    // renamed.
    const receipts = [
      await editPage({ action: 'Append', page: 'Memory', body: 'More.' }),
      await editPage({ action: 'edit_module', page: 'Memory', title: 'Graph', module: '1' }),
      await editPage({ action: 'replace', title: 'Dreams', body: 'Gone.' }),
      await editPage({ action: 'edit', page: 'Dreams', old_text: 'Gone', new_text: 'Back' }),
      await editPage({ action: 'edit', page: 'Memory', title: 'Dreams', old_text: '.', new_text: '!' }),
    ]
    expect(receipts.map((receipt) => 'renamed' in receipt)).toEqual([true, true, true, true, false])
    expect(wiki.read(MEMORY)).toBe(`${HEAD}${BODY.replace('Chart', 'Graph')}\nMore.\n`)
    expect(wiki.read('concepts/Dreams.md')).toBe(`${HEAD}\nBack!\n`)
  })

  test('a page from elsewhere keeps its byte-order mark, header and line ends, and its ids and modules are protected', async () => {
    const crlf = (text: string) => text.replaceAll('\n', '\r\n')
    // The header starts with a byte-order mark, holds a comment line and closes with three dots
    // instead of dashes. It must be recognised as a header and come back unchanged, not rebuilt
    // from its parsed fields.
    const head = crlf('\uFEFF---\n# mine\ntopic: Sleep\n...\n')
    const long = '字'.repeat(70_000)
    const wiki = await start({ [MEMORY]: head + crlf(`${BODY}\n---\n\n${long}\n`) })
    // Each of these two rewrites keeps one protected thing and drops the other: the first loses
    // the module, the second the block id.
    await expect(edit({ rewrite: true, new_text: 'Only. ^ab12' })).rejects.toThrow('"Chart" (m1)')
    await expect(edit({ rewrite: true, new_text: PLACEHOLDER })).rejects.toThrow('block id(s): ^ab12.')
    // The caller's text has bare line feeds while the page has CRLF, so matching has to bridge the
    // two, and the inserted lines must take on the page's line ends.
    await edit({ old_text: `^ab12\n\n${PLACEHOLDER}`, new_text: `^ab12\n\nNew.\n\n${PLACEHOLDER}` })
    await edit({ module: 'm1', code: '<p>\n</p>' })
    await edit({ position: 'end', new_text: 'One.\n\nTwo.' })
    await edit({ old_text: 'One.\n', new_text: 'First.\n' })
    const chart = CHART.replace('$&', '\n')
    const body = `\nFirst aaaa. ^ab12\n\nNew.\n\n${chart}\n\nSee [[Dreams]] and [[feed:1234abcd]].\n\n---\n\n${long}\n\nFirst.\n\nTwo.\n`
    expect(wiki.read(MEMORY)).toBe(head + crlf(body))
    // With the module and the block id both present the rewrite passes, although it drops all
    // other text, including the links. Header, byte-order mark and CRLF stay.
    await edit({ rewrite: true, new_text: `${PLACEHOLDER}\n\nOnly. ^ab12` })
    expect(wiki.read(MEMORY)).toBe(head + crlf(`\n${chart}\n\nOnly. ^ab12\n`))
  })

  test('a passage at the end leaves mixed line ends as they are', async () => {
    // With both kinds of line end on the page, the existing ones must not be unified: the CRLF
    // after "One." stays. Only the end of the page, where the passage is joined on, gets line
    // feeds.
    const mixed = `${HEAD}\nOne.\r\nTwo.\nThree.\r\n`
    const wiki = await start({ [MEMORY]: mixed })
    await edit({ position: 'end', new_text: 'Four.' })
    expect(wiki.read(MEMORY)).toBe(`${mixed.trimEnd()}\n\nFour.\n`)
  })

  // A block id is removed when its paragraph or list item has no words left. In the last row only
  // the second line of "Two,\ntwo." goes, so "Two," remains and ^bb22 stays with it, because links
  // to that id still have a target.
  test.each([
    ['One.', 'One. ^aa11\n', ''],
    ['One.\n\nTwo,\ntwo.', 'One. ^aa11\n\nTwo,\ntwo. ^bb22\n', ''],
    ['- b', '- b ^dd44\n', ''],
    ['two.', 'two. ^bb22', ' ^bb22'],
  ])('a block id goes with its paragraph, and stays while words are left: %j is deleted', async (text, from, to) => {
    const wiki = await start({ [MEMORY]: HEAD + CITED })
    await edit({ old_text: text })
    expect(wiki.read(MEMORY)).toBe(HEAD + CITED.replace(from, to))
  })

  test('a passage is replaced as a normal read shows it, and its paragraphs keep their block ids', async () => {
    const wiki = await start({ [MEMORY]: HEAD + CITED })
    // The text of a normal read leaves the block ids out, so using it as old_text shows that
    // matching looks past them and that the ids are put back behind the right paragraphs.
    const { text } = await callTool('browse_topics', { action: 'read', title: 'Memory' })
    await edit({ old_text: text, new_text: String(text).replace('two.', 'two.\n\nNew.').replace('- b', '- c') })
    expect(wiki.read(MEMORY)).toBe(HEAD + CITED.replace('^bb22', '^bb22\n\nNew.').replace('- b', '- c'))
    // The passage spans the end of the first paragraph, so ^aa11 lies inside it. Since "One."
    // becomes "1.", the tool does not guess where the id belongs and wants it named in new_text,
    // as the next call does.
    await expect(edit({ old_text: 'One.\n\nTwo,', new_text: '1.\n\n2,' })).rejects.toThrow('block id(s): ^aa11.')
    await edit({ old_text: 'One.\n\nTwo,', new_text: '1. ^aa11\n\n2,' })
    expect(wiki.read(MEMORY)).toContain('\n1. ^aa11\n\n2,\ntwo. ^bb22\n\nNew.\n')
  })

  test('a feed item is cited by its short id, also with a label, and a place in a source by the link of an excerpt', async () => {
    // A position in a book is accepted only if it already occurs in the wiki. The excerpt below
    // supplies this one, and the link in the edit differs from it just by the short book id.
    const place = (id: string) => `[[book:${id}?pos=epubcfi(%2F6%2F4)]]`
    const wiki = await start({
      'excerpts/Rest.md': `---\nbook_id: 12ab34cd\n---\n\nSleep. ${place('12ab34cd')} ^a1b2\n`,
    })
    await edit({ position: 'end', new_text: `So it is [[feed: 3F9A1C2E]]. ${place('b_12ab34')}` })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}${BODY}\nSo it is [[feed:3f9a1c2e-ebb]]. ${place('12ab34cd')}\n`)
    // In a table cell a label needs an escaped pipe. The tool turns "[[feed:id\\|The News]]" into
    // the label as plain text followed by the bare citation, so the row keeps its single column.
    const cell = (citation: string) => `| a |\n|---|\n| ${citation} |`
    await create({ body: cell('[[feed:3f9a1c2e\\|The News]]') })
    expect(wiki.read('输出/New.md')).toContain(cell('The News [[feed:3f9a1c2e-ebb]]'))
  })

  test('a remark between two rules is no header, except at the beginning of the page', async () => {
    const remark = '---\nNote: not checked yet.\n---'
    const wiki = await start({ [MEMORY]: `${HEAD}\nFirst.\n\nSecond.\n` })
    // The remark looks like a header, with a key and a value between rules, but here it lands in
    // the middle of the page, where it is ordinary text. The same lines at the start of the body
    // are refused below.
    await edit({ old_text: 'Second.', new_text: `${remark}\n\nSecond.` })
    await edit({ position: 'end', new_text: remark })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}\nFirst.\n\n${remark}\n\nSecond.\n\n${remark}\n`)
    await expect(edit({ rewrite: true, new_text: remark })).rejects.toThrow('frontmatter block')
    // A header in the body that the user wrote does not stand in the way of other changes.
    wiki.write(MEMORY, `${HEAD}\n${remark}\n\nFirst.\n`)
    // The body now begins with such a block before the edit, and the edit does not add it, so the
    // check must compare with the old page and not judge the new text alone.
    await edit({ old_text: 'First.', new_text: 'Second.' })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}\n${remark}\n\nSecond.\n`)
  })

  test('text between two rules does not become the header of a page that has none', async () => {
    const wiki = await start({ [MEMORY]: 'Old\n\nRest.\n' })
    await edit({ old_text: 'Old', new_text: '---\nplain words\n---' })
    // The page has no header of its own, so a rule on its very first line would open one. The
    // blank line in front prevents that, and the words stay part of the body.
    expect(wiki.read(MEMORY)).toBe('\n---\nplain words\n---\n\nRest.\n')
  })

  test('a pasted picture is read as a short placeholder, and stays in the page as long as its placeholder does', async () => {
    // The picture's data is over 700,000 characters long. Reading it as it is would fill many
    // reads, so has_more being false shows that its length does not count.
    const picture = `data:image/png;base64,${'iVBOR+/'.repeat(100_000)}==`
    const wiki = await start({ [MEMORY]: `${HEAD}\nBefore.\n\n![Owl](${picture})\n` })
    const read = await callTool('browse_topics', { action: 'read', title: 'Memory' })
    expect(read).toMatchObject({ text: 'Before.\n\n![Owl](quillmere-picture:p1)', has_more: false })
    // Neither the encoded data nor the wording of the placeholder is text of the page, so a search
    // must not find the page by either.
    for (const query of ['iVBOR', 'picture'])
      expect(await callTool('browse_topics', { action: 'search', query })).toMatchObject({ count: 0 })

    await expect(edit({ rewrite: true, new_text: 'Only.' })).rejects.toThrow('1 picture(s): quillmere-picture:p1.')
    // The placeholder counts as one unit: its inside cannot be matched, a number that the page
    // lacks is refused, and a new page has no picture that a placeholder could stand for.
    await expect(edit({ old_text: 'picture', new_text: 'photo' })).rejects.toThrow('was not found')
    await expect(edit({ old_text: 'Before', new_text: '![](quillmere-picture:p2)' })).rejects.toThrow('no picture')
    await expect(create({ body: '![Owl](quillmere-picture:p1)' })).rejects.toThrow('no picture of this page')
    // The passage ends just before the placeholder, so the alt text changes while the picture
    // stays. To remove the picture, the call further down quotes its placeholder in old_text.
    await edit({ old_text: 'Before.\n\n![Owl]', new_text: '![Bird]' })
    await edit({ rewrite: true, new_text: '![Bird](quillmere-picture:p1)\n\nAfter.' })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}\n![Bird](${picture})\n\nAfter.\n`)
    await edit({ old_text: '![Bird](quillmere-picture:p1)\n\n', new_text: '' })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}\n\nAfter.\n`)
  })

  test('an edit of a module changes nothing else, keeps its indentation and its other source, and compiles it', async () => {
    // Indents each line that is not empty by two spaces, so the module belongs to a list item. The
    // trailing spaces after "after" show whether the rest of the page is copied or formatted anew.
    const listed = (text: string) => `${HEAD}- item\n\n${text.replace(/^(?=.)/gm, '  ')}\n\n* after  \n`
    const wiki = await start({ [MEMORY]: listed(CHART) })
    // The values are loosely written on purpose of the check: "M01" must find m1, "React" must
    // become react and the string "50" the number 50.
    const receipt = await edit({ module: 'M01', module_format: 'React', code: `\n${REACT}`, width: '50' })
    expect(receipt).toMatchObject({
      note: expect.stringMatching(
        /^Changed module m1 "Chart" in "Memory" \(format set to react; code; width set to 50%\).*were kept/,
      ),
      warnings: [expect.stringContaining('Module "Chart" doesn\'t use EditableText')],
    })
    // A change of format does not throw the old source away. The HTML moves into the "html" field
    // of the first line while the React code becomes the content of the fence; switching back
    // below swaps them, with React now under "code". There "width" is followed directly by "code",
    // which proves that reset_state removed the state.
    const json = '{"version":1,"title":"Chart","format":"react","width":50,"state":{"a":1},"html":"<p>$&</p>"}'
    expect(wiki.read(MEMORY)).toBe(listed(fence(json, `\n${REACT}`)))
    await edit({ module: 'm1', module_format: 'html', reset_state: true })
    expect(wiki.read(MEMORY)).toMatch(/"format":"html","width":50,"code":".*"}\n {2}<p>\$&<\/p>\n/)
  })
})

describe('delete', () => {
  test('one page is deleted, and the receipt names the pages that linked to it', async () => {
    const wiki = await start()
    // A list with one title gives the receipt of a single page and not a table of results. The
    // title is matched regardless of case, and the receipt uses the page's own spelling.
    expect(await editPage({ action: 'delete', titles: ['memory'] })).toEqual({
      action: 'delete',
      page: 'Memory',
      kind: 'Summary',
      path: MEMORY,
      committed: true,
      affected_pages: ['Dreams'],
      note: expect.stringContaining('links to it in 1 page(s) are now dangling: Dreams.'),
    })
    expect(wiki.exists(MEMORY)).toBe(false)
  })

  test('each of several pages to delete has its own outcome', async () => {
    await start({ 'entities/Owl.md': 'Has [[Dreams]].\n' })
    // Together with the title argument, Memory is named three times in different spellings, yet it
    // yields one row, so the total is 4. A path that cannot be deleted comes back in its row as
    // the caller wrote it.
    const titles = ['Memory', 'MEMORY', './digests/2024-05-01.md', 'Sleep', 'Dreams']
    // A failed row does not stop those after it. Dreams linked to Memory but is deleted by the
    // same call, so it shows up in the row of Memory and is missing from the overall
    // affected_pages, which holds only pages that still exist.
    expect(await editPage({ action: 'delete', title: 'Memory', titles })).toEqual({
      action: 'delete',
      results: [
        { title: 'Memory', kind: 'Summary', status: 'deleted', affected_pages: ['Dreams'] },
        { title: titles[2], status: 'failed', reason: expect.stringMatching(/^A briefing .*whole briefing\)\.$/) },
        { title: 'Sleep', status: 'failed', reason: expect.stringContaining('is a topic') },
        { title: 'Dreams', kind: 'Concept', status: 'deleted', affected_pages: ['Owl'] },
      ],
      summary: 'Of 4: 2 deleted, 2 failed.',
      committed: true,
      affected_pages: ['Owl'],
      note: expect.stringMatching(/dangling: Owl\..*history\. Handle rows marked failed/),
    })
  })

  test('namesakes are told apart by kind or by path', async () => {
    const wiki = await start({
      'entities/Memory.md': 'A film.\n',
      'concepts/Memory.md': 'A faculty.\n',
      'concepts/Memory palace.md': 'A method.\n',
    })
    await expect(editPage({ action: 'delete', title: 'Memory' })).rejects.toThrow('call again with kind')
    await editPage({ action: 'delete', title: 'Memory', kind: '实体' })
    // A path names exactly one file, so it outweighs a kind that contradicts it: the concept goes
    // and the summary stays.
    await editPage({ action: 'delete', title: 'concepts/Memory.md', kind: '总结' })
    const similar = 'No Concept named "Memory". Similar names: Memory (Summary), Memory palace (Concept)'
    // With the concept gone, neither the summary of that name nor the concept whose name merely
    // begins alike may be taken instead. Both are offered as similar names.
    await expect(editPage({ action: 'delete', title: 'Memory', kind: '概念' })).rejects.toThrow(similar)
    expect(wiki.files().filter((rel) => rel.includes('Memory'))).toEqual(['concepts/Memory palace.md', MEMORY])
  })
})

describe('a rewrite of a page in which the user types', () => {
  const rewrite = (new_text: string) => edit({ rewrite: true, new_text })
  const read = (args = {}) => callTool('browse_topics', { action: 'read', title: 'Memory', ...args })
  async function startWith(text: string) {
    // What has been read is remembered outside the wiki folder and would otherwise carry over from
    // an earlier test, or from an earlier startWith() in the same test.
    forgetReadPages()
    const wiki = await start({ [MEMORY]: `${HEAD}\n${text}\n` })
    const replace = (old: string, now: string) => wiki.write(MEMORY, wiki.read(MEMORY).replace(old, now))
    // Changes the file and reports it as the user's save, with the text before and after, from
    // which the typed words are worked out. replace() alone changes the file without such a
    // report, so its change does not count as typed.
    function type(old: string, now: string): void {
      const before = wiki.read(MEMORY)
      replace(old, now)
      noteUserSave(wiki.root, MEMORY, { before, after: wiki.read(MEMORY) })
    }
    return { replace, type, body: () => wiki.read(MEMORY).slice(HEAD.length).trim() }
  }

  test('it keeps the words that its caller has not read, or is refused until the page is read again', async () => {
    const { type, body } = await startWith('One.\n\nTwo.')
    type('Two.', 'Two.\n\nMine.')
    await expect(rewrite('Anew.')).rejects.toThrow('Read it again with browse_topics(action="read", title="Memory")')
    // Five characters cover just "One." and its line break. This counts as a new reading, so the
    // rewrite is allowed, but "Mine." was not shown and is therefore kept after the new text.
    await read({ max_chars: 5 })
    await rewrite('One.\n\nTwo, changed.')
    expect(body()).toBe('One.\n\nTwo, changed.\n\nMine.')
    await read()
    type('Mine.', 'Mine.\n\nLater.')
    // The tool's own append between two saves must not make the user's words count as read.
    // "Later." was typed before it and altered after it, and the rewrite keeps the final form at
    // its place, between "Mine." and "Appended."
    await edit({ position: 'end', new_text: 'Appended.' })
    type('Later.', 'Later, typed.')
    await rewrite('One and two.\n\nMine.\n\nAppended.')
    expect(body()).toBe('One and two.\n\nMine.\n\nLater, typed.\n\nAppended.')
    // A second rewrite without a new read still keeps the typed paragraph: merging it into the
    // page once does not mean that the caller has seen it.
    await rewrite('Short.\n\nMine.\n\nAppended.')
    expect(body()).toBe('Short.\n\nMine.\n\nLater, typed.\n\nAppended.')

    await read()
    // Deleting and creating the page anew ends the protection. Words typed into the old page must
    // not reappear when the new one is rewritten.
    await editPage({ action: 'delete', title: 'Memory' })
    await create({ title: 'Memory' })
    await rewrite('Replaced.')
    expect(body()).toBe('Replaced.')
    forgetReadPages()
    type('Replaced.', 'Mine, whole.')
    // Quoting the typed words in old_text proves that the caller knows them, so this edit may
    // replace them without a read.
    await edit({ old_text: 'Mine, whole.', new_text: 'Yours.' })
    expect(body()).toBe('Yours.')
  })

  test('the page is deleted only when the words that were typed since its reading are read too, but in a new turn at once', async () => {
    const remove = () => editPage({ action: 'delete', title: 'Memory' })
    const merged = await startWith('One.')
    await read()
    forgetReadPages() // the user adds a message
    merged.type('One.', 'One. Mine.')
    await expect(remove()).rejects.toThrow('Read it again')
    expect(merged.body()).toBe('One. Mine.')
    await read()
    await remove()

    const takenBack = await startWith('One.')
    await read()
    // The words are typed and taken back, so the page again equals what was read and nothing
    // unread would be lost.
    takenBack.type('One.', 'One. Mine.')
    takenBack.type('One. Mine.', 'One.')
    await remove()

    const unwanted = await startWith('One.')
    await read()
    unwanted.type('One.', 'One. Mine.')
    // The words were typed before the new turn, so a deletion asked for in it goes ahead even
    // after a partial read. In the first case they were typed after the message, and the deletion
    // had to wait for a read.
    forgetLastTurn()
    await read({ max_chars: 5 })
    await remove()
  })

  test('a link beside the typed words keeps the new name of a page that was renamed meanwhile', async () => {
    const { replace, type, body } = await startWith('It belongs to [[Dreams]] as all know.\n\nLast.\n\nEnd.')
    await read()
    type('know.', 'know. Mine.')
    // The typed words were recorded while the line still had [[Dreams]]. Putting that old line
    // back would revive the old name, so the merge has to take the link from the present page.
    replace('Dreams', 'Sleep')
    type('Last.', 'Last. Mine too.')
    await rewrite('It belongs to [[Sleep]].\n\nLast.\n\nThe end.')
    // The typed words bring their surroundings with them: "as all know." stays although the
    // rewrite left it out, since "Mine." follows it in the same sentence line. "End." has no typed
    // words near it and is replaced.
    expect(body()).toBe('It belongs to [[Sleep]] as all know. Mine.\n\nLast. Mine too.\n\nThe end.')
  })

  test('a rewrite that changes nothing beside the typed words is refused until the page is read again', async () => {
    const { type, body } = await startWith('The lake is cold.')
    await read()
    type('cold.', 'cold. The heron stands still.')
    // The translation shares no text with the page, so there is no place to which the typed
    // sentence could be attached. Guessing one would mix two languages, so the call is refused,
    // and a fresh read lifts the refusal.
    await expect(rewrite('Der See ist kalt.')).rejects.toThrow('Read it again')
    expect(body()).toBe('The lake is cold. The heron stands still.')
    await read()
    await rewrite('Der See ist kalt. Der Reiher steht still.')
    expect(body()).toBe('Der See ist kalt. Der Reiher steht still.')
  })
})

test('a refused call says why and changes nothing', async () => {
  const wiki = await start({
    '输出/Quoted.md': `${QUOTED}\n\n${fence('{"html":""}', '')}\n`,
    '输出/Stale.md': 'Was [[Gone]].\n',
    '输出/Unfiled thoughts.md': 'Text.\n',
  })
  const remove = (args: Record<string, unknown>) => editPage({ action: 'delete', ...args })
  const append = (args: Record<string, unknown>) => edit({ position: 'end', new_text: 'More.', ...args })
  const rewrite = (args: Record<string, unknown>) => edit({ rewrite: true, new_text: 'Only.', ...args })
  const noMatch = 'Similar names: Memory (Summary)'
  // Each row is a call, its arguments and a part of the expected message. "constructor" exists on
  // each plain object, so a careless lookup of actions or kinds would find it. "Memory and sport"
  // merely begins with a page's name and must bring a suggestion, not a match. "~~~" before
  // "First" would open a fence that swallows the module further down. "[[Other]]" stands between
  // two code spans and so is still a link.
  const refusals: [typeof edit, Record<string, unknown>, string][] = [
    [editPage, { action: 'SET_META' }, 'set_meta has been retired'],
    [editPage, { action: 'constructor' }, 'Unrecognized edit_page action'],
    [create, { kind: 'constructor' }, 'Writable kinds: Summary / Concept / Entity / "速递"'],
    [create, { kind: '摘录页' }, 'Excerpts are read-only: the user made them'],
    [create, { kind: 'Topics' }, 'A topic has no body'],
    [create, { kind: 'source', topic: '', book: 'Unfiled' }, '"Unfiled" is not in any topic yet'],
    [create, { topic: undefined }, 'Missing the topic argument'],
    [create, { topic: 'Xyz' }, 'No topic named "Xyz"'],
    [create, { title: '../New' }, 'Invalid title'],
    [create, { title: 'Two\nlines' }, 'Invalid title'],
    [create, { title: '梦'.repeat(81) }, 'at most 80 characters'],
    [create, { title: 'Claude' }, 'is reserved'],
    [create, { title: 'To-do list' }, "it is on the app's Overview"],
    [edit, { title: '待办.md', position: 'end', new_text: '- [ ] Ice' }, "it is on the app's Overview"],
    [create, { body: '[[feed:0000abcd]]' }, 'is not the short ID of any feed item'],
    [append, { new_text: '[[feed:77777777]]' }, 'is not the short ID of any feed item'],
    [append, { new_text: '[[book:b_12ab34?pos=1234]]' }, 'positions cannot be made up'],
    [create, { title: 'DREAMS' }, 'a Concept page named "Dreams"'],
    [create, { title: 'DREAMS', kind: '概念' }, 'No implicit merging'],
    [remove, { title: 'why we rest' }, '"why we rest" is a source and not a page'],
    [remove, { title: 'Unfiled' }, '"Unfiled" is a source and not a page'],
    [edit, { old_text: 'First', new_text: '---\ntopic: X\n---\nFirst' }, 'frontmatter block'],
    [create, { books: ['b_12ab'] }, 'matches several sources'],
    [create, { body: '[[book:b_ff]]' }, 'No source with short ID "b_ff"'],
    [create, { body: ':::excerpt{src=book:nonsense}' }, 'cites "book:nonsense"'],
    [create, { body: '\n\n---\ntopic: X\n---\nText' }, 'frontmatter block'],
    [create, { body: '[[Dream|it]] [[Other]]' }, 'does not exist, "Dream"; similar titles: Dreams.'],
    [create, { body: PLACEHOLDER }, 'The body of create cannot contain module placeholders (m1)'],
    [create, { body: QUOTED }, 'is not closed, or is inside a quote'],
    [create, { body: fence('{oops', '') }, 'malformed: "```quillmere-module {oops"'],
    [create, { body: fence('{"colour":1,"width":1}', '') }, 'of module has unknown fields: colour.'],
    [create, { body: fence('{"format":"react","title":"$&"}', '<p') }, 'Module "$&" failed the compile check'],
    [edit, {}, 'Missing the old_text argument'],
    [edit, { rewrite: 'yes', new_text: 'Only.' }, 'Missing the old_text argument'],
    [edit, { position: 'Start' }, 'Unrecognized position "start"'],
    [edit, { module: 'm1', old_text: '' }, 'but got module / old_text:'],
    [edit, { old_text: 'First', new_text: 2024 }, 'Missing the new_text argument'],
    [edit, { old_text: 'First', body: 'Second' }, 'Missing the new_text argument'],
    [edit, { old_text: 'First', new_string: 'Second' }, 'Missing the new_text argument'],
    [edit, { old_text: 'aa' }, 'matches 2 times'],
    [edit, { old_text: '<p>' }, 'was not found'],
    [edit, { old_text: 'Chart', new_text: 'Graph' }, 'was not found'],
    [edit, { old_text: 'code omitted)]\n\nSee' }, 'was not found'],
    [edit, { old_text: 'aaaa. ^ab12' }, 'drops 1 end-of-line block id(s)'],
    [edit, { old_text: 'First', new_text: '~~~\nFirst' }, 'drops 1 custom module(s)'],
    [create, { body: '[[dreams]]' }, 'does not exist, "dreams"; similar titles: Dreams.'],
    [create, { body: '[it](concepts/Dream.md)' }, 'does not exist, "concepts/Dream.md"'],
    [create, { body: 'Set `$A`, [[Other]] and `$B`.' }, 'does not exist, "Other"'],
    [edit, { title: 'Stale', old_text: 'Was', new_text: '[[Lost]]' }, 'does not exist, "Lost"'],
    [edit, { title: 'Quotes', old_text: 'A' }, 'is an excerpt and read-only'],
    [edit, { kind: 'excerpt', old_text: 'A' }, 'kind narrows same-named pages'],
    [edit, { kind: 'Daily Digest' }, 'A briefing is generated'],
    [edit, { module: 'm0' }, 'has no module "m0". Modules on this page: m1 "Chart". Pass'],
    [edit, { module: 'm1' }, 'needs at least one change'],
    [edit, { module: 'm1', width: 'wide' }, 'Module "Chart" has an invalid width'],
    [edit, { module: 'm1', module_format: 'react' }, 'no component to show'],
    [edit, { title: 'Quoted', module: 'm1', width: 50 }, 'is malformed and cannot be edited'],
    [append, { new_text: PLACEHOLDER }, 'The body of append cannot'],
    [append, { title: '../elsewhere/Memory.md' }, noMatch],
    [append, { title: '/elsewhere/Memory.md' }, noMatch],
    [append, { title: 'Memory and sport', new_text: 'More.' }, noMatch],
    [edit, { title: 'Memory and sport', old_text: 'First' }, noMatch],
    [create, { topic: 'Sleep and sport' }, 'Similar names: Sleep'],
    [create, { books: ['Why We Rest and Play'] }, 'Similar names: Why We Rest'],
    [rewrite, { title: 'Memory and sport' }, noMatch],
    [rewrite, { title: 'Quoted', new_text: '[quillmere-module m1]' }, 'drops 1 custom module(s)'],
    [remove, { title: 'Memory and sport' }, noMatch],
    [remove, { title: 'concepts/Memory.md' }, noMatch],
    [remove, { titles: [''] }, 'Missing the title argument'],
    [remove, { title: 'Memory', module: 'm1' }, 'has no use for these parameters: module'],
    [remove, { titles: ['Memory', 'Dreams'], old_text: 'First' }, 'parameters: old_text'],
  ]
  // Takes the text of every file along with its path, so the comparison also notices a file that
  // was added, removed or renamed.
  const contents = () => wiki.files().map((rel) => [rel, wiki.read(rel)])
  const before = contents()
  // The calls run one after another on the same wiki, which works because each leaves it
  // unchanged. The arguments serve as the message, since the rows would otherwise be hard to tell
  // apart when one fails.
  for (const [call, args, reason] of refusals) await expect(call(args), JSON.stringify(args)).rejects.toThrow(reason)
  expect(contents()).toEqual(before)
})

test('a dead link stops an edit only if the page did not have it before', async () => {
  // These must all pass as live: a title with a hash sign, a path with a heading, a path relative
  // to the page, an escaped bracket that is no link, and a book prefix with a capital, which is
  // stored in lower case.
  const links =
    '[[F# records]] [[concepts/Dreams.md#intro|it]] [it](../concepts/Dreams.md) \\[[text]] [[Book:12ab34cd]]'
  const wiki = await start({ 'concepts/F# records.md': '', 'concepts/Old.md': 'One, [[memory]], [[Gone]].\n' })
  await edit({ title: 'Old', old_text: 'One', new_text: links })
  // Links are matched by case, so [[memory]] was dead from the start and did not block the edit
  // above. Both it and [[Gone]] were tolerated as old; this edit mends one and leaves the other.
  await edit({ title: 'Old', old_text: '[[memory]]', new_text: '[[Memory]]' })
  expect(wiki.read('concepts/Old.md')).toBe(`${links.replace('Book', 'book')}, [[Memory]], [[Gone]].\n`)
})

describe('when git fails', () => {
  const NOT_COMMITTED = 'could not be committed'
  // Each of these takes words away or changes them, so the old text has to be in the history
  // first. The tests that use the list must seed the entity Owl for its last row.
  const REMOVALS = [
    { action: 'edit', title: 'Memory', old_text: 'First', new_text: 'Second' },
    { action: 'edit', title: 'Memory', module: 'm1', width: 50 },
    { action: 'edit', title: 'Dreams', rewrite: true, new_text: 'Only.' },
    { action: 'delete', title: 'Owl' },
  ]

  test('a change that would remove words does nothing and says why; appending and creating go on', async () => {
    const wiki = await start({ 'entities/Owl.md': '', 'entities/Bat.md': '' })
    await edit({ position: 'end', new_text: 'Committed.' })
    // Git refuses to update its index while this file exists, so each commit fails although git
    // itself runs.
    wiki.write('.git/index.lock', '')
    const contents = () => wiki.files().map((rel) => [rel, wiki.read(rel)])
    const before = contents()
    for (const args of REMOVALS) await expect(editPage(args), JSON.stringify(args)).rejects.toThrow('index.lock')
    // A call with several pages does not throw. The failure is reported in the row of each page,
    // and both files stay.
    const { results } = await editPage({ action: 'delete', titles: ['Owl', 'Bat'] })
    expect(results).toMatchObject([{ status: 'failed' }, { status: 'failed' }])
    expect(contents()).toEqual(before)

    // Creating and appending lose nothing, so they go ahead without a commit, but the receipt has
    // to give the reason and must not claim success.
    for (const receipt of [await create({}), await edit({ position: 'end', new_text: 'More.' })]) {
      expect(receipt).toMatchObject({ committed: false, note: expect.stringContaining('index.lock') })
      expect(receipt.note).not.toMatch(/committed it|Committed/)
    }
    wiki.remove('.git/index.lock')
    expect(await edit({ old_text: 'First', new_text: 'Second' })).toMatchObject({ committed: true })
  })

  test('a page that git ignores is neither deleted nor rewritten, and its other edits are not called committed', async () => {
    const wiki = await start({ '.gitignore': '/concepts/\n/输出/\n', 'entities/Owl.md': '' })
    await expect(edit({ title: 'Dreams', rewrite: true, new_text: 'Only.' })).rejects.toThrow('git ignores')
    // The passage is the entire body, so this edit amounts to a rewrite and is refused like one. A
    // smaller edit of an ignored page is allowed below and is reported as not committed.
    const everyWord = { title: 'Dreams', old_text: 'They need [[Memory]].', new_text: 'Only.' }
    await expect(edit(everyWord)).rejects.toThrow('git ignores')
    await expect(editPage({ action: 'delete', title: 'Dreams' })).rejects.toThrow('git ignores')
    expect(wiki.exists('concepts/Dreams.md')).toBe(true)
    expect([
      await edit({ old_text: 'First', new_text: 'Second' }),
      await edit({ position: 'end', new_text: 'More.' }),
      await editPage({ action: 'delete', title: 'Owl' }),
    ]).toMatchObject([{ committed: false }, { committed: false }, { committed: true }])
  })

  test('without git everything is done, and no receipt claims a commit or promises recovery', async () => {
    const wiki = await start({ 'entities/Owl.md': '' })
    // With PATH pointing at the wiki folder no git program is found. Unlike a git that fails, this
    // does not block removals: a user without git could otherwise never delete or rewrite a page.
    vi.stubEnv('PATH', wiki.root)
    onTestFinished(() => void vi.unstubAllEnvs())
    for (const args of REMOVALS) {
      const receipt = await editPage(args)
      // The receipt must state the missing commit and must not offer recovery, because no history
      // exists from which the old text could come back.
      expect(receipt).toMatchObject({ committed: false, note: expect.stringContaining(NOT_COMMITTED) })
      expect(receipt.note).not.toMatch(/committed it|Committed|can recover/)
    }
    expect([wiki.read('concepts/Dreams.md'), wiki.exists('entities/Owl.md')]).toEqual([`${HEAD}\nOnly.\n`, false])
  })

  test('rewriting a briefing and deleting a topic follow the same rules as edits', async () => {
    const wiki = await resetTools({
      files: {
        '.gitignore': 'concepts/\n',
        'questions/Sleep.md': '',
        'questions/Ice.md': '',
        'concepts/Cold.md': '---\ntopic: Ice\n---\n',
      },
      rows: {
        feeds: [{ id: 'notes', title: 'Notes', url: 'http://127.0.0.1:9/feed', created_at: 1 }],
        feed_items: [{ id: 'abcdef1234', feed_id: 'notes', guid: 'ice', title: 'Ice', fetched_at: Date.now() - 1 }],
      },
    })
    // The second call of the day rewrites the briefing that the first one made, so it removes
    // words and needs the history. The short id abcdef12 finds the seeded item.
    const write = (word: string) => create({ kind: '速递', body: `${word} is late. [[feed:abcdef12]]` })
    const remove = (topic: string) => callTool('manage_topics', { action: 'delete', topic })
    expect((await write('Ice')).note).not.toContain(NOT_COMMITTED)
    const before = wiki.files()
    wiki.write('.git/index.lock', '')
    await expect(write('Snow')).rejects.toThrow('index.lock')
    await expect(remove('Sleep')).rejects.toThrow('index.lock')
    wiki.remove('.git/index.lock')
    // Deleting the topic Ice also affects the concept filed under it. That page is ignored by git
    // and could not be restored, so the topic has to stay as well.
    await expect(remove('Ice')).rejects.toThrow('git ignores concepts/Cold.md')
    // The log is searched too, because a refused briefing could be absent from the folder and
    // still have reached a commit.
    expect([wiki.files(), wiki.git('log', '-p', '--', 'digests')]).toEqual([
      before,
      expect.not.stringContaining('Snow'),
    ])

    vi.stubEnv('PATH', wiki.root)
    onTestFinished(() => void vi.unstubAllEnvs())
    expect((await write('Snow')).note).toContain(NOT_COMMITTED)
    expect((await remove('Sleep')).warning).toContain(NOT_COMMITTED)
    expect(wiki.exists('questions/Sleep.md')).toBe(false)
  })
})

describe('beside other writers', () => {
  test('calls that are made at once all take effect, each seeing the pages of those before it', async () => {
    const wiki = await start()
    // The calls have to queue in the order in which they are made. The second links to the page
    // that the first creates, and the six appended letters come out in sequence; if the calls
    // overlapped, each would start from the same old text and overwrite the others.
    await Promise.all([
      create({}),
      edit({ old_text: 'First', new_text: '[[New]]' }),
      ...['A', 'B', 'C', 'D', 'E', 'F'].map((new_text) => edit({ position: 'end', new_text })),
    ])
    expect(wiki.read(MEMORY)).toBe(`${HEAD}${BODY.replace('First', '[[New]]')}\nA\n\nB\n\nC\n\nD\n\nE\n\nF\n`)
  })

  test('a title leads to a page that another program has just written', async () => {
    const wiki = await start({ '输出/Sleep well and dream.md': HEAD })
    // This call makes sure that the index exists before the next file appears behind its back. An
    // exact title must then lead to the new file and not to the indexed page whose name begins
    // with the same words.
    await edit({ position: 'end', new_text: 'Indexed.' })
    wiki.write('输出/Sleep well.md', `${HEAD}\nTheirs.\n`)
    expect(await edit({ title: 'Sleep well', rewrite: true, new_text: 'Only.' })).toMatchObject({ page: 'Sleep well' })
    expect(wiki.read('输出/Sleep well and dream.md')).toBe(HEAD)
    wiki.write('输出/New.md', 'Mine.\n')
    // The file was there before the call began, so the title is refused. Only a file that turns up
    // during the call makes the tool choose another name.
    await expect(create({})).rejects.toThrow('already a Summary page named "New"')
  })

  test('the text that another program saves during a call is kept', async () => {
    const wiki = await start()
    // The other program saves between the tool's read and its write. The hook removes itself, so a
    // second attempt can succeed, and that attempt must start from the new text for both changes
    // to survive.
    const stop = wiki.before('wiki_write_file', () => {
      stop()
      wiki.write(MEMORY, `${HEAD}${BODY}Theirs.\n`)
    })
    await edit({ old_text: 'First', new_text: 'Second' })
    expect(wiki.read(MEMORY)).toBe(`${HEAD}${BODY.replace('First', 'Second')}Theirs.\n`)
  })

  test('a page that another program keeps changing is not rewritten', async () => {
    const wiki = await start()
    // This hook is never removed, so the page changes each time its text is put into the history.
    // The tool has to give up at some point and leave the other program's text in place.
    wiki.before('wiki_keep_in_history', () => wiki.write('concepts/Dreams.md', `${wiki.read('concepts/Dreams.md')}a`))
    await expect(edit({ title: 'Dreams', rewrite: true, new_text: 'Only.' })).rejects.toThrow('Nothing was changed')
    expect(wiki.read('concepts/Dreams.md')).toContain('They need')
  })

  test.each([
    { action: 'edit', rewrite: true, new_text: 'Only.' },
    { action: 'edit', old_text: 'Never committed.' },
    { action: 'edit', module: 'm1', code: 'Other' },
    { action: 'delete' },
  ])('text that was never committed can be restored from the history after %j', async (args) => {
    const wiki = await start()
    await edit({ position: 'end', new_text: 'Committed.' })
    // The text is written past the tool and so is in no commit. The row for a module needs a fence
    // around it, as that edit changes only a module's code.
    wiki.write('concepts/Dreams.md', 'module' in args ? `${fence('{}', 'Never committed.')}\n` : 'Never committed.\n')
    await editPage({ title: 'Dreams', ...args })
    // The newest commit holds the change itself. The one before it must hold the text as it was on
    // disk, so the tool commits the present state before it removes anything.
    expect(wiki.git('show', 'HEAD~1:concepts/Dreams.md')).toContain('Never committed.')
  })

  test('once the folder is indexed, an edit reads no other page', async () => {
    const wiki = await start()
    await edit({ position: 'end', new_text: 'One.' })
    // The index is read anew when it is two seconds old.
    const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
    onTestFinished(() => void clock.mockRestore())
    // The refresh happens at the frozen time, so the index has age zero during the edit and a slow
    // run cannot trigger another reading of the folder.
    await useWikiIndexStore.getState().refresh()
    wiki.calls.length = 0
    await edit({ old_text: 'One.', new_text: 'Two.' })
    // Left over are calls that concern another file than the edited one and are no git work. A
    // single one would mean that the cost of an edit grows with the size of the wiki.
    expect(wiki.calls.filter(({ rel, command }) => rel !== MEMORY && !/commit|history/.test(command))).toEqual([])
  })
})
