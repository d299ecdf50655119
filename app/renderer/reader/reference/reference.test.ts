// Copied text carries its source, and pasted paragraphs get that source as their citation.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { toast } from 'sonner'
import { afterEach, expect, test, vi } from 'vitest'
import {
  type BookClipboardRef,
  CLIPBOARD_REF_ATTR,
  CLIPBOARD_REF_MIME,
  type PageClipboardRef,
  parseClipboardRef,
  readClipboardRef,
} from '../../editor/cite/clipboardRef.ts'
import { bookExcerptContainer, pageExcerptContainer, parseExcerptSource } from '../../editor/cite/excerptContainer.ts'
import { attachBookCitations, attachPageCitations } from '../../editor/cite/pasteCitations.ts'
import { i18n } from '../../i18n/index.ts'
import { copyWithSource, writeRefToClipboard, writeSelectionRef } from './copyWithSource.ts'

// The copy cases below spy on the same toast methods; without this, the notices of one case would
// be counted in the next.
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const CFI = 'epubcfi(/6/4[chap01]!/4/2,/1:0,/1:10)'
/**
 * A reference to a page has no "kind", unlike one to a book.
 */
const page: PageClipboardRef = { v: 1, rel: 'notes/Light.md', title: 'Light', blocks: [{ blockId: 'c1d2', text: 'a' }] }

/**
 * Every block gets the same position, so the expected citations differ only in where they stand.
 */
function bookRef(...texts: string[]): BookClipboardRef {
  return { v: 1, kind: 'book', bookId: 'b1', blocks: texts.map((text) => ({ position: CFI, text })) }
}

/** Returns the part of a copy event's clipboard data that is used; the test page has none of its own. */
function clipboardData(entries: Record<string, string> = {}) {
  // A Map keeps the order of insertion, which lets a test check the order in which the types were
  // written.
  const data = new Map(Object.entries(entries))
  return {
    data,
    clearData: () => data.clear(),
    // A type that is not there gives an empty string, as in a real DataTransfer.
    getData: (type: string) => data.get(type) ?? '',
    setData: (type: string, text: string) => void data.set(type, text),
  } as unknown as DataTransfer & { data: Map<string, string> }
}

test('a copied selection carries its source beside the plain words', () => {
  // The pre element keeps the spaces and the blank line, so the plain text can be compared exactly
  // with what was selected.
  document.body.innerHTML = '<pre>Tom &amp; "Jerry" \n\n  &lt;b&gt;</pre>'
  const selection = getSelection()
  selection?.selectAllChildren(document.body)
  // The older entry must be gone afterwards: a copy replaces the whole clipboard.
  const clipboard = clipboardData({ 'text/uri-list': 'older' })
  expect(writeSelectionRef(clipboard, selection, 'b1', 'page:7')).toBe(true)
  // The blank line separates two blocks. Both are trimmed and share the one position of the
  // selection, while the plain text keeps its spaces.
  const blocks = [
    { position: 'page:7', text: 'Tom & "Jerry"' },
    { position: 'page:7', text: '<b>' },
  ]
  expect(readClipboardRef(clipboard)).toEqual({ v: 1, kind: 'book', bookId: 'b1', blocks })
  expect([...clipboard.data.keys()]).toEqual(['text/html', 'text/plain', CLIPBOARD_REF_MIME])
  expect(clipboard.getData('text/plain')).toBe('Tom & "Jerry" \n\n  <b>')
  // Programs that keep only the HTML keep the source too.
  clipboard.setData(CLIPBOARD_REF_MIME, '{broken')
  expect(readClipboardRef(clipboard)).toMatchObject({ blocks })
  // The pattern allows no bare ">" inside the attribute, although the JSON in it contains the text
  // "<b>".
  expect(clipboard.getData('text/html')).toMatch(/^<div [^>]+><p>Tom &amp; "Jerry"<\/p><p>&lt;b&gt;<\/p><\/div>$/)

  selection?.collapseToStart()
  // A collapsed selection is refused, and the browser's own copy may then go ahead.
  expect(writeSelectionRef(clipboard, selection, 'b1', null)).toBe(false)
})

