/*
 * Checks both directions of the exchange of feed lists as OPML text. `parseOpmlFeeds` has to
 * return titles, addresses and folders, an empty list for a document without feeds, and an error
 * for text that is not OPML. `buildOpml` is compared as a whole text, then parsed again to show
 * that escaped characters survive the round trip.
 */
import { expect, test } from 'vitest'
import { testFeed, testFolder } from '../../feeds/testing/testFeeds.ts'
import { buildOpml, parseOpmlFeeds } from './opml.ts'

test('an imported feed goes into the folder of its outermost named group, and gets the best title it has', () => {
  // The address c.test lies under an unnamed group, "Outer", "Inner" and the outline of another
  // feed, and still gets "Outer". An outline with neither `text` nor `title` is named by its
  // address.
  const text = `<OPML><body>
    <outline text="" title="Top" XMLURL=" http://a.test " htmlurl="site"/>
    <outline><outline title="Outer">
      <outline text="Inner"><outline xmlUrl="http://b.test">
        <outline text="R&amp;D" title="no" xmlUrl="http://c.test"/>
      </outline></outline>
    </outline></outline>
  </body></OPML>`
  expect(parseOpmlFeeds(text)).toEqual([
    { title: 'Top', url: 'http://a.test', siteUrl: 'site' },
    { title: 'http://b.test', url: 'http://b.test', folder: 'Outer' },
    { title: 'R&D', url: 'http://c.test', folder: 'Outer' },
  ])
})

test('only addresses that can be fetched are imported, among them those inside the others', () => {
  const reachable = ['RSSHUB://lakes', 'HTTPS://a.test/feed', 'feed://b.test/rss', 'feed:https://c.test/rss']
  // Each outline is left open, so it contains the next one. A refused address must not take the
  // feeds inside it along.
  const outlines = ['javascript:alert(1)', 'file:///etc/feed.xml', '/feed', ...reachable]
    .map((url) => `<outline text="Feed" xmlUrl="${url}">`)
    .join('')
  // Seven closing tags match the three refused and the four reachable addresses.
  const text = `<opml><body>${outlines}${'</outline>'.repeat(7)}</body></opml>`
  expect(parseOpmlFeeds(text).map(({ url }) => url)).toEqual([
    'RSSHUB://lakes',
    'HTTPS://a.test/feed',
    'http://b.test/rss',
    'https://c.test/rss',
  ])
})

test.each([
  ['an empty body', '<opml version="2.0"><body/></opml>'],
  ['only groups', '<opml><body><outline text="Group"/></body></opml>'],
  ['the export of no feeds', buildOpml([], [])],
])('%s holds no feeds', (_name, text) => {
  expect(parseOpmlFeeds(text)).toEqual([])
})

// The last text has an opml tag but is cut off, so it must not pass for a document without feeds.
test.each(['', '<rss><channel/></rss>', '<opml><body><outline text="cut'])(
  '%j is refused as a list of feeds',
  (text) => {
    expect(() => parseOpmlFeeds(text)).toThrow('Invalid OPML format')
  },
)

test('the export lists the folders that hold feeds, then the rest', () => {
  // The first feed's folder is not in the list given below, so the feed is written after the
  // groups, at the top level.
  const feeds = [
    testFeed({ id: 'a', title: `Tom's "<a>" & b`, folderId: 'gone', url: 'https://a.example/?x=1&copy=2' }),
    testFeed({ id: 'b', folderId: '自然', siteUrl: 'https://b.example' }),
  ]
  // The fixed date keeps the expected text the same on every run.
  const text = buildOpml(feeds, [testFolder({ id: 'Empty' }), testFolder({ id: '自然' })], new Date(0))
  expect(text).toBe(`<?xml version="1.0" encoding="utf-8"?>
<opml version="2.0">
  <head>
    <title>Velto订阅源</title>
    <dateCreated>Thu, 01 Jan 1970 00:00:00 GMT</dateCreated>
  </head>
  <body>
    <outline text="自然">
      <outline text="b" type="rss" xmlUrl="https://b.example/feed" htmlUrl="https://b.example"/>
    </outline>
    <outline text="Tom's &quot;&lt;a&gt;&quot; &amp; b" type="rss" xmlUrl="https://a.example/?x=1&amp;copy=2"/>
  </body>
</opml>
`)
  expect(parseOpmlFeeds(text)[1]).toEqual({ title: feeds[0]?.title, url: feeds[0]?.url })
})
