// The store's methods that follow feeds: one by its address, or many from a list.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../../i18n/index.ts'
import { platformFetch } from '../../platform/index.ts'
import type { Feed, FeedImportEntry } from '../feed.ts'
import type { FeedDiscovery } from '../feedDiscovery.ts'
import { insertFeed, setFeedFolder } from '../feedRepo.ts'
import { isRsshubUrl, resolveFeedUrl } from '../rsshub.ts'
import type { FeedAnswer } from '../services/feed/feedRequest.ts'
import { type Inbox, logLoadFailure, pendingUnsubscribes } from './inboxLists.ts'
import type { FeedMethods } from './inboxState.ts'
import type { Refreshing } from './refreshing.ts'

/**
 * The wait is long enough for a few feeds that respond. One that does not would delay the notice, and its Undo, for 15
 * s.
 */
const FIRST_FETCH_WAIT_MS = 1500

const feedDiscoveryModule = () => import('../feedDiscovery.ts')

export function following(
  { get, feeds, reload }: Inbox,
  { fetchAndShow }: Refreshing,
): Pick<FeedMethods, 'addFeed' | 'importFeeds' | 'followDirectoryFeeds'> {
  const followedAt = (url: string) => get().feeds.find((feed) => feed.url === url)

  function refuseFollowed(url: string): void {
    if (followedAt(url)) throw new Error(i18n.t('feeds:addSource.allSubscribed'))
  }

  async function storeIcon(feed: Feed, iconUrl: string | undefined): Promise<void> {
    const { fetchFeedIcon } = await feedDiscoveryModule()
    const iconDataUrl = await fetchFeedIcon(iconUrl, feed.siteUrl ?? resolveFeedUrl(feed.url))
    if (iconDataUrl) await get().updateFeed(feed.id, { iconDataUrl })
  }

  async function follow({ title, url, siteUrl, folder }: FeedImportEntry, otherwise: string | null): Promise<string> {
    const name = folder?.trim()
    const named =
      name && (get().folders.find((known) => known.name.trim() === name) ?? (await get().createFolder(name)))
    const folderId = named ? named.id : otherwise
    return (await reclaim(url, folderId)) ?? (await insertFeed({ title, url, siteUrl: siteUrl ?? null, folderId })).id
  }

  /** Waits `FIRST_FETCH_WAIT_MS` at most. Slower feeds are fetched in the background, which the screen shows. */
  function beginFirstFetches(): Promise<void> {
    return new Promise((resolve) => {
      setTimeout(resolve, FIRST_FETCH_WAIT_MS)
      get().refreshNow().catch(logLoadFailure).finally(resolve)
    })
  }

  return {
    async addFeed(address, folderId = null) {
      refuseFollowed(address.trim())
      const found: FeedDiscovery | null = isRsshubUrl(address)
        ? { feedUrl: address.trim() }
        : await (await feedDiscoveryModule()).discoverFeedOrFail(address)
      if (!found) throw new Error(i18n.t('feeds:errors.noPublicFeed'))
      const url = found.feedUrl
      const { requestText } = await import('../services/feed/feedRequest.ts')
      // One answer gives the title and the first items, or the error that the feed then shows.
      const answer = found.answer ?? requestText(resolveFeedUrl(url), platformFetch)
      const { title, siteUrl } = await describeFeed(url, answer)

      refuseFollowed(url)
      if (await reclaim(url, folderId)) await reload()
      const feed = followedAt(url) ?? (await insertFeed({ title, url, siteUrl, folderId }))
      await feeds.load()
      storeIcon(feed, found.iconUrl).catch(() => {}) // the feed then shows its title's first letter
      await fetchAndShow(feed, answer)
      return followedAt(url) ?? feed
    },

    async importFeeds(entries, folderId = null) {
      const known = new Set(get().feeds.map(({ url }) => url))
      const followed: string[] = []
      const failures: unknown[] = []
      for (const entry of entries) {
        if (known.has(entry.url)) continue
        try {
          followed.push(await follow(entry, folderId))
          known.add(entry.url)
        } catch (error) {
          failures.push(error)
        }
      }
      if (followed.length === 0 && failures.length > 0) throw failures[0]
      await feeds.load()
      if (followed.length > 0) await beginFirstFetches()
      await reload()
      return followed
    },

    followDirectoryFeeds: (entries, folderId) =>
      get().importFeeds(
        entries.map(({ title, url }) => ({ title, url })),
        folderId,
      ),
  }
}

/** Keeps the feed with this address if it is waiting to be unsubscribed, and returns its id; otherwise null. */
async function reclaim(url: string, folderId: string | null): Promise<string | null> {
  const [id] = [...pendingUnsubscribes].find(([, waiting]) => waiting.url === url && !waiting.batch.settled) ?? []
  if (!id) return null
  pendingUnsubscribes.delete(id)
  await setFeedFolder(id, folderId)
  return id
}

/** Reads the feed's title and site. Throws only for a route: any other address was checked by the discovery. */
async function describeFeed(
  url: string,
  answer: FeedAnswer | Promise<FeedAnswer>,
): Promise<Pick<Feed, 'title' | 'siteUrl'>> {
  try {
    const received = await answer
    const { parseFeedAnswer } = await import('../services/feed/parseFeed.ts')
    return await parseFeedAnswer(received)
  } catch (error) {
    if (isRsshubUrl(url)) throw new Error(i18n.t('feeds:errors.rssHubFailed', { reason: messageOf(error) }))
    return { title: new URL(url).hostname, siteUrl: null }
  }
}