// The attribute needs exactly one element to sit on. With several elements or none, a div takes in
// all nodes, including the loose text between the paragraphs.
test.each([
  ['a single element carries the source', '<p>a</p>', /^<p [^>]+>a<\/p>$/],
  [
    'several elements are wrapped in one that carries it',
    '<p>a</p> b <p>c</p>',
    /^<div [^>]+><p>a<\/p> b <p>c<\/p><\/div>$/,
  ],
  ['bare text is wrapped, too', 'a', /^<div [^>]+>a<\/div>$/],
])('in the copied HTML %s', (_name, html, expected) => {
  const clipboard = clipboardData()
  writeRefToClipboard(clipboard, page, html, 'a')
  expect(clipboard.getData('text/html')).toMatch(expected)
  // This overwrites the JSON entry, so the reference has to be found in the attribute of the HTML.
  clipboard.setData(CLIPBOARD_REF_MIME, '')
  expect(readClipboardRef(clipboard)).toEqual(page)
})

test('other data on the clipboard is not taken for a source', () => {
  const book = bookRef('a')
  // Each of the objects breaks a valid reference in a single point. One bad block is enough to
  // refuse the whole reference, as the block without a position shows beside its valid neighbour.
  const strangers = [
    { ...book, v: 2 },
    { ...book, kind: 'note' },
    { ...book, bookId: '' },
    { ...book, blocks: [...book.blocks, { text: 'a' }] },
    { ...book, blocks: [null] },
    { ...page, rel: 1 },
    { ...page, blocks: {} },
    null,
    [],
  ]
  expect(strangers.map((ref) => parseClipboardRef(JSON.stringify(ref)))).toEqual(strangers.map(() => null))
  // An attribute without a value must give null and not throw.
  expect(readClipboardRef(clipboardData({ 'text/html': `<p ${CLIPBOARD_REF_ATTR}>` }))).toBeNull()
  // Fields that are not known are dropped, and "kind" is accepted for a page but not kept.
  expect(parseClipboardRef(JSON.stringify({ ...page, kind: 'page', more: 1 }))).toEqual(page)
})

// The third column names the clipboard methods that fail. The fourth tells whether the source was
// copied, so it is false even where the text alone got through.
test.each<[string, string | undefined, string[], boolean, string]>([
  ['with its source', 'b1', [], true, 'Copied. The source citation is added when you paste.'],
  ['alone, when the source is unknown', undefined, [], false, 'Copied (without source citation)'],
  ['alone, when the clipboard takes no more', 'b1', ['write'], false, 'Copied (without source citation)'],
  ['not at all, and says so', 'b1', ['write', 'writeText'], false, 'Copy failed. Try again.'],
])('the copy action copies the text %s', async (_name, bookId, refused, expected, notice) => {
  await i18n.changeLanguage('en')
  const notices = [vi.spyOn(toast, 'success'), vi.spyOn(toast, 'error')]
  const answer = (method: string) => async () => {
    if (refused.includes(method)) throw new DOMException('no', 'NotAllowedError')
  }
  // The item is built inside the same try as the write. If the class were missing, that error
  // would look like a refused write and the first case would end without its source.
  vi.stubGlobal('ClipboardItem', class {})
  vi.stubGlobal('navigator', { clipboard: { write: answer('write'), writeText: answer('writeText') } })
  expect(await copyWithSource({ selectedText: 'a', cfiRange: CFI }, bookId)).toBe(expected)
  // Both spies are read together, so exactly one notice may appear: a refused write is not
  // reported when the plain text still succeeds.
  expect(notices.flatMap(({ mock }) => mock.calls).map(([text]) => text)).toEqual([notice])
  // Blank text is turned away before the clipboard is touched.
  expect(await copyWithSource({ selectedText: ' \n', cfiRange: CFI }, bookId)).toBe(false)
})

/** Returns a paragraph with text and links. */
const p = (text: string, ...links: EditorNode[]): EditorNode => ({
  type: 'paragraph',
  content: [{ type: 'text', text }, ...links],
})
/**
 * The paragraphs sit one level deeper, inside the items, so citations have to be placed by
 * descending into the list.
 */
