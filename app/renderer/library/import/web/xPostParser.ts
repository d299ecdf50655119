// Posts on X. A page that the browser extension has captured holds the author's whole thread. For a link, a public
// service returns the post, which may be one of the site's long articles.

import { i18n } from '../../../i18n/index.ts'
import { serviceAddress } from '../../../platform/services.ts'
import { escapeHtml, textToParagraphs } from '../../articles/plainText.ts'
import { sanitizeArticleHtml } from '../../articles/sanitizeArticleHtml.ts'
import type { BookParser, ExtensionPayload, QuickParseResult } from '../source.ts'
import { countCapturedText, parseExtensionPayload } from './articleParser.ts'
import { fetchImageAsDataUrl, fetchPageText } from './webPage.ts'
import { pathOf } from './webSites.ts'
import { isXPostUrl, parseTweetThreadHtml, photoFigures } from './xThread.ts'

interface ArticleBlock {
  type?: string
  text?: string
}

/** The fields of the service's answer that are read here. Any of them may be missing. */
interface Answer {
  code?: number
  message?: string
  tweet?: {
    text?: string
    lang?: string | null
    author?: { name?: string; screen_name?: string; avatar_url?: string }
    media?: { photos?: Array<{ url?: string }> }
    article?: { title?: string; preview_text?: string; content?: { blocks?: ArticleBlock[] } } | null
  }
}

const ARTICLE_BLOCK_TAGS: Record<string, string> = {
  'header-one': 'h1',
  'header-two': 'h2',
  'header-three': 'h3',
  'header-four': 'h4',
  'header-five': 'h5',
  'header-six': 'h6',
  blockquote: 'blockquote',
}
/**
 * Serves twice: its values name the element around a run of items, and its keys tell which blocks
 * become "li".
 */
const LIST_TAGS: Record<string, string> = { 'unordered-list-item': 'ul', 'ordered-list-item': 'ol' }

export const xPostParser: BookParser = {
  supportedExtensions: [],
  supportsPage: ({ path }) => isXPostUrl(path),
  quickParse: async (input) =>
    input.type === 'extension' ? parseXFromExtension(input.extensionPayload) : parseXTweet(input.path),
  deepParse: countCapturedText,
}

async function parseXFromExtension(page: ExtensionPayload): Promise<QuickParseResult> {
  // Null means that no post with a text was found. The service is then asked for the same address,
  // and if that fails for whatever reason, the captured page is stored as it is, so a capture does
  // not fail for want of the service.
  const thread = parseTweetThreadHtml(page.html, page.url)
  // The page may not have been ready, or hold something other than a post.
  if (!thread) return parseXTweet(page.url).catch(() => parseExtensionPayload(page))
  const { displayName, handle, firstLine, html } = thread
  return {
    title: postTitle(displayName, firstLine),
    author: `${displayName} (@${handle})`,
    language: 'zh',
    coverData: null,
    toc: [],
    format: 'article',
    rawText: html,
  }
}

async function parseXTweet(link: string): Promise<QuickParseResult> {
  const explanation = i18n.t('import:parser.tweetFetchFailed')
  const text = await fetchPageText(serviceAddress('fxtwitter') + pathOf(link), { explanation })
  const { code, message, tweet }: Answer = JSON.parse(text)
  // The service can report a refusal in the body of a successful response, so its own code is
  // checked besides the HTTP status.
  if (code !== 200 || !tweet) throw new Error(`fxtwitter: ${message || i18n.t('import:parser.tweetFailed')}`)

  const { name = '', screen_name: handle = '', avatar_url: avatar } = tweet.author ?? {}
  // Photos without an address are dropped here, so the first one left can serve as the cover.
  // Without photos the author's portrait is tried.
  const photos = (tweet.media?.photos ?? []).flatMap(({ url }) => url ?? [])
  const post = tweet.text?.trim() ?? ''
  const { article } = tweet
  const blocks = article?.content?.blocks ?? []
  // An article without blocks counts as a plain post, and the post's text is used.
  const isArticle = blocks.length > 0
  const html = (isArticle ? draftBlocksToHtml(blocks) : textToParagraphs(post)) + photoFigures(photos)
  return {
    title: isArticle ? article?.title || `${name}: ${article?.preview_text ?? ''}` : postTitle(name, post),
    author: `${name} (@${handle})`,
    language: tweet.lang?.slice(0, 2) || 'zh',
    coverData: await fetchImageAsDataUrl(photos[0] ?? avatar),
    toc: [],
    format: 'article',
    rawText: sanitizeArticleHtml(html),
  }
}

function postTitle(name: string, text: string): string {
  const [line = ''] = text.split('\n', 1)
  // Spreading the line splits it by code points, so the cut after 60 cannot halve an emoji stored
  // as a surrogate pair.
  return `${name}: ${[...line.trim()].slice(0, 60).join('')}`
}

/** Neighbouring list items become one list. */
export function draftBlocksToHtml(blocks: readonly ArticleBlock[]): string {
  const parts: string[] = []
  // The tag of the list that is open now, or empty outside lists. Items "one" and "two" of the
  // same kind share one "ul"; a paragraph after them closes it first.
  let list = ''
  for (const { type = '', text = '' } of blocks) {
    const nextList = LIST_TAGS[type] ?? ''
    // The old list is closed before the new one is opened, and both happen before the block is
    // added, so that it lands in the right place.
    if (nextList !== list) {
      if (list) parts.push(`</${list}>`)
      if (nextList) parts.push(`<${nextList}>`)
      list = nextList
    }
    // Skipped blocks have already changed the list above: a blank item keeps its list open, while
    // an atomic block ends it.
    if (type !== 'atomic' && text.trim()) parts.push(blockToHtml(type, escapeHtml(text)))
  }
  if (list) parts.push(`</${list}>`)
  // A list whose items were all blank has just been opened and closed. Texts are escaped, so the
  // pattern can match only tags written here.
  return parts.join('').replace(/<(ul|ol)><\/\1>/g, '')
}

function blockToHtml(type: string, text: string): string {
  if (type === 'code-block') return `<pre><code>${text}</code></pre>`
  // Blocks of an unknown type, or of none, become paragraphs, so their text is kept.
  const tag = type in LIST_TAGS ? 'li' : (ARTICLE_BLOCK_TAGS[type] ?? 'p')
  return `<${tag}>${text}</${tag}>`
}
