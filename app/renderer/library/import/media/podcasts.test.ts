// Episodes from stand-in sites: their links lead to a sound file, or to the reason why there is none.

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { browserPlatform } from '../../../platform/browser.ts'
import { setPlatform } from '../../../platform/index.ts'
import { pickParser } from '../importBook.ts'
import { openTestSite, type TestSite } from '../testing/testSite.ts'
import { podcastParser, resolvePodcastEpisode } from './podcastParser.ts'

let site: TestSite

beforeAll(async () => {
  site = await openTestSite()
  // The test site's origin stands for both services. Of the two resolvers the Xiaoyuzhou one is
  // asked first, so paths such as /episode/6f go to it and the others, such as /a, to the feed
  // resolver.
  vi.stubGlobal('velto', { services: site.services('xiaoyuzhou', 'fireside') })
  setPlatform(browserPlatform)
})
afterAll(() => {
  site.close()
  vi.unstubAllGlobals()
})
beforeEach(() => {
  site.answers = { '/cover.png': [200, 'image/png', 'png'] }
})

const COVER = `data:image/png;base64,${btoa('png')}`
const resolve = (path: string) => resolvePodcastEpisode(site.origin + path)

/** Returns an episode's page with the data that it was made from. */
const episodePage = (episode: object | null, head = '') => `<html><head>${head}</head><body><div id="__next"></div>
  <script id="__NEXT_DATA__" type="application/json">${JSON.stringify({ props: { pageProps: { episode } } })}</script></body></html>`

test('an episode with a page of its own is found in the data of that page', async () => {
  const image = { smallPicUrl: `${site.origin}/cover.png` }
  const episode = { title: '湖', payType: 'FREE', isPrivateMedia: false, podcast: { title: '湖边' }, image }
  site.answers['/episode/6f'] = episodePage({ ...episode, media: { source: { url: 'https://m/1.m4a' } } })
  const found = { title: '湖', podcastName: '湖边', coverData: COVER, audioUrl: 'https://m/1.m4a' }
  // The query is sent along with the path: /episode/6f?s=1 has no answer of its own, so the site
  // gives 404. catch(String) turns the error into text that can be compared.
  expect(await resolve('/episode/6f?s=1').catch(String)).toBe('Error: HTTP 404')
  expect(await resolve('/episode/6f')).toEqual({ ...found, episodeUrl: `${site.origin}/episode/6f` })
  expect(await podcastParser.quickParse({ type: 'path', path: `${site.origin}/episode/6f` })).toEqual({
    title: '湖',
    author: '湖边',
    language: '',
    coverData: COVER,
    toc: [],
    format: 'transcript',
    sourceUrl: `${site.origin}/episode/6f`,
  })
})

test('an episode is found in the head of its page when the page has no data about it', async () => {
  // Here content stands before property in one tag and after it in the other; both are found
  // because attributes are read from the parsed page.
  const head = '<meta content="https://m/2.m4a" property="og:audio"><meta property="og:title" content="氮">'
  site.answers['/episode/6f'] = episodePage(null, head)
  expect(await resolve('/episode/6f')).toMatchObject({ audioUrl: 'https://m/2.m4a', title: '氮', coverData: null })
})

// The first row has a sound address and must fail all the same: payment is checked before the
// address is read.
test.each([
  [{ payType: 'PAY_EPISODE', enclosure: { url: 'https://m/1.m4a' } }, 'XIAOYUZHOU_PRIVATE_MEDIA'],
  [{ isPrivateMedia: true }, 'XIAOYUZHOU_PRIVATE_MEDIA'],
  [{ title: '湖' }, 'XIAOYUZHOU_AUDIO_NOT_FOUND'],
])('an episode with the data %j fails with %s', async (episode, code) => {
  site.answers['/episode/6f'] = episodePage(episode)
  await expect(resolve('/episode/6f')).rejects.toThrow(code)
})

/**
 * The text starts with a line break, and XML allows nothing before its declaration, so this feed
 * is readable only because the resolver trims the start. The plain image points to a missing
 * picture; a result with COVER proves that itunes:image won.
 */
const feed = (items: string) => `
  <?xml version="1.0" encoding="UTF-8"?><rss version="2.0" xmlns:itunes="http://www.itunes.com/dtds/podcast-1.0.dtd"
  xmlns:atom="http://www.w3.org/2005/Atom"><channel><atom:link href="/rss" rel="self"/><title>Lakes &amp; rivers</title>
  <image><url>${site.origin}/none.png</url></image><itunes:image href="${site.origin}/cover.png"/>${items}</channel></rss>`
