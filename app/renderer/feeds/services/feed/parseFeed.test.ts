/*
 * Feeds whole documents through `parseFeedText` and `normalizeFeedItem`, and compares the outcome
 * with the items that should be stored. Tests that need the parser go through `read`, while those
 * about single entries hand raw fields straight to `normalizeFeedItem` or `guidOf`. They share one
 * feed address as the base for relative links, and no state passes between them.
 */
import { expect, test } from 'vitest'
import type { ParsedFeedItem } from '../../feed.ts'
import { guidOf, normalizeFeedItem, type RawFeedEntry } from './normalizeFeedItem.ts'
import { parseFeedText } from './parseFeed.ts'

const ADDRESS = 'https://lakes.example/feeds/all.xml'
const NAMESPACES =
  'xmlns:content="http://purl.org/rss/1.0/modules/content/" xmlns:dc="http://purl.org/dc/elements/1.1/"'
/**
 * Months count from zero, so 4 is May. A bare `2026-05-01` is read as midnight in UTC, so both
 * ways of writing the date below must give this number.
 */
const MAY = Date.UTC(2026, 4, 1)

async function read(text: string) {
  const { entries, ...feed } = await parseFeedText(text, ADDRESS)
  return { ...feed, items: entries.map(normalizeFeedItem) }
}

const atom = (entry: string) =>
  read(`<feed xmlns="http://www.w3.org/2005/Atom"><entry><id>1</id>${entry}</entry></feed>`)

// The RSS title is escaped twice, and its `pubDate` must win over the `dc:date` of 2001. RDF has
// no guid, so one is made from the link. In Atom, the `self` and `edit` links must lose to the
// others, and in JSON the number 7 must become text.
test.each([
  [
    'RSS',
    `<rss ${NAMESPACES}><channel><title>Lakes &amp;amp; ice</title><link>/</link><item><guid> 7 </guid><title>Ice</title>
    <link>/ice</link><description>Thin</description><content:encoded><![CDATA[<p>Blue</p>]]></content:encoded>
    <pubDate>Fri, 01 May 2026 00:00:00 GMT</pubDate><dc:date>2001-01-01</dc:date></item></channel></rss>`,
    '7',
  ],
  [
    'RDF',
    `<rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#" xmlns="http://purl.org/rss/1.0/" ${NAMESPACES}>
    <channel><title>Lakes &amp; ice</title><link>https://lakes.example</link></channel><item><title>Ice</title><link>/ice</link>
    <description>Thin</description><content:encoded>Blue</content:encoded><dc:date>2026-05-01</dc:date></item></rdf:RDF>`,
    'link:7c78a125',
  ],
  [
    'Atom',
    `<feed xmlns="http://www.w3.org/2005/Atom"><title type="html">&lt;b>Lakes&lt;/b> &amp;amp; ice</title>
    <link rel="self" href="all.xml"/><link href="/"/><entry><id>7</id><title>Ice</title><link rel="edit" href="/edit"/>
    <link rel="alternate" href="/ice"/><summary>Thin</summary><content>Blue</content><updated>2026-05-01</updated></entry></feed>`,
    '7',
  ],
  [
    'JSON Feed',
    `{"version": "https://jsonfeed.org/version/1.1", "title": "Lakes & ice", "home_page_url": "/", "items": [{"id": 7,
    "title": "Ice", "external_url": "/ice", "content_text": "Thin", "content_html": "<p>Blue</p>", "date_published": "2026-05-01"}]}`,
    '7',
  ],
])('%s is read into the same form', async (_format, text, guid) => {
  expect(await read(text)).toEqual({
    title: 'Lakes & ice',
    siteUrl: 'https://lakes.example/',
    items: [
      {
        guid,
        title: 'Ice',
        link: 'https://lakes.example/ice',
        summary: 'Thin',
        contentHtml: '<p>Blue</p>',
        publishedAt: MAY,
      },
    ],
  })
})

// Without a type, only a closing tag or a `br` or `img` makes content HTML: `a <b and c` has none
// and is escaped, while `<p>Blue</p>` has one. A stated type outweighs that, so `</i>` in content
// of type `text` stays text. The XHTML row has no summary, so one is taken from the content.
test.each<[string, string, Partial<ParsedFeedItem>]>([
  [
    'text keeps what looks like tags',
    '<title>List&lt;T></title><summary>a &lt;b and c</summary><content type="text">&lt;i>x&lt;/i>\ny</content>',
    { title: 'List<T>', summary: 'a <b and c', contentHtml: '<p>&lt;i&gt;x&lt;/i&gt;</p><p>y</p>' },
  ],
  [
    'XHTML is markup',
    '<title type="xhtml"><div xmlns="http://www.w3.org/1999/xhtml">On <em>ice</em></div></title><content type="xhtml"><div xmlns="http://www.w3.org/1999/xhtml"><p>1 &lt; 2</p></div></content>',
    { title: 'On ice', summary: '1 < 2', contentHtml: '<p>1 &lt; 2</p>' },
  ],
  ['HTML that does not say so', '<content><![CDATA[<p>Blue</p>]]></content>', { contentHtml: '<p>Blue</p>' }],
])('the texts of an Atom feed are read by their type: %s', async (_name, entry, item) => {
  expect((await atom(entry)).items).toMatchObject([item])
})

test('the text of an entry in a JSON feed is its content when it has a summary too', async () => {
  // With no summary, `fromJson` would pass this text on as the summary source and leave the
  // content unset.
  const items = [{ id: '1', summary: 'Thin', content_text: 'a <b\nc' }]
  expect((await read(JSON.stringify({ version: 'https://jsonfeed.org/version/1.1', items }))).items).toMatchObject([
    { summary: 'Thin', contentHtml: '<p>a &lt;b</p><p>c</p>' },
  ])
})

