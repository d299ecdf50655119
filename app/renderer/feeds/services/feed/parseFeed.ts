// Reads RSS, Atom, RDF and JSON Feed into one form. The entries stay as the feed wrote them: normalising one costs far
// more than reading it, and is done only for those that will be stored.

import { inOwnSlice } from '@quillmere/core/timeSlices.ts'
import { type AnyFeed, type AtomFeed, type JsonFeed, parseFeed, type RdfFeed, type RssFeed } from 'feedsmith'
import { escapeHtml, textToParagraphs } from '../../../library/articles/plainText.ts'
import { decodeHtmlEntities } from '../../htmlEntities.ts'
import { type FeedAnswer, webAddress } from './feedRequest.ts'
import { htmlToPlainText, type RawFeedEntry } from './normalizeFeedItem.ts'
import type { ParseReply, ParseRequest } from './parseWorker.ts'

/** Parsing a megabyte takes 30 ms, and the feed of an old podcast has several. */
const WORKER_FROM_BYTES = 1_000_000

/** The stored title is the same whatever the interface's language. */
const UNTITLED_FEED = '未命名订阅源'

const LOOKS_LIKE_HTML = /<\/[a-z][a-z\d]*>|<(?:br|img)\b[^<>]*>/i

export interface ParsedFeed {
  title: string
  siteUrl: string | null
  /** The entries in the order of the document. */
  entries: RawFeedEntry[]
}

interface Channel {
  title: string | undefined
  siteUrl: string | null
  entries: RawFeedEntry[] | undefined
}

/** `address` is where the text came from. Rejects with the parser's message when the text is not a feed. */
export async function parseFeedText(text: string, address: string): Promise<ParsedFeed> {
  return toParsedFeed(await inOwnSlice(() => parseFeed(text)), address)
}

/** Reads a feed as `parseFeedText` does, but a long answer away from the interface's thread. */
export async function parseFeedAnswer(answer: FeedAnswer): Promise<ParsedFeed> {
  const { bytes, type, address } = answer
  if (bytes.length < WORKER_FROM_BYTES) return parseFeedText(answer.text, address)
  return toParsedFeed(await parseInWorker({ bytes, type }), address)
}

function toParsedFeed({ format, feed }: AnyFeed, address: string): ParsedFeed {
  const { title, siteUrl, entries } =
    format === 'json' ? fromJson(feed, address) : format === 'atom' ? fromAtom(feed, address) : fromRss(feed, address)
  return { title: decodeHtmlEntities(title ?? '').trim() || UNTITLED_FEED, siteUrl, entries: entries ?? [] }
}

function parseInWorker(request: ParseRequest): Promise<AnyFeed> {
  const worker = new Worker(new URL('./parseWorker.ts', import.meta.url), { type: 'module' })
  return new Promise<AnyFeed>((resolve, reject) => {
    worker.onmessage = ({ data }: MessageEvent<ParseReply>) =>
      'error' in data ? reject(new Error(data.error)) : resolve(data.parsed)
    worker.onerror = ({ message }) => reject(new Error(message || 'The feed parser did not start'))
    worker.postMessage(request)
  }).finally(() => worker.terminate())
}

function fromJson(feed: JsonFeed.Feed<string>, address: string): Channel {
  return {
    title: feed.title,
    siteUrl: webAddress(feed.home_page_url, address),
    entries: feed.items?.map((item) => {
      const text = item.content_text && textToParagraphs(item.content_text)
      return {
        guid: item.id,
        title: item.title,
        link: item.url ?? item.external_url,
        summarySource: item.summary ?? text,
        contentHtml: item.content_html ?? (item.summary && text),
        published: item.date_published,
        linkBase: address,
      }
    }),
  }
}

function fromAtom(feed: AtomFeed.Feed<string>, address: string): Channel {
  return {
    title: atomPlainText(feed.title),
    siteUrl: webAddress(alternateLink(feed.links), xmlBase(address, feed) ?? address),
    entries: feed.entries?.map((entry) => ({
      guid: entry.id,
      title: atomPlainText(entry.title),
      link: alternateLink(entry.links),
      summarySource: atomHtml(entry.summary, escapeHtml),
      contentHtml: atomHtml(entry.content, textToParagraphs),
      published: entry.published ?? entry.updated,
      linkBase: xmlBase(address, feed, entry) ?? address,
      contentBase: xmlBase(address, feed, entry, entry.content),
    })),
  }
}

/** RDF is RSS without `guid` and `pubDate`. */
function fromRss(feed: RssFeed.Feed<string> | RdfFeed.Feed<string>, address: string): Channel {
  const items: Array<RssFeed.Item<string>> | undefined = feed.items
  return {
    title: feed.title,
    siteUrl: webAddress(feed.link, xmlBase(address, feed) ?? address),
    entries: items?.map((item) => ({
      guid: item.guid?.value,
      title: item.title,
      link: item.link,
      summarySource: item.description,
      contentHtml: item.content?.encoded,
      published: item.pubDate ?? item.dc?.dates?.[0],
      linkBase: xmlBase(address, feed, item) ?? address,
      contentBase: xmlBase(address, feed, item),
    })),
  }
}

function alternateLink(links: ReadonlyArray<AtomFeed.Link<string>> = []): string | undefined {
  const usable = links.filter(({ href }) => href)
  return (usable.find(({ rel }) => !rel || rel === 'alternate') ?? usable[0])?.href
}

/** Resolves each `xml:base` against the one outside it, the first against `address`; undefined when none is set. */
function xmlBase(address: string, ...elements: Array<{ xml?: { base?: string } } | undefined>): string | undefined {
  const bases = elements.flatMap((element) => element?.xml?.base ?? [])
  return bases.length > 0 ? bases.reduce((outer, base) => webAddress(base, outer) ?? outer, address) : undefined
}

function atomPlainText(text: AtomFeed.Text | undefined): string | undefined {
  return text?.type?.includes('html') ? htmlToPlainText(text.value) : text?.value
}

/** Content without a type should be text, but many feeds forget to say that theirs is HTML. */
function atomHtml(content: AtomFeed.Content | undefined, toHtml: (text: string) => string): string | undefined {
  const { value, type } = content ?? {}
  if (!value) return undefined
  return (type ? type.includes('html') : LOOKS_LIKE_HTML.test(value)) ? value : toHtml(value)
}
