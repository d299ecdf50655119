/*
 * Runs citing through real editors and a test wiki: text is copied or quoted from one page, lands
 * on another, and the block it came from gets an id the citation can point to. The wiki helper
 * stands for the files, so a test can compare what an editor holds with what its file holds. Which
 * of the two receives a change depends on whether the page is open for editing, and many
 * expectations here turn on that difference. Ids and citations written to files arrive
 * asynchronously, hence the polling.
 */
import type { Editor } from '@tiptap/core'
import { toast } from 'sonner'
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { serializeNativeTopicDoc } from '../../wiki/format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../../wiki/format/topicDocSchema.ts'
import { buildTitleIndex } from '../../wiki/links.ts'
import { changePageForTool } from '../../wiki/pages/toolWrites.ts'
import { notePageRead } from '../../wiki/pages/typedWords.ts'
import { markUserEdited, readReviewState } from '../../wiki/review/pageState.ts'
import { updateIndexPage } from '../../wiki/scan/scanWiki.ts'
import { testIndex } from '../../wiki/testing/testIndex.ts'
import { resetWiki } from '../../wiki/testing/testWiki.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { createFile, readFile } from '../../wiki/wikiService.ts'
import { readPageTextCached } from '../nodes/pageTextCache.ts'
import { mountEditor, type TestEditor } from '../testing/testEditor.tsx'
import { insertCitedBlock } from './CiteSessionStarter.tsx'
import { ensureFileBlockIds } from './citedBlockIds.ts'
import { appendCitation, blockMarkdown, createSummaryWithCitation } from './citeIntoPages.ts'
import { buildSelectionExcerpt } from './citeSelection.ts'
import { insertIntoCiteSession, useCiteSessionStore } from './citeSession.ts'
import { CLIPBOARD_REF_MIME, type PageClipboardRef, readClipboardRef } from './clipboardRef.ts'
import { bookExcerptContainer } from './excerptContainer.ts'

const LAKE = 'concepts/Lake.md'
const SUMMARY = '输出/Notes.md'

/**
 * A null position leaves pos empty, and the markdown expected by cited has no pos attribute at
 * all.
 */
const passage = (words: string) => bookExcerptContainer('b1', null, words)
const cited = (words: string) => `:::excerpt{src=book:b1}\n${words}\n:::`
/**
 * copiesBelow tells equal texts apart by counting the ones that follow: of two blocks "Same", the
 * first has 1 and the second 0.
 */
const quote = (blockId: string, text: string, copiesBelow = 0) => ({ blockId, text, copiesBelow })
/** New ids are random. */
const withPlainIds = (text: string) => text.replace(/(\^|block=)(?!old)[a-z0-9]{6}/g, '$1NEW')

/** Selects from the start of the first words to the end of the last. */
async function select(page: TestEditor, first: string, last = first): Promise<void> {
  // The end is measured first, because placing the caret at the first words moves the selection.
  // With "One" and "Two" in two paragraphs, the caret before "Two" is at 6, so the end is 6 + 3 =
  // 9, and the selection runs from 1 to 9.
  await page.placeCaret(last)
  const to = page.editor.state.selection.from + last.length
  await page.placeCaret(first)
  await page.run(() => page.editor.commands.setTextSelection({ from: page.editor.state.selection.from, to }))
}

/**
 * Returns the map that the copy handler filled, so that handing it to a paste carries the
 * clipboard from one editor to the other.
 */
function clipboardEvent(editor: Editor, type: 'copy' | 'paste', data = new Map<string, string>()) {
  const clipboardData = {
    getData: (format: string) => data.get(format) ?? '',
    setData: (format: string, text: string) => void data.set(format, text),
    clearData: () => data.clear(),
  }
  // Dispatching is synchronous, so whatever the editor's handler puts on the clipboard is already
  // in the map when the next line reads the record.
  editor.view.dom.dispatchEvent(Object.assign(new Event(type, { bubbles: true, cancelable: true }), { clipboardData }))
  return { data, ref: readClipboardRef(clipboardData as DataTransfer) }
}

