// For tests under jsdom and of the real window: a site on loopback that publishes feeds. Pages, icons, errors and
// silence go into its `answers`.

import { escapeHtml } from '../../library/articles/plainText.ts'
import { openTestSite, type TestSite } from '../../library/import/testing/testSite.ts'

export interface TestEntry {
  /** The title is also the item's guid, unless that is given. */
  title: string
  guid?: string
  link?: string
  /** HTML, like the content. */
  summary?: string
  content?: string
  published?: number
}

export interface TestChannel {
  title: string
  entries?: readonly TestEntry[]
}

export interface FeedSite extends TestSite {
  /** Serves the feed as RSS from now on, with an ETag that it honours, and returns its address. */
  publish(path: string, channel: TestChannel, options?: { delayMs?: number }): string
}

export async function openFeedSite(): Promise<FeedSite> {
  const site = await openTestSite()
  let version = 0
  const publish: FeedSite['publish'] = (path, channel, { delayMs = 0 } = {}) => {
    const ETag = `"${++version}"`
    const text = rssText(channel, site.origin)
    site.answers[path] = async ({ headers }) => {
      if (delayMs > 0) await new Promise((resolve) => setTimeout(resolve, delayMs))
      return headers['if-none-match'] === ETag ? [304, ''] : [200, 'application/rss+xml', text, { ETag }]
    }
    return site.origin + path
  }
  return Object.assign(site, { publish })
}

export function rssText({ title, entries = [] }: TestChannel, siteUrl?: string): string {
  const items = entries.map(({ title, guid = title, link, summary, content, published }) => {
    const pubDate = published === undefined ? undefined : new Date(published).toUTCString()
    return `<item>${elements({ title, guid, link, description: summary, 'content:encoded': content, pubDate })}</item>`
  })
  return `<?xml version="1.0"?>
<rss version="2.0" xmlns:content="http://purl.org/rss/1.0/modules/content/">
<channel>${elements({ title, link: siteUrl })}${items.join('\n')}</channel>
</rss>`
}

function elements(texts: Record<string, string | undefined>): string {
  return Object.entries(texts)
    .map(([name, text]) => (text ? `<${name}>${escapeHtml(text)}</${name}>` : ''))
    .join('')
}
