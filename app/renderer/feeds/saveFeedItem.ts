// The ways from a feed item to the library: saving it as a source, and reading the article behind its link.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { i18n } from '../i18n/index.ts'
import { textToParagraphs } from '../library/articles/plainText.ts'
import { type ImportOptions, importBook, pickParser } from '../library/import/importBook.ts'
import { podcastParser } from '../library/import/media/podcastParser.ts'
import {
  type ExtensionPayload,
  type ImportInput,
  isWebAddress,
  type QuickParseResult,
} from '../library/import/source.ts'
import { articleParser, parseExtensionPayload } from '../library/import/web/articleParser.ts'
import { findBookBySourceUrl, hasBook } from '../library/libraryService.ts'
import type { Feed, FeedItem, ListedFeedItem } from './feed.ts'
import { isLinkSavedByOther, markSaved, readItemContent } from './itemRepo.ts'
import { htmlToPlainText } from './services/feed/normalizeFeedItem.ts'

export interface SavedBook {
  bookId: string
  /** False when the library had the source already. */
  created: boolean
}

const queues = new Map<string, ReturnType<typeof serialQueue>>()

/** Items that share a link are saved one after another: at the same moment, each would take the link for its own. */
export function saveFeedItem(item: ListedFeedItem, feed: Feed): Promise<SavedBook> {
  const key = item.link ?? item.id
  const inTurn = queues.get(key) ?? serialQueue()
  queues.set(key, inTurn)
  return inTurn(() => saveNow(item, feed))
}

async function saveNow(listed: ListedFeedItem, feed: Feed): Promise<SavedBook> {
  const bookId = listed.status === 'saved' ? listed.savedBookId : null
  if (bookId && (await hasBook(bookId))) return { bookId, created: false }
  const item = { ...listed, link: webLinkOf(listed), contentHtml: await readItemContent(listed.id) }
  const input = feedItemImportInput(item, feed, await feedItemPageUrl(item, feed))
  const saved = await importOrFind(input, { feedId: feed.id, revise: (page) => pageOrSummary(page, item, feed) })
  await markSaved(item.id, saved.bookId)
  return saved
}

/**
 * Returns the article behind an item's link, as the library would store it, or null after any failure and for a page
 * that says less than the feed.
 */
export async function fetchArticleContent(item: Pick<FeedItem, 'link' | 'summary'>): Promise<string | null> {
  const { link } = item
  if (!link || !isWebAddress(link)) return null
  const input = { type: 'path', path: link } as const
  try {
    const parser = pickParser(input)
    // The podcast parser returns only the audio. The text of an episode is on its page.
    const { rawText } = await (parser === podcastParser ? articleParser : parser).quickParse(input)
    const html = rawText?.trim()
    return html && !saysLessThanFeed(html, item) ? html : null
  } catch {
    return null
  }
}

/**
 * Returns whether a fetched page is shorter than the item's summary: many sites send a request to enable JavaScript, or
 * to log in.
 */
function saysLessThanFeed(html: string, { summary }: Pick<FeedItem, 'summary'>): boolean {
  return htmlToPlainText(html).length < (summary?.length ?? 0)
}

/**
 * Returns the item's summary in place of a fetched page that says less. A page with a picture is kept, since the source
 * would never get the picture back. Stored articles hold no other media.
 */
function pageOrSummary(page: QuickParseResult, item: FeedItem, feed: Feed): QuickParseResult {
  const { format, rawText = '' } = page
  const isFetchedArticle = format === 'article' && !item.contentHtml
  if (!isFetchedArticle || /<img\b/i.test(rawText) || !saysLessThanFeed(rawText, item)) return page
  return parseExtensionPayload(feedPayload(item, feed, item.link ?? '', textToParagraphs(item.summary ?? '')))
}

/** The import takes any other link for a file of this machine, and older rows hold links as their feed wrote them. */
function webLinkOf({ link }: ListedFeedItem): string | null {
  return link && isWebAddress(link) ? link : null
}

/** The library knows a source by its address. The entries of a changelog or a podcast often share one link. */
async function feedItemPageUrl(item: FeedItem, feed: Feed): Promise<string> {
  const { link, guid, contentHtml } = item
  if (link && !(contentHtml && (await isLinkSavedByOther(item)))) return link
  return `${link ?? feed.url}#${encodeURIComponent(guid)}`
}

function feedItemImportInput(item: FeedItem, feed: Feed, url: string): ImportInput {
  const { link, contentHtml: html } = item
  if (html) return { type: 'extension', path: url, extensionPayload: feedPayload(item, feed, url, html) }
  if (link) return { type: 'path', path: link }
  throw new Error(i18n.t('feeds:errors.noContentNoLink'))
}

/** Hands the feed's own text to the import as if the browser extension had captured it. */
function feedPayload({ title, publishedAt }: FeedItem, feed: Feed, url: string, html: string): ExtensionPayload {
  return { url, title, html, siteName: feed.title, capturedAt: publishedAt ?? undefined }
}

async function importOrFind(input: ImportInput, options: ImportOptions): Promise<SavedBook> {
  try {
    return { bookId: (await importBook(input, options)).id, created: true }
  } catch (error) {
    const existing = messageOf(error) === 'DUPLICATE' ? await findBookBySourceUrl(input.path) : null
    if (!existing) throw error
    return { bookId: existing.id, created: false }
  }
}
