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

/** What stands beside the text of a page. A chapter has a header and notes of its own. */
const BESIDE_TEXT = `script, style, noscript, form, [role=dialog],
  :is(header, footer, aside):not(main *, article *, section *)`
/** The ids of chapters, headings and terms repeat their titles. */
const TITLED = `section, article, .section, .subsection, .sect1, .sect2, [class$="-level-extent"], dt,
  :is(h1, h2, h3, h4, h5, h6), :is(h1, h2, h3, h4, h5, h6) span`
/** Code has comments, too, but in smaller elements. */
const MARKED_AS_COMMENT = ':is(div, section, article, aside, ol, ul, li):is([id*=comment i], [class*=comment i])'
/**
 * The classes of an opinion piece can call it a comment, too: blogs name its category there. Its teasers on other pages
 * have the same classes, but no two paragraphs. What holds the title is the article.
 */
const OPINION = `:is([id*=commentary i], [class*=commentary i], [class~=tone-comment i], [class*=category-comment i],
  :is([class$="-tone-comment" i], [class*="-tone-comment " i]):has(p ~ p), .post.hentry, :has(h1))`
/** The comments of visitors. */
const COMMENTS = `${MARKED_AS_COMMENT}:not(${OPINION})`
/** The extractor may take one section of a long page for all of it. It must find at least this share of the page's text. */
const LEAST_SHARE = 1 / 5
/** A page with fewer letters above its comments consists of them. */
const LEAST_LETTERS = 50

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
  // The extractor may take the whole body, with its menus.
  for (const menu of page.querySelectorAll('nav, [role=navigation]')) menu.remove()
  // The extractor would leave out a chapter on "Comments", "Headers" or "Menus".
  for (const titled of page.querySelectorAll(TITLED)) titled.removeAttribute('id')
  // Manuals write "<a id=…/>", which HTML does not close: all that follows would count as a link.
  for (const anchor of page.querySelectorAll('a:not([href])')) anchor.replaceWith(...anchor.childNodes)
  // The extractor would also leave out their boxes.
  for (const box of page.querySelectorAll('.section .sidebar')) box.removeAttribute('class')
  removeComments(page)
  // The extractor would leave out an opinion piece, too.
  for (const piece of page.querySelectorAll(`${MARKED_AS_COMMENT}${OPINION}:has(h1, p ~ p)`)) {
    piece.removeAttribute('class')
  }
  const whole = page.body.cloneNode(true) as HTMLElement
  for (const beside of whole.querySelectorAll(`${BESIDE_TEXT}, ${COMMENTS}`)) beside.remove()
  const article = new Readability(page).parse() // changes `page`, so all else was read before
  const isWhole = countLetters(article) > LEAST_SHARE * countLettersWithoutLinks(whole)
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

/**
 * The extractor would take the comments for the article if they are longer. What is marked as a comment counts as one
 * only below the paragraphs of an article: the descriptions in a manual of functions can be marked so, too.
 */
function removeComments(page: Document): void {
  let letters = 0
  for (const part of page.querySelectorAll<HTMLElement>(`p, ${COMMENTS}`)) {
    if (!part.closest(`${BESIDE_TEXT}, ${COMMENTS}`)) letters += countLettersWithoutLinks(part)
    else if (letters > LEAST_LETTERS && part.matches(COMMENTS)) part.remove()
  }
}

function countLettersWithoutLinks(part: HTMLElement): number {
  return [...part.querySelectorAll('a')].reduce((rest, link) => rest - countLetters(link), countLetters(part))
}

/** White space does not count: a menu can hold more of it than an article has words. */
function countLetters(part: { textContent?: string | null | undefined } | null): number {
  return part?.textContent?.replace(/\s+/g, '').length ?? 0
}

/** Some servers call their pages plain text, too. */
function htmlOf({ text, type }: WebPage): string {
  const isText = type.startsWith('text/plain') && !/^\s*<(!doctype|html)\b/i.test(text)
  return isText ? textToArticleHtml(text) : text
}
