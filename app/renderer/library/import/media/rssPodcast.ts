// Podcasts with a feed: those of one hosting service, and every link that is a feed itself.

import { parseHtml } from '../parseMarkup.ts'
import { cleanImportTitle, UNTITLED_EPISODE } from '../title.ts'
import { fetchImageAsDataUrl, fetchPage, fetchPageText } from '../web/webPage.ts'
import { isOnHost, isOnSite, pathOf } from '../web/webSites.ts'
import type { PodcastResolver } from './podcastResolver.ts'

/** Other sites with a page for each episode that names the podcast's feed. */
const EXTRA_HOSTS = ['podnews.net']
const FEED_PATH = /\/(rss|feed)\/?$/i

export const rssPodcast: PodcastResolver = {
  isEpisodeUrl: (link) =>
    isOnSite(link, 'fireside') || EXTRA_HOSTS.some((host) => isOnHost(link, host)) || FEED_PATH.test(pathOf(link)),

  async resolve(link, storedTitle) {
    const isFeed = FEED_PATH.test(pathOf(link))
    const text = await fetchPageText(isFeed ? link : await findFeed(link))
    const feed = new DOMParser().parseFromString(text.trimStart(), 'text/xml')
    if (feed.querySelector('parsererror')) throw new Error('RSS_PARSE_FAILED')
    const item = isFeed ? pickByTitle(feed, storedTitle) : pickByPage(feed, link)
    const audioUrl = soundOf(item)?.getAttribute('url')
    if (!audioUrl) throw new Error('RSS_ENCLOSURE_NOT_FOUND')
    const channel = feed.querySelector('channel') ?? feed
    const cover = pictureOf(item) ?? pictureOf(channel) ?? channel.querySelector('url')?.textContent.trim()
    return {
      episodeUrl: link,
      audioUrl,
      title: titleOf(item),
      podcastName: channel.querySelector('title')?.textContent.trim() || 'Podcast',
      coverData: await fetchImageAsDataUrl(cover),
    }
  },
}

async function findFeed(episodePage: string): Promise<string> {
  const { text, address } = await fetchPage(episodePage)
  const page = parseHtml(text)
  const named = page.querySelector('link[type="application/rss+xml"]')?.getAttribute('href')
  return new URL(named || '/rss', address).href
}

/**
 * Returns the newest episode, or the one with the stored title, which newer ones may have followed. Titles that were
 * stored earlier may hold several blanks in a row.
 */
function pickByTitle(feed: Document, storedTitle: string | undefined): Element {
  const wanted = storedTitle && cleanImportTitle(storedTitle)
  return pickItem(feed, (item) => !wanted || cleanImportTitle(titleOf(item) || UNTITLED_EPISODE) === wanted)
}

function pickByPage(feed: Document, episodePage: string): Element {
  return pickItem(feed, (candidate) => {
    const link = [...candidate.children].find(({ nodeName }) => nodeName === 'link')?.textContent.trim() ?? ''
    // The host may differ: feeds are moved from one to another.
    return link !== '' && comparablePath(link) === comparablePath(episodePage)
  })
}

function pickItem(feed: Document, isWanted: (item: Element) => boolean): Element {
  const items = [...feed.querySelectorAll('item')]
  if (items.length === 0) throw new Error('RSS_NO_ITEMS')
  const item = items.find(isWanted)
  if (!item) throw new Error('RSS_EPISODE_NOT_FOUND')
  return item
}

/** Some feeds attach the episode's picture in the same way as its sound. */
function soundOf(item: Element): Element | undefined {
  const attached = [...item.querySelectorAll('enclosure')]
  return attached.find((file) => !file.getAttribute('type')?.startsWith('image/'))
}

const titleOf = (item: Element) => item.querySelector('title')?.textContent.trim() ?? ''

const comparablePath = (link: string) => (pathOf(link) || link).replace(/\/$/, '')

/** Returns the address in "itunes:image". The plain element "image" has no such attribute. */
function pictureOf(parent: Element | Document): string | null | undefined {
  const images = [...parent.getElementsByTagNameNS('*', 'image')]
  return images.map((image) => image.getAttribute('href')).find(Boolean)
}