const item = (title: string, link: string, sound = `<enclosure url="https://m/${title}.mp3" type="audio/mpeg"/>`) =>
  `<item><title><![CDATA[ ${title} ]]></title><link>${link}</link>${sound}</item>`
const sendFeed = (path: string, items: string) => {
  site.answers[path] = [200, 'application/rss+xml', feed(items)]
}

test('an episode is found in the feed that its page names, wherever the feed has moved', async () => {
  // The wanted episode comes second, on another host and with a closing slash, so neither taking
  // the first item nor comparing whole addresses would find it.
  const items = item('b', 'https://old.host/b') + item('a', 'https://old.host/a/')
  sendFeed('/feeds/lakes.xml', items)
  site.answers['/a'] = '<link rel="alternate" type="application/rss+xml" href="/feeds/lakes.xml"><p>Notes</p>'
  const common = { podcastName: 'Lakes & rivers', coverData: COVER }
  const a = { ...common, title: 'a', audioUrl: 'https://m/a.mp3', episodeUrl: `${site.origin}/a` }
  expect(await resolve('/a')).toEqual(a)
  // The feed of a page that names none lies at the usual address.
  sendFeed('/rss', items)
  site.answers['/a'] = '<p>Notes</p>'
  expect(await resolve('/a')).toEqual(a)
  // A link to the feed itself names no episode, so without a title the first item is taken, and
  // the feed's address is stored.
  expect(await resolve('/rss')).toEqual({
    ...a,
    title: 'b',
    audioUrl: 'https://m/b.mp3',
    episodeUrl: `${site.origin}/rss`,
  })
})

test('the sound of an episode is found behind its picture', async () => {
  const both =
    '<enclosure url="https://m/a.jpg" type="image/jpeg"/><enclosure url="https://m/a.mp3" type="audio/mpeg"/>'
  sendFeed('/rss', item('a', '/a', both))
  expect(await resolve('/rss')).toMatchObject({ audioUrl: 'https://m/a.mp3' })
})

test('after newer episodes have come out, the link to a podcast still gives the imported episode', async () => {
  // These enclosures have no type, which the resolver accepts as sound: it passes over only those
  // whose type starts with image/.
  const [spaced, untitled] = ['spaced', 'untitled'].map((name) => `<enclosure url="https://m/${name}.mp3"/>`)
  sendFeed('/rss', item('c', '/c') + item('b', '/b') + item('b\u00a0 c', '/bc', spaced) + item('', '/a', untitled))
  const soundOf = async (title?: string) => (await resolvePodcastEpisode(`${site.origin}/rss`, title)).audioUrl
  expect(await soundOf()).toBe('https://m/c.mp3')
  expect(await soundOf('b')).toBe('https://m/b.mp3')
  expect(await soundOf('b\u00a0 c')).toBe('https://m/spaced.mp3')
  // An episode without a title is stored under this placeholder, so the empty title in the feed
  // must match it.
  expect(await soundOf('未命名单集')).toBe('https://m/untitled.mp3')
  await expect(soundOf('gone')).rejects.toThrow('RSS_EPISODE_NOT_FOUND')
})

// The page /a names no feed, so each row is read from /rss. Row one is broken XML; in row three
// the empty link of c must not count as a match; in row four the episode is found but has no
// sound.
test.each([
  ['<p>Sorry', 'RSS_PARSE_FAILED'],
  ['', 'RSS_NO_ITEMS'],
  [item('b', 'https://old.host/b') + item('c', ''), 'RSS_EPISODE_NOT_FOUND'],
  [item('a', 'https://old.host/a', ''), 'RSS_ENCLOSURE_NOT_FOUND'],
])('a feed with %j fails with %s', async (items, code) => {
  site.answers['/a'] = '<p>Notes</p>'
  sendFeed('/rss', items)
  await expect(resolve('/a')).rejects.toThrow(code)
})

test('links to platforms that keep their audio are refused as such, and a blog is no podcast', async () => {
  const [apple, blog] = ['https://podcasts.apple.com/us/podcast/id1?i=2', 'https://a.org/notes']
  const isPodcast = (path: string) => pickParser({ type: 'path', path }) === podcastParser
  // Apple and Spotify links are claimed although they cannot be resolved; otherwise a later parser
  // could take them as web pages, and the reason would be lost. The /feed/ link counts by its path
  // alone, whatever its host.
  expect([apple, blog, 'https://a.org/feed/', 'https://open.spotify.com/episode/1'].map(isPodcast)).toEqual([
    true,
    false,
    true,
    true,
  ])
  await expect(resolvePodcastEpisode(apple)).rejects.toThrow('UNSUPPORTED_PODCAST_SOURCE')
  await expect(resolvePodcastEpisode(blog)).rejects.toThrow('NOT_A_PODCAST')
})
