/*
 * Runs paging, HTML conversion, reference parsing and the joining of chapters on literal inputs.
 * The tests share no state, so their order does not matter. HTML is converted both at once and in
 * slices, whose borders may cut a tag or a word.
 */
import { expect, test } from 'vitest'
import { bookTextFromChapters } from './bookText.ts'
import { paginateText } from './lists.ts'
import { toPlainText, toPlainTextInSlices } from './plainText.ts'
import { parseRef } from './refs.ts'

test.each([1, 2, 3, 7])('pages of %d code units contain the whole text, and none splits a character', (max_chars) => {
  const full = 'a😀😀b𠀀潮汐c'
  const pages: string[] = []
  for (let offset: number | undefined = 0; offset !== undefined; ) {
    const page = paginateText(full, { offset, max_chars }, { maxChars: 5, cap: 6 })
    pages.push(page.text)
    offset = page.next_offset
  }
  expect(pages.join('')).toBe(full)
  // A page of one unit must grow to two to hold 😀, and with a max_chars of 7 the cap of 6 still
  // applies.
  expect(pages.filter((page) => !page.isWellFormed() || page.length > 6)).toEqual([])
})

test('an offset beyond the end returns an empty last page', () => {
  // Strict equality also fails if next_offset is present but undefined. The offset 9 comes back as
  // 3, the length of the text.
  expect(paginateText('abc', { offset: 9 }, { maxChars: 5, cap: 6 })).toStrictEqual({
    text: '',
    offset: 3,
    returned_chars: 0,
    total_chars: 3,
    has_more: false,
  })
})

test.each([
  [
    'blocks and inline tags',
    '<h1>Tide</h1><p>un<b>believ</b>able <i>sea</i>\n  level<br>low</p>',
    'Tide\n\nunbelievable sea level\nlow',
  ],
  ['what nobody reads', '<style>p{}</style><script>a<b</script><!-- c --><p> </p><img alt="x">', ''],
  ['an empty title of XHTML', '<html><head><title/></head><body><p>Page</p></body></html>', 'Page'],
  ['soft hyphens', '<p>Brü&shy;cken\u00adbau</p>', 'Brückenbau'],
  ['references', '<p>a &lt; b &amp; c&#x4E2D;</p>', 'a < b & c中'],
  [
    'cells and code',
    '<table><tr><td>a</td><td>b</td></tr><tr><td>c</td></tr></table><pre>x\n  y</pre>',
    'a b\nc\n\nx\n  y',
  ],
  ['a text without tags', ' if a<b\n\nR&amp;D ?a=1&copy=2 ', 'if a<b\n\nR&D ?a=1&copy=2'],
  ['deep nesting', `${'<div>'.repeat(20_000)}deep`, 'deep'],
])('HTML becomes plain text: %s', (_name, html, text) => {
  expect(toPlainText(html)).toBe(text)
})

test('a long text that is converted in slices is complete, even with deep nesting', async () => {
  const [html, text] = ['<p>a &amp;  b\n😀<script>no</script> un<i>broken</i></p>', 'a & b 😀 unbroken']
  // A repetition has 55 code units, so the first piece of 32768 ends 43 units into one, inside
  // "broken". The million open tags exceed MAX_DEPTH, yet the paragraph after them must still come
  // out separately.
  const lines = await toPlainTextInSlices(`${html.repeat(20_000)}${'<b>'.repeat(1_000_000)}${html}`)
  expect(lines.split('\n\n')).toEqual(Array(20_001).fill(text))
}, 60_000)

test('the reference of a chapter keeps the colons of its href; an incomplete one is invalid', () => {
  expect(parseRef('chapter:abc:OEBPS/a:1.xhtml')).toEqual({ kind: 'chapter', id: 'abc', extra: 'OEBPS/a:1.xhtml' })
  expect(parseRef('book:a:b')).toEqual({ kind: 'book', id: 'a:b' })
  const none = ['chapter:abc', 'chapter:abc:', 'chapter::x', 'Book:abc', ':abc', 'book:', 'res:book:a:b', 7]
  // The filter keeps what parses, so an empty list means null for each.
  expect(none.filter(parseRef)).toEqual([])
})

test('an empty chapter is counted in the numbering', () => {
  const chapters = [
    { title: 'A', text: ' x ' },
    { title: '', text: '  ' },
    { title: '', text: 'y' },
  ]
  // Offset 6 is that of the heading "#3", after "A" and "x" with two line breaks each; chars
  // counts only the trimmed text below a heading.
  expect(bookTextFromChapters(chapters)).toEqual({
    text: 'A\n\nx\n\n#3\n\ny',
    toc: [
      { title: 'A', offset: 0, chars: 1 },
      { title: '#3', offset: 6, chars: 1 },
    ],
  })
})
