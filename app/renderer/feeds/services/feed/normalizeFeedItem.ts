// Prepares an entry of a feed for the database: a lasting identity, a plain summary, and sanitised content.

import { toStoredHtml } from '../../../library/articles/contentRaw.ts'
import { textToParagraphs } from '../../../library/articles/plainText.ts'
import { openPage } from '../../../library/import/web/pageDocument.ts'
import type { ParsedFeedItem } from '../../feed.ts'
import { decodeHtmlEntities } from '../../htmlEntities.ts'
import { webAddress } from './feedRequest.ts'

const SUMMARY_MAX_CHARS = 300
/** Many feeds carry the whole article in the description. A longer text than this is no summary. */
const DESCRIPTION_MAX_CHARS = 3000
/** The stored title is the same whatever the interface's language. */
const UNTITLED_ITEM = '（无标题）'

const BLOCKS = `address, article, aside, blockquote, br, dd, div, dt, figcaption, footer, h1, h2, h3, h4, h5, h6, header,
  hr, li, ol, p, pre, section, summary, table, td, th, ul`

/** An entry as the feed wrote it, whatever the feed's format. */
export interface RawFeedEntry {
  guid?: string | undefined
  title?: string | undefined
  link?: string | undefined
  /** HTML. */
  summarySource?: string | undefined
  contentHtml?: string | undefined
  published?: string | undefined
  /** The base address of a relative `link`. */
  linkBase: string
  /** The base address of links in the content. Without one, they are relative to `link`. */
  contentBase?: string | undefined
}

export function normalizeFeedItem(entry: RawFeedEntry): ParsedFeedItem {
  const link = webAddress(entry.link, entry.linkBase)
  const description = htmlToPlainText(entry.summarySource ?? '')
  const html =
    entry.contentHtml?.trim() ||
    (description.length > DESCRIPTION_MAX_CHARS ? descriptionHtml(entry.summarySource ?? '') : undefined)
  const content = html ? openPage(html, entry.contentBase ?? link ?? entry.linkBase).body : null
  const contentHtml = content && cleanContent(content)
  const summary = description || (content ? takePlainText(content) : '')
  return {
    guid: guidOf(entry),
    title: titleOf(entry),
    link,
    summary: summary.length > SUMMARY_MAX_CHARS ? `${cutSummary(summary)}…` : summary || null,
    contentHtml,
    publishedAt: publishedTimeOf(entry),
  }
}

/** Some feeds write the article as plain text, whose line breaks are its paragraphs. */
function descriptionHtml(source: string): string {
  return /<\/?[a-z][^<>]*>/i.test(source) ? source : textToParagraphs(decodeHtmlEntities(source))
}

export function guidOf(entry: RawFeedEntry): string {
  const link = entry.link?.trim()
  const guid =
    entry.guid?.trim() || (link ? `link:${djb2Hex(normalizeItemLink(link))}` : `title:${djb2Hex(titleOf(entry))}`)
  return guid.toWellFormed() // as the database will hand it back
}

export function publishedTimeOf({ published = '' }: RawFeedEntry): number | null {
  const time = Date.parse(published)
  return Number.isFinite(time) ? time : null
}

export function htmlToPlainText(html: string): string {
  return /[<&]/.test(html) ? takePlainText(openPage(html, 'about:blank').body) : tidyText(html)
}

/** Changes the element, which must not be used afterwards. */
function takePlainText(body: HTMLElement): string {
  for (const unread of body.querySelectorAll('script, style')) unread.remove()
  for (const block of body.querySelectorAll(BLOCKS)) {
    block.before(' ')
    block.after(' ')
  }
  return tidyText(body.textContent)
}

/** Some feeds escape their text once too often, or write line breaks as a program would. */
function tidyText(text: string): string {
  return collapseSpace(decodeHtmlEntities(text).replace(/\\[nrt]/g, ' '))
}

function cleanContent(body: HTMLElement): string | null {
  // The sanitiser lets pictures of this machine through, for the sake of the library's saved ones.
  for (const image of body.querySelectorAll('img[src]'))
    if (!/^(https?|data):/.test(image.getAttribute('src') ?? '')) image.remove()
  return toStoredHtml(body).trim() || null
}

function titleOf({ title = '' }: RawFeedEntry): string {
  return collapseSpace(decodeHtmlEntities(title)) || UNTITLED_ITEM
}

/** Never cuts an emoji in half. */
function cutSummary(text: string): string {
  return text.slice(0, SUMMARY_MAX_CHARS).replace(/[\ud800-\udbff]$/, '')
}

/** Links that differ only in tracking parameters, fragment or a slash at the end name the same entry. */
function normalizeItemLink(link: string): string {
  const url = URL.parse(link)
  if (!url) return withoutFinalSlashes(link.replace(/#.*/s, ''))
  for (const name of new Set(url.searchParams.keys())) if (/^utm_/i.test(name)) url.searchParams.delete(name)
  url.hash = ''
  url.pathname = withoutFinalSlashes(url.pathname)
  return url.href.replace(/\/$/, '')
}

function djb2Hex(text: string): string {
  let hash = 5381
  for (let index = 0; index < text.length; index++) hash = (hash * 33 + text.charCodeAt(index)) >>> 0
  return hash.toString(16).padStart(8, '0')
}

const collapseSpace = (text: string) => text.replace(/\s+/g, ' ').trim()

/** The look-behind keeps the search linear in a link of a million slashes. */
const withoutFinalSlashes = (text: string) => text.replace(/(?<!\/)\/+$/, '')
