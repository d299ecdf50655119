/*
 * Saves passages through the function that `useSaveExcerpt` returns, then compares the page in the
 * test folder, the last toast and the returned ids. Each test resets the wiki first, because the
 * store's folder and the files outlast a save. The cases go from the form of one excerpt to
 * several saves at once, text that could swallow what follows it, finding the page again, and
 * failures.
 */
import { toast } from 'sonner'
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { blockTextOf } from '../format/blockIds.ts'
import { markdownToDoc } from '../format/markdown.ts'
import { citableBlocksIn } from '../review/carryBlockIds.ts'
import { resetWiki } from '../testing/testWiki.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { formatDay } from './pageDates.ts'
import { type NewExcerpt, useSaveExcerpt } from './useSaveExcerpt.ts'

/**
 * The `book_id` ties the page to its source, so a file with this header counts as the page of b1
 * under any name.
 */
const HEAD = `---\ncreated_at: ${formatDay()}\nbook_id: b1\n---\n\n`

// biome-ignore lint/correctness/useHookAtTopLevel: it holds no state
const saveExcerpt = useSaveExcerpt()
const save = (excerpt: Partial<NewExcerpt>) => saveExcerpt({ bookId: 'b1', bookTitle: 'Optics', text: '', ...excerpt })
/**
 * Only an id at the end of a line is replaced, so one left in the middle of a line would show in
 * the comparison.
 */
const withoutIds = (page: string) => page.replace(/ \^[a-z0-9]{6}$/gm, ' ^id')
const lastNotice = () => (toast.getToasts().at(-1) as { title?: unknown }).title

beforeAll(() => i18n.changeLanguage('en'))

test.each<[string, Partial<NewExcerpt>, string]>([
  [
    'each line is a paragraph, the last with the citation',
    { text: ' One \t two\r\n\r\nThree ^old123\n', position: 'epubcfi(/6[a])', translation: '一\n二' },
    'One two ^id\n\nThree [[book:b1?pos=epubcfi(%2F6%5Ba%5D)]] ^id\n\n译：一 二\n',
  ],
  ['no position, no translation', { text: 'One', translation: ' ' }, 'One [[book:b1]] ^id\n'],
])('%s', async (_name, excerpt, body) => {
  const wiki = await resetWiki()
  const saved = await save(excerpt)
  const page = wiki.read('excerpts/Optics.md')
  expect([withoutIds(page), lastNotice()]).toEqual([HEAD + body, 'Added to excerpts'])
  // Every id on the page must be returned, in page order: two in the first case, where the
  // translation gets none.
  expect(saved?.blockIds).toEqual([...page.matchAll(/ \^(\w+)$/gm)].map(([, id]) => id))
  expect(blockTextOf(page, saved?.blockId ?? '')).toContain('[[book:b1')
  expect(useWikiStore.getState().lastExternalWrite?.rel).toBe(saved?.rel)
})

test('quick excerpts all land on one new page, whose name no other file has', async () => {
  const wiki = await resetWiki({ 'concepts/optics.md': '', 'Optics 2.md': '' })
  // The saves start together, before the index knows a page for the source. Without the queue each
  // could make its own.
  await Promise.all(['One', 'Two', 'Three'].map((text) => save({ text })))
  // Names are compared without regard to case or folder: "optics" and "Optics 2" are taken, so 3
  // is the first free number.
  expect(wiki.files().filter((rel) => rel.startsWith('excerpts/'))).toEqual(['excerpts/Optics 3.md'])
  expect(wiki.read('excerpts/Optics 3.md').match(/One|Two|Three/g)).toEqual(['One', 'Two', 'Three'])
})

test('excerpts that begin with code or markup hide neither their own citation nor later ones', async () => {
  const wiki = await resetWiki()
  const openings = [
    '<?php echo 1',
    '<? 1 ?>',
    '```js',
    '~~~',
    '$$ x',
    '<!-- a',
    '<div>',
    '<script>',
    ':::note',
    '> a',
    '# a',
  ]
  // Each of the 11 openings is saved twice, with a second line and alone, where the citation has
  // to share the opening's own line. All 22 excerpts land on one page, so an unclosed fence would
  // swallow those below it.
  const saved = await Promise.all(
    [...openings.map((text) => `${text}\nSecond`), ...openings].map((text) => save({ text })),
  )
  const blocks = markdownToDoc(wiki.read('excerpts/Optics.md').slice(HEAD.length)).content ?? []
  const ids = blocks.flatMap(citableBlocksIn).map(({ attrs }) => attrs?.blockId)
  expect(ids).toEqual(saved.flatMap((excerpt) => excerpt?.blockIds))
  // The links are counted in the parsed document, because a citation inside a code block would
  // still be found in the raw text.
  expect(JSON.stringify(blocks).match(/"target":"book:b1/g)).toHaveLength(saved.length)
})

test("the source's page is found by its id, whatever it is called", async () => {
  const wiki = await resetWiki({ 'excerpts/Renamed.md': `${HEAD}My own note.  \n\n\n` })
  await save({ text: 'One' })
  expect(withoutIds(wiki.read('excerpts/Renamed.md'))).toBe(`${HEAD}My own note.\n\nOne [[book:b1]] ^id\n`)
})

test('the user hears of a failure, and the next try uses the page that it left', async () => {
  const wiki = await resetWiki()
  const mend = wiki.fail('wiki_write_file')
  expect([await save({ text: 'One' }), lastNotice()]).toEqual([null, 'disk failure'])
  mend()
  // Blank text saves nothing. The next save gets the plain name, not "Optics 2", so what the
  // failed write left does not count as another's page.
  expect([await save({ text: ' \n' }), (await save({ text: 'One' }))?.rel]).toEqual([null, 'excerpts/Optics.md'])

  useWikiStore.setState({ root: null })
  expect([await save({ text: 'One' }), lastNotice()]).toEqual([null, 'Set a wiki folder first to save excerpts'])
})