test('relative addresses follow the xml:base of every element around them', async () => {
  // The bases build on each other: `/blog/`, then `/blog/2026/` for the link, then
  // `/blog/2026/media/` for the content alone.
  const { items } = await read(`<feed xmlns="http://www.w3.org/2005/Atom" xml:base="/blog/"><entry xml:base="2026/">
    <link href="ice/"/><content type="html" xml:base="media/">&lt;a href="a">a&lt;/a></content></entry></feed>`)
  expect(items).toMatchObject([
    {
      link: 'https://lakes.example/blog/2026/ice/',
      contentHtml: '<a href="https://lakes.example/blog/2026/media/a">a</a>',
    },
  ])
})

// `湖水` counts as two characters, so 1501 of them make 3002, long enough for a description to
// become the content too, while its summary is cut to 300 and an ellipsis. The emoji takes two
// UTF-16 units, the 300th and 301st, so a cut at 300 would split it; it is dropped whole.
test.each<[string, Partial<RawFeedEntry>, Partial<ParsedFeedItem>]>([
  [
    'nothing but blanks',
    { title: ' \n', link: ' ', contentHtml: ' ', published: 'soon' },
    { title: '（无标题）', link: null, summary: null, contentHtml: null, publishedAt: null },
  ],
  ['a link to a file', { link: 'file:///etc/notes.txt' }, { link: null }],
  [
    'a link that is a path of this machine',
    { link: '/home/ada/diary.txt' },
    { link: 'https://lakes.example/home/ada/diary.txt' },
  ],
  ['a script for a link', { link: 'javascript:alert(1)' }, { link: null }],
  [
    'blocks, styles and escapes',
    { summarySource: 'Ice<style>p{}</style><p>is <b>th</b>in</p><p>a\\nb<br>&amp;amp;</p><script>x</script>' },
    { summary: 'Ice is thin a b &' },
  ],
  ['a summary of only a picture', { summarySource: '<img src="a">', contentHtml: '<p>Blue</p>' }, { summary: 'Blue' }],
  [
    'a whole article in the description',
    { summarySource: `<p>${'湖水'.repeat(1501)}</p>` },
    { summary: `${'湖水'.repeat(150)}…`, contentHtml: `<p>${'湖水'.repeat(1501)}</p>` },
  ],
  [
    'a whole article as plain text',
    { summarySource: `1 < 2 &amp; 3\n\n${'湖水'.repeat(1501)}` },
    { contentHtml: `<p>1 &lt; 2 &amp; 3</p><p>${'湖水'.repeat(1501)}</p>` },
  ],
  [
    'a long description beside the content',
    { summarySource: '湖'.repeat(3001), contentHtml: '<p>Blue</p>' },
    { contentHtml: '<p>Blue</p>' },
  ],
  ['a long summary', { summarySource: '湖'.repeat(301) }, { summary: `${'湖'.repeat(300)}…` }],
  ['an emoji at the cut', { summarySource: `${'湖'.repeat(299)}🌊` }, { summary: `${'湖'.repeat(299)}…` }],
  [
    'hostile content',
    {
      link: '/2026/ice',
      contentHtml:
        '<form><input name=parentNode></form><img src="a.png" onerror="x()"><img src="asset://localhost/%2Fhome%2Fme.png"><script>x()</script><a href="javascript:x()">a</a>',
    },
    { contentHtml: '<img src="https://lakes.example/2026/a.png" referrerpolicy="no-referrer"><a>a</a>' },
  ],
])('an entry with %s is made fit to be stored and shown', (_name, entry, item) => {
  // No row sets `contentBase`, so the picture `a.png` is resolved against the entry's own link and
  // lands in `/2026/`, not in `/feeds/`.
  expect(normalizeFeedItem({ linkBase: ADDRESS, ...entry })).toMatchObject(item)
})

test('an entry without a guid is recognised by its link without tracking parameters, or else by its title', () => {
  const guid = (entry: Partial<RawFeedEntry>) => guidOf({ linkBase: ADDRESS, ...entry })
  // The tracking parameter goes whatever its case, as do the last slash and the fragment, but
  // `page` stays because it tells articles apart.
  expect(guid({ link: 'https://a.example/ice/?UTM_source=x&page=2#top' })).toBe(
    guid({ link: 'https://a.example/ice?page=2' }),
  )
  expect(guid({ link: 'https://a.example/ice?page=2' })).not.toBe(guid({ link: 'https://a.example/ice?page=3' }))
  // `a/#top` is shortened to `a` before hashing, and the title is trimmed to the same, so the
  // digits agree and only the prefix keeps the two apart.
  expect([guid({ link: 'a/#top' }), guid({ title: ' a ' })]).toEqual(['link:0002b606', 'title:0002b606'])
})

test('entities that a feed defines are not expanded, and a document that is not a feed is refused', async () => {
  // Each entity is ten of the one before, so `e9` would stand for a billion times `lol`, or three
  // billion characters.
  const bomb = Array.from({ length: 9 }, (_, level) => `<!ENTITY e${level + 1} "${`&e${level};`.repeat(10)}">`).join('')
  const text = `<!DOCTYPE rss [<!ENTITY e0 "lol">${bomb}]><rss><channel><title>&e9;</title></channel></rss>`
  expect(await read(text)).toEqual({ title: '&e9;', siteUrl: null, items: [] })
  await expect(read('<html><body>Hello</body></html>')).rejects.toThrow('Unrecognized feed format')
  await expect(read('<rss><channel><title>Cut</title><item><tit')).rejects.toThrow('Invalid feed format')
})
