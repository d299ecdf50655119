// The ways from a feed item to the library: saving it as a source, and reading the article behind its link.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { i18n } from '../i18n/index.ts'
import { importBook, pickParser } from '../library/import/importBook.ts'
import { podcastParser } from '../library/import/media/podcastParser.ts'
import { type ImportInput, isWebAddress } from '../library/import/source.ts'
import { articleParser } from '../library/import/web/articleParser.ts'
import { findBookBySourceUrl, hasBook } from '../library/libraryService.ts'
import type { Feed, FeedItem, ListedFeedItem } from './feed.ts'
import { isLinkSavedByOther, markSaved, readItemContent } from './itemRepo.ts'
import { htmlToPlainText } from './services/feed/normalizeFeedItem.ts'

export interface SavedBook {
  bookId: string
  /** False when the library had the source already. */
  created: boolean
}

export async function saveFeedItem(listed: ListedFeedItem, feed: Feed): Promise<SavedBook> {
  const bookId = listed.status === 'saved' ? listed.savedBookId : null
  if (bookId && (await hasBook(bookId))) return { bookId, created: false }
  const item = { ...listed, link: webLinkOf(listed), contentHtml: await readItemContent(listed.id) }
  const saved = await importOrFind(feedItemImportInput(item, feed, await feedItemPageUrl(item, feed)), feed)
  await markSaved(item.id, saved.bookId)
  return saved
}

/**
 * The article behind an item's link, as the library would store it. Null for every failure, and for a page that says less
 * than the item's summary: many sites send a request to enable JavaScript, or to log in.
 */
export async function fetchArticleContent({
  link,
  summary,
}: Pick<FeedItem, 'link' | 'summary'>): Promise<string | null> {
  if (!link || !isWebAddress(link)) return null
  const input = { type: 'path', path: link } as const
  try {
    const parser = pickParser(input)
    // The podcast parser returns only the audio. The text of an episode is on its page.
    const { rawText } = await (parser === podcastParser ? articleParser : parser).quickParse(input)
    const html = rawText?.trim()
    return html && htmlToPlainText(html).length >= (summary?.length ?? 0) ? html : null
  } catch {
    return null
  }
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
  const { title, link, contentHtml: html, publishedAt } = item
  if (html) {
    const extensionPayload = { url, title, html, siteName: feed.title, capturedAt: publishedAt ?? undefined }
    return { type: 'extension', path: url, extensionPayload }
  }
  if (link) return { type: 'path', path: link }
  throw new Error(i18n.t('feeds:errors.noContentNoLink'))
}

async function importOrFind(input: ImportInput, feed: Feed): Promise<SavedBook> {
  try {
    return { bookId: (await importBook(input, { feedId: feed.id })).id, created: true }
  } catch (error) {
    const existing = messageOf(error) === 'DUPLICATE' ? await findBookBySourceUrl(input.path) : null
    if (!existing) throw error
    return { bookId: existing.id, created: false }
  }
}