const list = (...texts: string[]): EditorNode => ({
  type: 'bulletList',
  content: texts.map((text) => ({ type: 'listItem', content: [p(text)] })),
})
/**
 * The alias does not appear in "raw". In the case with "Walden", the [[book:b2]] that remains is
 * therefore the link with words, and the one without is gone.
 */
const link = (target: string, alias: string | null = null): EditorNode => ({
  type: 'wikiLink',
  attrs: { raw: `[[${target}]]`, target, alias },
})

/** Returns the text with its links, one line for each paragraph. */
function written(nodes: readonly EditorNode[]): string[] {
  // A text node gives its text, and a link gives its raw form.
  const inline = ({ text, attrs }: EditorNode) => text ?? attrs?.raw
  // Nodes with content are searched for paragraphs; one without any, such as an image, is shown by
  // its type so that its place can be checked.
  return nodes.flatMap(({ type, content = [] }) =>
    type === 'paragraph' ? [content.map(inline).join('')] : content[0] ? written(content) : [type],
  )
}

/**
 * The CFI contains square brackets, which would clash with those of the link if they were not
 * encoded.
 */
const CITED = `[[book:b1?pos=${encodeURIComponent(CFI)}]]`

// With two paragraphs but one block, it is no longer clear which text came from where, so only "b"
// is cited and the image after it is passed over. Without blocks nothing is added, yet the older
// citation still goes.
test.each<[string, EditorNode[], string[], string[]]>([
  ['one for each paragraph', [p('a'), p('b')], ['a', 'b'], [`a${CITED}`, `b${CITED}`]],
  ['one for each item of a list', [list('a', 'b')], ['a', 'b'], [`a${CITED}`, `b${CITED}`]],
  [
    'only on the last paragraph, when their number has changed',
    [p('a'), p('b'), { type: 'image' }],
    ['a'],
    ['a', `b${CITED}`, 'image'],
  ],
  ['none on an image', [p('a'), { type: 'image' }], ['a', 'b'], [`a${CITED}`, 'image']],
  [
    'in place of older ones, but not of links with words',
    [p('a', link('book:b2'), link('book:b2', 'Walden'), link('Light'))],
    ['a'],
    [`a[[book:b2]][[Light]]${CITED}`],
  ],
  ['none without blocks', [p('a', link('book:b2'))], [], ['a']],
])('pasted blocks get their citations: %s', (_name, nodes, blocks, expected) => {
  // The copy is taken first because comparing the nodes with themselves would not reveal a change
  // made in place.
  const before = structuredClone(nodes)
  expect(written(attachBookCitations(nodes, bookRef(...blocks)))).toEqual(expected)
  expect(nodes).toEqual(before)
})

test('a paragraph of a page is cited by the name of the page and the block', () => {
  // The link uses the title "Light" and not the path in "rel", with the block's id after "#^".
  expect(written(attachPageCitations([p('a')], page))).toEqual(['a[[Light#^c1d2]]'])
})

test('the source of an excerpt can be read back from its attributes', () => {
  const attrsOf = ({ attrs }: EditorNode) => String(attrs?.attrsRaw)
  // Windows line ends, blank lines and outer spaces all disappear, which leaves two paragraphs.
  const excerpt = bookExcerptContainer('b1', CFI, ' a \r\n\n b')
  expect(written([excerpt])).toEqual(['a', 'b'])
  // The first three strings are built by the container functions, so they test the way there and
  // back, including a space in a path. The broken percent escape cannot be decoded and is kept as
  // written; a page without a block gives null.
  expect(
    [
      attrsOf(excerpt),
      attrsOf(bookExcerptContainer('b1', null, '')),
      attrsOf(pageExcerptContainer([], { ...page, rel: 'notes/A B.md' })),
      '{src=book:b1 pos=%E0%A4%A}',
      '{src=notes/Light.md}',
      '',
    ].map(parseExcerptSource),
  ).toEqual([
    { kind: 'book', bookId: 'b1', position: CFI },
    { kind: 'book', bookId: 'b1', position: null },
    { kind: 'page', rel: 'notes/A B.md', blockId: 'c1d2' },
    { kind: 'book', bookId: 'b1', position: '%E0%A4%A' },
    null,
    null,
  ])
})