beforeEach(() => {
  // Clipboard events are dispatched here as plain events, so the global class is made to match
  // them.
  vi.stubGlobal('ClipboardEvent', Event)
  vi.restoreAllMocks()
})

describe('copying and pasting', () => {
  // Each row gives the page, the last word selected and the text expected after the paste. When
  // there are as many pasted blocks as recorded ones, they are paired in order. When the counts
  // differ, as with code in between, the last paragraph or heading alone is cited, with the first
  // recorded block.
  test.each([
    ['each paragraph cites its own block', 'One ^old123\n\nTwo', 'Two', 'One[[Lake#^old123]]\n\nTwo[[Lake#^NEW]]'],
    [
      'a list keeps its form',
      'One\n\n- Two\n  - Three',
      'Three',
      'One[[Lake#^NEW]]\n\n- Two[[Lake#^NEW]]\n  - Three[[Lake#^NEW]]',
    ],
    [
      'with code in between, only the last paragraph gets a citation, of the first block',
      'One ^old123\n\n```\nx\n```\n\nTwo',
      'Two',
      'One\n\n```\nx\n```\n\nTwo[[Lake#^old123]]',
    ],
    [
      'text that cites a block already gets no other',
      'One [[Ice#^old123]] $x$ Two',
      'Two',
      'One [[Ice#^old123]] $x$ Two',
    ],
    ['a quote cannot be cited', '> One Two', 'Two', 'One Two'],
    [
      'containers and raw text arrive whole',
      'One ^old123\n\n::::grid{cols=3}\n<b>\n::::\n\nTwo',
      'Two',
      'One\n\n::::grid{cols=3}\n<b>\n::::\n\nTwo[[Lake#^old123]]',
    ],
  ])('%s', async (_name, body, last, pasted) => {
    // The two editors show different pages, which is what makes the paste a citation. The expected
    // links name the source as Lake.
    const [source, target] = [await mountEditor(body), await mountEditor('', { rel: SUMMARY })]
    await select(source, 'One', last)
    await source.run(() => clipboardEvent(target.editor, 'paste', clipboardEvent(source.editor, 'copy').data))
    // A pasted quote may arrive with or without its quote mark; both count as the same result.
    expect(withPlainIds(target.text()).replace(/^> /, '')).toBe(pasted)
    // A link is of use only if its target exists, so each id cited in the summary must also stand
    // at the end of a block in the source.
    for (const [, id] of target.text().matchAll(/Lake#\^(\w+)/g)) expect(source.text()).toContain(` ^${id}`)
  })

  test('a copy within one page is no citation and has no block id, and Undo leaves the id of the original', async () => {
    const page = await mountEditor('One\n\nEnd')
    await select(page, 'One')
    const { data } = clipboardEvent(page.editor, 'copy')
    await page.placeCaret('End')
    await page.run(() => clipboardEvent(page.editor, 'paste', data))
    expect(withPlainIds(page.text())).toBe('One ^NEW\n\nOneEnd')
    // The second undo goes one step beyond the paste. The id must survive it, since a citation
    // pasted elsewhere may already point to it.
    await page.run(() => page.editor.chain().undo().run() && page.editor.commands.undo())
    expect(withPlainIds(page.text())).toBe('One ^NEW\n\nEnd')
  })

  test('a citation leads to its block, also with a bracket in the title and right after a preview', async () => {
    const rel = 'concepts/Array[0.md'
    const wiki = await resetWiki({ [rel]: 'One' })
    await useWikiIndexStore.getState().refresh()
    // Fills the cache with the text as it was before the copy, so that the last expectation fails
    // if a stale text without the id is served.
    await readPageTextCached(wiki.root, rel)
    const [source, target] = [await mountEditor('One', { rel }), await mountEditor('', { rel: SUMMARY })]
    await select(source, 'One')
    await source.run(() => clipboardEvent(target.editor, 'paste', clipboardEvent(source.editor, 'copy').data))
    // The copy put the id into the open editor, so the test has to save that text to the file
    // itself.
    wiki.write(rel, source.text())
    const { index } = useWikiIndexStore.getState()
    // Indexing the summary's text shows that the link resolves to the page although its title
    // holds an opening bracket.
    expect(updateIndexPage(index, SUMMARY, target.text(), null).byRel.get(SUMMARY)?.outLinks).toEqual([rel])
    expect(withPlainIds(await readPageTextCached(wiki.root, rel))).toBe('One ^NEW')
  })

  test('rows copied in a source join the table of a page, and no notice speaks of a citation', async () => {
    const notice = vi.spyOn(toast, 'success')
    const page = await mountEditor('| a |\n| --- |\n| b |\n| c |')
    await page.placeCaret('b')
    // The record is valid and names a book, yet a table has no place for a citation. The two rows
    // therefore replace b and c from the caret down, and the success notice stays away.
    const ref = { v: 1, kind: 'book', bookId: 'b1', blocks: [{ position: 'para:1', text: '1\n2' }] }
    const html = '<table><tr><td>1</td></tr><tr><td>2</td></tr></table>'
    const data = new Map([
      ['text/html', html],
      [CLIPBOARD_REF_MIME, JSON.stringify(ref)],
    ])
    await page.run(() => clipboardEvent(page.editor, 'paste', data))
    expect([page.text(), notice.mock.calls]).toEqual(['| a |\n| --- |\n| 1 |\n| 2 |', []])
  })

  test('a selection that only reaches the start of the next paragraph leaves that one alone', async () => {
    const page = await mountEditor('One\n\nTwo')
    // The first paragraph spans 0 to 5, so 6 is the point just before the "T" of "Two". The
    // selection touches the second paragraph without holding a character of it.
    await page.run(() => page.editor.commands.setTextSelection({ from: 1, to: 6 }))
    expect(clipboardEvent(page.editor, 'copy').ref?.blocks.map(({ text }) => text)).toEqual(['One'])
    expect(withPlainIds(page.text())).toBe('One ^NEW\n\nTwo')
  })

  test('the user is told when the block id of a copied passage cannot be written, and the next copy tries again', async () => {
    const wiki = await resetWiki({ [LAKE]: 'One\n' })
    // Writes to files fail until the returned function is called.
    const mend = wiki.fail('wiki_write_file')
    const failure = vi.spyOn(toast, 'error')
    // A read-only page gets its id through the file, which is the write that fails here.
    const page = await mountEditor('One', { readOnly: true })
    await select(page, 'One')
    // The copy itself still succeeds: the record is on the clipboard before the failed write is
    // reported.
    expect(clipboardEvent(page.editor, 'copy').ref?.blocks).toHaveLength(1)
    await expect.poll(() => failure.mock.calls).toEqual([["Couldn't save the citation back to the source page"]])
    mend()
    const { ref } = clipboardEvent(page.editor, 'copy')
    // The id in the file has to be the one in the second record, or the pasted citation would lead
    // nowhere.
    await expect.poll(() => wiki.read(LAKE)).toBe(`One ^${(ref as PageClipboardRef).blocks[0]?.blockId}\n`)
  })
})

test('an excerpt holds all that is selected, also a list that the selection cuts', async () => {
  const page = await mountEditor('- Zero\n  - One ^old123\n- Two\n\n> Three')
  await select(page, 'One', 'Three')
  const excerpt = buildSelectionExcerpt(page.editor.view, LAKE, null)
  // Throws if the cut has left a structure that the schema forbids, which comparing markdown alone
  // could miss.
  page.editor.schema.nodeFromJSON(excerpt).check()
  // "Zero" lies outside the selection, so the outer item starts directly with its inner list,
  // giving "- - One".
  expect(excerpt && blockMarkdown(excerpt)).toBe(`:::excerpt{src=${LAKE} block=old123}\n- - One\n- Two\n\n> Three\n:::`)
})

describe('block ids for a page that is only read', () => {
  // The number picks the occurrence in the view, counted from 0. In the second row the view lacks
  // the title line, so its first "Lake" is the file's second.
  test.each([
    ['the second of three equal texts', 'Same', 1, 'Same\n\n- Same\n\nSame\n', 'Same\n\n- Same ^NEW\n\nSame\n'],
    [
      'a heading below a title that the view hides',
      'Lake',
      0,
      '# Lake\n\n## Lake\nText',
      '# Lake\n\n## Lake ^NEW\nText',
    ],
  ])('the id of a cited block goes to %s, and the citation leads there', async (_name, words, nth, body, expected) => {
    const wiki = await resetWiki({ [LAKE]: body })
    const source = await mountEditor(body, { readOnly: true })
    const summary = await mountEditor('', { rel: SUMMARY, names: buildTitleIndex(testIndex(LAKE)) })
    const places: number[] = []
    // The void keeps the callback from returning false, which would stop the walk from going into
    // child nodes.
    source.editor.state.doc.descendants(({ text }, position) => void (text === words && places.push(position)))
    const from = places[nth] ?? 0
    await source.run(() => source.editor.commands.setTextSelection({ from, to: from + words.length }))
    const excerpt = buildSelectionExcerpt(source.editor.view, LAKE, wiki.root)
    await summary.run(() => excerpt && insertCitedBlock(summary.editor.view, excerpt))
    await expect.poll(() => withPlainIds(wiki.read(LAKE))).toBe(expected)
    await expect.poll(() => summary.element.querySelector('[title]')?.textContent).toMatch(/Lake.*2/)
  })

  test('block ids go into the file, each into a paragraph of its own, or not at all', async () => {
    const wiki = await resetWiki({ [LAKE]: 'Same\n\nSame\n\nHas one ^old123\n\nFree\n' })
    // Both texts are equal, so the counts decide: 1 below means the first paragraph, 0 the second.
    expect(await ensureFileBlockIds(wiki.root, LAKE, [quote('aaaa', 'Same', 1), quote('bbbb', 'Same')])).toBe(true)
    // "Has one" already carries an id and cannot take another. The request fails as a whole, and
    // "Free" stays without an id too.
    expect(await ensureFileBlockIds(wiki.root, LAKE, [quote('cccc', 'Free'), quote('dddd', 'Has one')])).toBe(false)
    expect(wiki.read(LAKE)).toBe('Same ^aaaa\n\nSame ^bbbb\n\nHas one ^old123\n\nFree\n')
  })

  // The same function shapes the stored page and the expected one, so each format must come back
  // in its own form.
  test.each([
    ['markdown', (text: string) => text],
    ['markdown with CRLF', (text: string) => text.replaceAll('\n', '\r\n')],
    ['a native document', (text: string) => serializeNativeTopicDoc(toNativeTopicDoc(text))],
  ])('block ids reach the items of a list, and a heading with text below it: %s', async (_name, stored) => {
    const rel = 'questions/Why.md'
    const wiki = await resetWiki({ 'questions/.gitkeep': '' })
    await createFile(
      wiki.root,
      rel,
      stored('---\na: 1\n---\n## Head\n_Text_\n\n* _One_\n* Two\n    * [ ] Two\n\nEnd\n'),
    )
    // "Two" occurs as an item and again as a task nested below it, so the outer one has one copy
    // below.
    const quotes = [quote('aaaa', 'Head'), quote('bbbb', 'Two', 1), quote('cccc', 'Two'), quote('dddd', 'End')]
    expect(await ensureFileBlockIds(wiki.root, rel, quotes)).toBe(true)
    // Star bullets, underscores and the four-space indent must survive: a page parsed and written
    // out again could lose them.
    expect(await readFile(wiki.root, rel)).toBe(
      stored('---\na: 1\n---\n## Head ^aaaa\n_Text_\n\n* _One_\n* Two ^bbbb\n    * [ ] Two ^cccc\n\nEnd ^dddd\n'),
    )
  })

  test('a new block id changes only the end of one line, however the paragraph is spelt', async () => {
    // Combines a byte order mark, CRLF, front matter, a reference link, a paragraph over two lines
    // and trailing blanks. The quote is matched by its visible words, "One site lines".
    const page = '\uFEFF---\r\na: 1\r\n---\r\n\r\n_One_ [site][a]\r\nlines \t\r\n\r\n[a]: https://a.org\r\n'
    const wiki = await resetWiki({ [LAKE]: page })
    expect(await ensureFileBlockIds(wiki.root, LAKE, [quote('aaaa', 'One site lines')])).toBe(true)
    expect(wiki.read(LAKE)).toBe(page.replace('lines \t', 'lines ^aaaa'))
  })

  test("block ids go into the page's open editor instead of its file", async () => {
    const body = 'See [[Ice]] **now**\n\n- Item\n- Item'
    const wiki = await resetWiki({ [LAKE]: body })
    const page = await mountEditor(body)
    expect(await ensureFileBlockIds(wiki.root, LAKE, [quote('aaaa', 'See [[Ice]] now')])).toBe(true)
    // "Gone" is not on the page, so the result is false, yet "Item" gets its id. In an open editor
    // the found blocks are written even when another is missing, unlike in a file.
    expect(await ensureFileBlockIds(wiki.root, LAKE, [quote('bbbb', 'Item', 1), quote('cccc', 'Gone')])).toBe(false)
    expect([page.text(), wiki.read(LAKE)]).toEqual(['See [[Ice]] **now** ^aaaa\n\n- Item ^bbbb\n- Item', body])
  })
})

describe('a citation', () => {
  test('a citation reaches every open editor of the summary, and not its file', async () => {
    const wiki = await resetWiki({ [SUMMARY]: 'Mine\n' })
    // The editors start with different texts, which shows that the passage is added to each one's
    // own content and not copied across from the first.
    const pages = [await mountEditor('Mine', { rel: SUMMARY }), await mountEditor('', { rel: SUMMARY })]
    await pages[0]?.run(() => appendCitation(SUMMARY, passage('A')))
    expect([...pages.map((page) => page.text()), wiki.read(SUMMARY)]).toEqual([
      `Mine\n\n${cited('A')}`,
      cited('A'),
      'Mine\n',
    ])
  })

  test('two citations at once both reach the file, and the assistant’s change stays to be reviewed', async () => {
    const wiki = await resetWiki({ [SUMMARY]: 'Mine\n\nThe assistant’s\n' })
    // Sets the reviewed state to the user's words alone, which leaves the assistant's paragraph as
    // the change under review.
    await markUserEdited(wiki.root, SUMMARY, 'Mine\n')
    // A read-only editor does not take the citations, so they go to the file.
    await mountEditor('Mine', { rel: SUMMARY, readOnly: true })
    // The second call starts before the first has finished. If both worked from the same old text,
    // the later write would drop A.
    await Promise.all([appendCitation(SUMMARY, passage('A')), appendCitation(SUMMARY, passage('B'))])
    const both = `\n\n${cited('A')}\n\n${cited('B')}\n`
    expect(wiki.read(SUMMARY)).toBe(`Mine\n\nThe assistant’s${both}`)
    // The snapshot gains both citations too, so its difference from the file is still just the
    // assistant's paragraph.
    expect((await readReviewState(wiki.root, SUMMARY))?.reviewSnapshot).toBe(`Mine${both}`)
  })

  test('a citation stays in a summary that the assistant has read before, and now writes anew', async () => {
    const wiki = await resetWiki({ [SUMMARY]: 'One.\n\nTwo.\n' })
    notePageRead(SUMMARY)
    await appendCitation(SUMMARY, passage('A'))
    // The new text replaces the whole page and knows nothing of the citation, which was added
    // after the page was noted as read. It has to be kept regardless.
    await changePageForTool(wiki.root, SUMMARY, 'all', () => 'One, changed.\n\nTwo.\n')
    expect(wiki.read(SUMMARY)).toBe(`One, changed.\n\nTwo.\n\n${cited('A')}\n`)
  })

  test('a citation can start a new summary of its topic', async () => {
    const wiki = await resetWiki({ 'questions/Ice.md': '', '输出/Untitled summary.md': '' })
    await useWikiIndexStore.getState().refresh()
    const rel = await createSummaryWithCitation('questions/Ice.md', passage('A'))
    // The plain name is taken, so the new summary gets the number 2.
    expect([rel, wiki.read(rel)]).toEqual(['输出/Untitled summary 2.md', `---\ntopic: Ice\n---\n\n${cited('A')}\n`])
    await expect(createSummaryWithCitation('questions/Gone.md', passage('A'))).rejects.toThrow('Topic not found')
  })

  test.each([
    ['in the middle of a paragraph', 'One Two', `One\n\n${cited('A')}\n\n${cited('B')}\n\nmine\n\nTwo`],
    ['before a paragraph', 'One\n\nTwo', `One\n\n${cited('A')}\n\n${cited('B')}\n\nmine\n\nTwo`],
    ['before a heading', 'One\n\n## Two', `One\n\n${cited('A')}\n\n${cited('B')}\n\nmine\n\n## Two`],
  ])('citations stay in order at a caret %s, and the user’s words follow', async (_name, body, expected) => {
    const page = await mountEditor(body)
    await page.placeCaret('Two')
    // B goes in where A has left the caret. A caret left before the inserted block would reverse
    // the two.
    for (const words of ['A', 'B']) await page.run(() => insertCitedBlock(page.editor.view, passage(words)))
    await page.run(() => page.editor.commands.insertContent('mine'))
    expect(page.text()).toBe(expected)
  })

  // An excerpt does not go inside a table cell, so it is expected below the whole table.
  const table = '| a | b |\n| --- | --- |\n| two | c |'
  test.each([
    ['a word', 'One two three', `One two\n\n${cited('A')}\n\nmine\n\nthree`],
    ['the last word', 'One two\n\nEnd', `One two\n\n${cited('A')}\n\nmine\n\nEnd`],
    ['a cell', `${table}\n\nEnd`, `${table}\n\n${cited('A')}\n\nmine\n\nEnd`],
  ])('a citation stands behind the selected words and keeps them: %s', async (_name, body, expected) => {
    const page = await mountEditor(body)
    await select(page, 'two')
    await page.run(() => insertCitedBlock(page.editor.view, passage('A')))
    // Typing after the insertion shows that the caret has moved behind the citation: a selection
    // still in place would lose "two" to "mine".
    await page.run(() => page.editor.commands.insertContent('mine'))
    expect(page.text()).toBe(expected)
  })
})

test('a citing session takes no passage from its own page, and ends when its editor is gone', () => {
  const insert = vi.fn(() => false)
  useCiteSessionStore.getState().start({ targetRel: SUMMARY, targetTitle: 'Notes', sourceRel: LAKE, insert })
  // The target's own passage counts as handled without being inserted. The first one from Lake
  // reaches insert, whose false ends the session, so the last finds none and returns false.
  const taken = [SUMMARY, LAKE, LAKE].map((from) => insertIntoCiteSession(passage('A'), from))
  expect([taken, insert.mock.calls.length]).toEqual([[true, true, false], 1])
})
