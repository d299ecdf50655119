import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Fetch } from '../platform/adapter.ts'
import { discoverFeed, discoverFeedOrFail, fetchFeedIcon } from './feedDiscovery.ts'
import { DEFAULT_RSSHUB_INSTANCE, readRsshubInstance, resolveFeedUrl, saveRsshubInstance } from './rsshub.ts'
import { openFeedSite, rssText } from './testing/feedSite.ts'

const site = await openFeedSite()
const { origin } = site
const FEED = rssText({ title: 'Lakes' })
/** Returns what was found, without the feed itself. */
async function discover(...typed: Parameters<typeof discoverFeed>) {
  const found = await discoverFeed(...typed)
  // The answer holds the whole text of the feed, which would clutter the comparisons.
  delete found?.answer
  return found
}
const link = (type: string, href: string, title = '') =>
  `<link rel="alternate" type="${type}" href="${href}" title="${title}">`

afterAll(() => site.close())
afterEach(() => vi.restoreAllMocks())
beforeEach(() => void Object.assign(site, { answers: {}, requests: [] }))

test('the address of a feed is accepted as it is, also when its server sends the feed as plain text', async () => {
  site.answers['/a'] = [200, 'text/plain', FEED]
  expect(await discover(` ${origin}/a `)).toEqual({ feedUrl: `${origin}/a` })
})

test('a page leads to every feed that it announces, each once, also after a redirect', async () => {
  site.answers['/old'] = [301, '', '', { Location: '/blog/' }]
  site.answers['/blog/'] = `<link rel="Shortcut Icon" href="i.png">${link('text/html', '/de')}
    ${link('application/json+oembed', '/embed')}${link('application/json', '/api')}${link('application/rss+xml', 'file:///a')}
    ${link('application/RSS+xml', 'rss', ' Posts ')}${link('application/atom+xml', '/blog/rss')}${link('application/json', '/json')}`
  site.answers['/embed'] = site.answers['/api'] = [200, 'application/json', '{"version": "1.0", "title": "Lakes"}']
  site.answers['/json'] = [
    200,
    'application/json',
    '{"version": "https://jsonfeed.org/version/1", "title": "Lakes", "items": []}',
  ]
  expect(await discover(`${origin}/old`)).toEqual({
    feedUrl: `${origin}/blog/rss`,
    iconUrl: `${origin}/blog/i.png`,
    candidates: [{ url: `${origin}/blog/rss`, title: 'Posts' }, { url: `${origin}/json` }],
  })
})

test('the usual paths of a site are tried in turn when its page announces no feed', async () => {
  // `/feed` answers with a page, so an answer alone is not enough: the search must go on to the
  // next path.
  site.answers['/blog/post?a'] = site.answers['/feed'] = link('application/json+oembed', '/embed')
  expect(await discover(`${origin}/blog/post?a`)).toBeNull()
  site.answers['/rss.xml'] = site.answers['/atom.xml'] = FEED
  // `/rss.xml` wins over `/atom.xml` because it is tried first. Both are looked for at the root of
  // the site, not under `/blog`.
  expect(await discover(`${origin}/blog/post?a`)).toEqual({
    feedUrl: `${origin}/rss.xml`,
    iconUrl: `${origin}/favicon.ico`,
  })
  // Without a page there is nothing to read an icon from, but the paths are still tried.
  expect(await discover(`${origin}/missing`)).toEqual({ feedUrl: `${origin}/rss.xml` })
})

test('a site that does not respond is requested only once', async () => {
  // Taken before the spy is set, or the replacement would call itself. `bind` keeps the receiver
  // that the static method needs.
  const timeout = AbortSignal.timeout.bind(AbortSignal)
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => timeout(20))
  site.answers['/'] = null
  const counted = vi.fn(fetch)
  expect(await discover(origin, counted)).toBeNull()
  // The first timeout marks the origin as silent, so the five usual paths are given up without a
  // request.
  expect(counted).toHaveBeenCalledOnce()
})

test('an address without a scheme is opened over https, and only web addresses are requested', async () => {
  const answering = vi.fn<Fetch>(async () => new Response(FEED))
  expect(await discover('lakes.example/feed', answering)).toEqual({ feedUrl: 'https://lakes.example/feed' })
  for (const address of ['file:///etc/feed.xml', 'two words', '']) expect(await discover(address, answering)).toBeNull()
  // The one call is that of the first address; the other three are refused before any request.
  expect(answering).toHaveBeenCalledOnce()
})

test('an address without a scheme is opened without encryption where the site has none', async () => {
  const noEncryption = new Error(
    'fetch failed: 40A7:error:0A00010B:SSL routines:tls_validate_record_header:wrong version',
  )
  const fetchPlain: Fetch = async (url) => {
    if (String(url).startsWith('https:')) throw noEncryption
    return new Response(FEED)
  }
  expect(await discover('lakes.example/feed', fetchPlain)).toEqual({ feedUrl: 'http://lakes.example/feed' })
  const reasons: string[] = []
  // A scheme that was typed is kept, so there is no second try over http. The usual paths fail as
  // well, but only the first failure is reported.
  await discoverFeed('https://lakes.example/feed', fetchPlain, (reason) => reasons.push(reason))
  expect(reasons).toEqual(['The site offers no encrypted connection'])
})

test('an address that is not one of the web is refused with what to type', async () => {
  await expect(discoverFeedOrFail('file:///etc/feed.xml')).rejects.toThrow('It starts with http://')
})

test('a feed gets the icon of its site when its own is too large or an SVG, which could freeze the lists', async () => {
  site.answers['/small'] = [200, 'image/png; q=1', 'a']
  // The limit is 64 KiB, which is 65,536 bytes.
  site.answers['/large'] = [200, 'image/png', new Uint8Array(70_000)]
  site.answers['/drawing'] = [200, 'image/SVG+xml', '<svg/>']
  site.answers['/favicon.ico'] = [200, 'application/octet-stream', 'b']
  expect(await fetchFeedIcon(`${origin}/small`, origin)).toBe('data:image/png;base64,YQ==')
  // The type sent names no image, so `image/x-icon` is used. The icon is looked for at the root,
  // although the site's address ends in `/blog/`.
  expect(await fetchFeedIcon(`${origin}/large`, `${origin}/blog/`)).toBe('data:image/x-icon;base64,Yg==')
  expect(await fetchFeedIcon(`${origin}/drawing`, origin)).toBe('data:image/x-icon;base64,Yg==')
  // With no site address there is no second place to look, even though `/favicon.ico` would
  // answer.
  expect(await fetchFeedIcon(`${origin}/missing`, null)).toBeNull()
})

test('an RSSHub route is requested from the instance that the user chose', () => {
  // Must come before the first save, while no choice is stored.
  expect(readRsshubInstance()).toBe(DEFAULT_RSSHUB_INSTANCE)
  expect(saveRsshubInstance('hub.example/ ')).toBe('https://hub.example')
  expect(resolveFeedUrl(' RSSHUB:////lakes/Ice')).toBe('https://hub.example/lakes/Ice')
  // A blank entry goes back to the default instance.
  saveRsshubInstance(' ')
  expect(resolveFeedUrl('rsshub://a')).toBe(`${DEFAULT_RSSHUB_INSTANCE}/a`)
})
