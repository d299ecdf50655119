// Finds the feed behind whatever address is pasted: the address itself, the feeds that its page announces, or one of
// the paths where sites usually keep theirs. And the icon to show beside it.

import { i18n } from '../i18n/index.ts'
import { toDataUrl } from '../library/dataUrl.ts'
import { openPage } from '../library/import/web/pageDocument.ts'
import type { Fetch } from '../platform/adapter.ts'
import { platformFetch } from '../platform/index.ts'
import { readBody } from '../platform/streamedResponse.ts'
import { isSvg } from './feed.ts'
import { FEED_USER_AGENT, type FeedAnswer, requestText, webAddress } from './services/feed/feedRequest.ts'
import { fetchFailureText, lacksEncryption } from './services/feed/fetchFailure.ts'
import { parseFeedAnswer } from './services/feed/parseFeed.ts'

const FEED_PATH_CANDIDATES = ['/feed', '/rss.xml', '/atom.xml', '/index.xml', '/feed.xml']
/** The types under which pages also announce their API and their embeddable form. */
const DOUBTFUL_TYPE = /oembed|^\s*application\/json/i
const DOUBTFUL_LINKS_MAX = 5
const ICON_MAX_BYTES = 64 * 1024
const ICON_TIMEOUT_MS = 8000

export interface FeedCandidate {
  url: string
  title?: string
}

export interface FeedDiscovery {
  feedUrl: string
  /** The feed itself, if it was requested to find out that it is one. */
  answer?: FeedAnswer
  iconUrl?: string | undefined
  /** Given only when the page announces several feeds; the first is `feedUrl`. */
  candidates?: FeedCandidate[]
}

/** Resolves to null for every failure. */
type QuietRequest = (url: string, onFailure?: (error: unknown) => void) => Promise<FeedAnswer | null>

/** Returns null when the page opens but leads to no feed. Throws the reason, for the user, when it does not open. */
export async function discoverFeedOrFail(typed: string): Promise<FeedDiscovery | null> {
  if (!webAddress(withScheme(typed))) throw new Error(i18n.t('feeds:errors.notWebAddress'))
  let reason: string | undefined
  const found = await discoverFeed(typed, platformFetch, (why) => {
    reason = why
  })
  if (found || reason === undefined) return found
  throw new Error(i18n.t('feeds:errors.siteUnreachable', { reason }))
}

/**
 * Never rejects. An address without a scheme is taken for a web address, with or without encryption. When the address
 * does not open, `onUnreachable` receives the reason, and the usual paths of its site are still tried.
 */
export async function discoverFeed(
  typed: string,
  fetch: Fetch = platformFetch,
  onUnreachable?: (reason: string) => void,
): Promise<FeedDiscovery | null> {
  let address = withScheme(typed)
  if (!webAddress(address)) return null
  const request = quietRequests(fetch)
  let failure: unknown
  const open = (url: string) =>
    request(url, (error) => {
      failure = error
    })
  let answer = await open(address)
  if (!answer && !typed.includes('://') && lacksEncryption(failure)) {
    address = withScheme(typed, 'http')
    answer = await open(address)
  }
  if (!answer) onUnreachable?.(fetchFailureText(failure))
  if (answer && looksLikeFeed(answer) && (await isFeed(answer))) return { feedUrl: address, answer }

  const page = answer && openPage(answer.text, answer.address)
  const iconUrl = page ? iconOf(page) : undefined
  const candidates = page ? await announcedFeeds(page, request) : []
  if (candidates[0]) return { feedUrl: candidates[0].url, iconUrl, ...(candidates.length > 1 && { candidates }) }

  for (const path of FEED_PATH_CANDIDATES) {
    const feedUrl = new URL(path, address).href
    const answer = await request(feedUrl)
    if (answer && (await isFeed(answer))) return { feedUrl, answer, iconUrl }
  }
  return null
}

/** Returns the given icon, or else the site's usual one, as a data URL that is small enough to be stored. Never rejects. */
export async function fetchFeedIcon(
  iconUrl: string | null | undefined,
  siteUrl: string | null | undefined,
  fetch: Fetch = platformFetch,
): Promise<string | null> {
  for (const url of new Set([iconUrl, siteUrl && webAddress('/favicon.ico', siteUrl)])) {
    const icon = url && (await downloadIcon(url, fetch).catch(() => null))
    if (icon) return icon
  }
  return null
}

function withScheme(typed: string, scheme = 'https'): string {
  return typed.includes('://') ? typed.trim() : `${scheme}://${typed.trim()}`
}

/** Returns a request that asks a site nothing more once the site has not responded in time. */
function quietRequests(fetch: Fetch): QuietRequest {
  const silentSites = new Set<string>()
  return async (url, onFailure) => {
    const { origin } = new URL(url)
    if (silentSites.has(origin)) return null
    try {
      const answer = await requestText(url, fetch)
      if (answer.ok) return answer
      onFailure?.(new Error(`HTTP ${answer.status}`))
    } catch (error) {
      if ((error as Error | null)?.name === 'TimeoutError') silentSites.add(origin)
      onFailure?.(error)
    }
    return null
  }
}

async function announcedFeeds(page: Document, request: QuietRequest): Promise<FeedCandidate[]> {
  const found = new Map<string, FeedCandidate>()
  let checksLeft = DOUBTFUL_LINKS_MAX
  for (const link of page.querySelectorAll<HTMLLinkElement>('link[rel~="alternate" i]')) {
    const url = webAddress(link.getAttribute('href'), page.baseURI)
    if (!url || found.has(url) || !/rss|atom|json/i.test(link.type)) continue
    if (DOUBTFUL_TYPE.test(link.type) && !(checksLeft-- > 0 && (await isFeed(await request(url))))) continue
    const title = link.title.trim()
    found.set(url, { url, ...(title && { title }) })
  }
  return [...found.values()]
}

function iconOf(page: Document): string | undefined {
  const named = page.querySelector('link[rel~="icon" i]')?.getAttribute('href')
  return URL.parse(named || '/favicon.ico', page.baseURI)?.href
}

function looksLikeFeed({ type, text }: FeedAnswer): boolean {
  return /xml|json/.test(type) || /^\{|<rss|<feed|<rdf:rdf/i.test(text.trimStart().slice(0, 200))
}

async function isFeed(answer: FeedAnswer | null): Promise<boolean> {
  const feed = answer && (await parseFeedAnswer(answer).catch(() => null))
  return feed !== null
}

async function downloadIcon(url: string, fetch: Fetch): Promise<string | null> {
  const response = await fetch(url, {
    headers: { 'User-Agent': FEED_USER_AGENT },
    signal: AbortSignal.timeout(ICON_TIMEOUT_MS),
  })
  const bytes = await readBody(response, ICON_MAX_BYTES)
  if (!response.ok || bytes.length === 0) return null
  const named = response.headers.get('Content-Type') ?? ''
  const type = /^image\/|icon/i.test(named) ? named.replace(/\s*;.*/, '') : 'image/x-icon'
  const icon = await toDataUrl(new Blob([bytes], { type }))
  return isSvg(icon) ? null : icon
}
