// Returns a feed item's text, page by page. This marks the item as seen, like opening it in the application.

import type { UiLanguage } from '../../language.ts'
import { boolArg, isHttpUrl, isoTime, type ToolArgs, type ToolResult } from '../args.ts'
import { paginateText } from '../lists.ts'
import { toPlainText } from '../plainText.ts'
import type { McpFeedItem } from '../records.ts'
import { feedItemShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { feedTitleLookup, pickItem, STATUS_LABEL } from './feedItems.ts'
import { BODY_DEFAULT_CHARS, BODY_MAX_CHARS } from './limits.ts'

const FETCH_FAILED = {
  zh: '这个源只给了摘要，现抓全文也没抓下来，下面只有摘要——按摘要回答并说明，别当全文总结。',
  en: 'This feed only provides a summary and fetching the full text failed, so below is just the summary. Answer from the summary and say so; do not present it as a full-text summary.',
}
const APP_CLOSED = {
  zh: 'app 未运行，全文未抓取，下面只有源自带的摘要——按摘要回答并说明，别当全文总结。',
  en: 'The app is not running, so the full text was not fetched; below is only the summary the feed provides. Answer from the summary and say so; do not present it as a full-text summary.',
}

export async function readItem(shortId: string, args: ToolArgs, deps: ToolDeps, lang: UiLanguage): Promise<ToolResult> {
  const item = await pickItem(shortId, deps, lang)
  const feedTitle = feedTitleLookup(await deps.listFeeds(), lang)
  const body = await resolveBody(item, deps, lang)
  const { mark_seen: markSeen = true } = args
  const wasMarked = boolArg(markSeen) && (await markIfUnseen(item, deps))
  return {
    item: feedItemShortId(item.id),
    title: item.title,
    feed: feedTitle(item.feedId),
    published_at: isoTime(item.publishedAt ?? item.fetchedAt),
    link: item.link || undefined,
    status: pick(lang, STATUS_LABEL[item.status]),
    content_note: body.note,
    ...paginateText(body.text, args, { maxChars: BODY_DEFAULT_CHARS, cap: BODY_MAX_CHARS }, lang),
    status_note: wasMarked
      ? pick(lang, { zh: '这一条已标为已看。', en: 'This item has been marked as seen.' })
      : undefined,
  }
}

/** Returns the text with a note if it is only the summary. */
async function resolveBody(
  item: McpFeedItem,
  deps: ToolDeps,
  lang: UiLanguage,
): Promise<{ text: string; note?: string }> {
  const text =
    toPlainText((await deps.getFeedItemContent(item.id)) ?? '') || toPlainText(await fetchContent(item, deps))
  if (text) return { text }
  return { text: toPlainText(item.summary ?? ''), note: pick(lang, deps.fetchFullContent ? FETCH_FAILED : APP_CLOSED) }
}

async function fetchContent(item: McpFeedItem, deps: ToolDeps): Promise<string> {
  // The link comes from the feed, so it must not lead to a file on this machine.
  const html = item.link && isHttpUrl(item.link) ? await deps.fetchFullContent?.(item) : null
  if (html) await deps.updateFeedItemContent(item.id, html)
  return html ?? ''
}

/** Reads the status again first: the user may have saved or deleted the item while its text was fetched. */
async function markIfUnseen({ id, status }: McpFeedItem, deps: ToolDeps): Promise<boolean> {
  if (status !== 'unseen') return false
  const current = (await deps.findFeedItemsByIdPrefix(id)).find((item) => item.id === id)
  if (current?.status !== 'unseen') return false
  await deps.setFeedItemStatus(id, 'seen')
  return true
}
