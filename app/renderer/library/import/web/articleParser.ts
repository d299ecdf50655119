// Web articles: pages behind a link, of which only the article is kept, and pages whose HTML the browser extension has
// captured.

import { i18n } from '../../../i18n/index.ts'
import { toStoredHtml } from '../../articles/contentRaw.ts'
import { textToArticleHtml, toStoredText } from '../../articles/plainText.ts'
import { sanitizeArticleHtml } from '../../articles/sanitizeArticleHtml.ts'
import type { BookParser, DeepParseResult, ExtensionPayload, ImportInput, QuickParseResult } from '../source.ts'
import { openPage } from './pageDocument.ts'
import { fetchImageAsDataUrl, fetchPage, type WebPage } from './webPage.ts'
import { isOnSite } from './webSites.ts'

/** What stands beside the text of a page. */
const BESIDE_TEXT = `script, style, noscript, nav, header, footer, aside, form, [role=navigation], [role=dialog],
  [id*=comment i], [class*=comment i]`
/** The extractor may take one section of a long page for all of it. It must find at least this share of the page's text. */
const LEAST_SHARE = 1 / 5

export const articleParser: BookParser = {
  supportedExtensions: [],
  supportsPage: () => true,
  quickParse: async (input) =>
    input.type === 'extension' ? parseExtensionPayload(input.extensionPayload) : parseArticle(input.path),
  deepParse: countCapturedText,
}

/** Only captured pages are counted: the others would have to be fetched again. */
export async function countCapturedText(input: ImportInput): Promise<DeepParseResult> {
  if (input.type !== 'extension') return { totalChars: 0 }
  const { html, url } = input.extensionPayload
  const { body } = new DOMParser().parseFromString(sanitizeArticleHtml(openPage(html, url).body), 'text/html')
  return { totalChars: body.textContent.trim().length }
}

export function parseExtensionPayload({ url, title, html, siteName }: ExtensionPayload): QuickParseResult {
  return {
    title: title.trim(),
    author: siteName?.trim() ?? '',
    language: 'zh',
    coverData: null,
    toc: [],
    format: 'article',
    rawText: toStoredHtml(openPage(html, url).body),
  }
}

async function parseArticle(link: string): Promise<QuickParseResult> {
  const answer = await fetchPage(link, {
    accept: /html|xml|^text\/plain|^$/,
    explanation: i18n.t('import:parser.urlUnreachable', { url: link }),
  })
  const { address } = answer
  const page = openPage(htmlOf(answer), address)
  const isWechat = isOnSite(address, 'wechat')
  // The site hides an article until its own script has run.
  if (isWechat) page.getElementById('js_content')?.removeAttribute('style')
  const meta = (name: string) => page.querySelector(`meta[property="${name}"], meta[name="${name}"]`)
  const said = (name: string) => meta(name)?.getAttribute('content')?.trim() ?? ''
  const account = isWechat ? page.getElementById('js_name')?.textContent.trim() : ''
  const language = page.documentElement.lang.trim().toLowerCase().slice(0, 2) || 'zh'
  const pageTitle = said('og:title') || said('twitter:title')
  const description = said('og:description') || said('twitter:description')
  const [author, creator, image] = [said('author'), said('twitter:creator'), said('og:image')]

  const { Readability } = await import('@mozilla/readability')
  const whole = page.body.cloneNode(true) as HTMLElement
  for (const beside of whole.querySelectorAll(BESIDE_TEXT)) beside.remove()
  const article = new Readability(page).parse() // changes `page`, so all else was read before
  const isWhole = (article?.textContent?.length ?? 0) > LEAST_SHARE * lengthWithoutLinks(whole)
  const text = article?.textContent?.trim() || description
  if (!text && !pageTitle) throw new Error(`READABILITY_FAILED: ${i18n.t('import:parser.readabilityFailed')}`)
  return {
    title: article?.title?.trim() || pageTitle,
    author: account || article?.byline?.trim() || author || creator,
    language,
    coverData: await fetchImageAsDataUrl(image && URL.parse(image, address)?.href),
    toc: [],
    format: 'article',
    rawText: sanitizeArticleHtml(!article || isWhole ? (article?.content ?? '') : whole) || toStoredText(text),
  }
}

function lengthWithoutLinks(part: HTMLElement): number {
  const links = [...part.querySelectorAll('a')].reduce((sum, { textContent }) => sum + textContent.length, 0)
  return part.textContent.length - links
}

/** Some servers call their pages plain text, too. */
function htmlOf({ text, type }: WebPage): string {
  const isText = type.startsWith('text/plain') && !/^\s*<(!doctype|html)\b/i.test(text)
  return isText ? textToArticleHtml(text) : text
}
