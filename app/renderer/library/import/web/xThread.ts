// Reads a thread on X out of its page: a post and those that its author has added right below it. All that we know of
// the site's pages stands here.

import { escapeHtml, textToParagraphs } from '../../articles/plainText.ts'
import { sanitizeArticleHtml } from '../../articles/sanitizeArticleHtml.ts'
import { openPage } from './pageDocument.ts'
import { isOnHost, pathOf } from './webSites.ts'

export interface TweetThread {
  html: string
  firstLine: string
  handle: string
  displayName: string
}

const HOSTS = ['x.com', 'www.x.com', 'twitter.com', 'www.twitter.com']
const IMAGE_HOST = 'pbs.twimg.com'
/** Paths of the site's own pages, which look like those of accounts. */
const RESERVED = 'i home explore search hashtag notifications messages settings compose'.split(' ')

export function isXPostUrl(link: string): boolean {
  return HOSTS.includes(URL.parse(link)?.hostname ?? '')
}

/** Returns null when the page shows no post with a text. */
export function parseTweetThreadHtml(html: string, link: string): TweetThread | null {
  const page = openPage(html, link)
  const marked = [...page.querySelectorAll('article[data-testid="tweet"]')]
  const posts = marked.length > 0 ? marked : [...page.querySelectorAll('article')]
  const [, id] = /\/status\/(\d+)/.exec(link) ?? []
  const isAskedFor = (post: Element) =>
    id !== undefined && linksIn(post).some(({ href }) => new RegExp(`/status/${id}(?!\\d)`).test(href))
  const start = Math.max(posts.findIndex(isAskedFor), 0)
  const main = posts[start]
  const handle = main && tweetHandle(main)
  if (!handle) return null

  const following = posts.slice(start)
  const end = following.findIndex((post) => tweetHandle(post) !== handle)
  const thread = following.slice(0, end === -1 ? undefined : end)
  const [firstText] = thread.map(tweetTextOf).filter(Boolean)
  if (!firstText) return null
  const pieces = thread.map((post) => textToParagraphs(tweetTextOf(post)) + photoFigures(photosOf(post)))
  return {
    html: sanitizeArticleHtml(pieces.filter(Boolean).join('<hr>')),
    firstLine: firstText.split('\n', 1)[0]?.trim() ?? '',
    handle,
    displayName: tweetDisplayName(main, handle),
  }
}

export function photoFigures(addresses: readonly string[]): string {
  return addresses.map((address) => `<figure><img src="${escapeHtml(address)}" alt=""></figure>`).join('')
}

const linksIn = (post: Element) => [...post.querySelectorAll<HTMLAnchorElement>('a[href]')]

/** The first account that the post links to is its author's. */
function tweetHandle(post: Element): string | undefined {
  return linksIn(post)
    .filter(({ href }) => isXPostUrl(href))
    .map(({ href }) => /^\/(\w{1,15})(\/|$)/.exec(pathOf(href))?.[1] ?? '')
    .find((name) => name && !RESERVED.includes(name.toLowerCase()))
}

function tweetDisplayName(post: Element, handle: string): string {
  const names = linksIn(post)
    .filter(({ href }) => pathOf(href) === `/${handle}`)
    .map(({ textContent }) => textContent.split('@', 1)[0]?.trim())
  return names.find(Boolean) ?? handle
}

function tweetTextOf(post: Element): string {
  const text = post.querySelector('[data-testid="tweetText"]')?.cloneNode(true) as Element | undefined
  // The site's pages show emoji as pictures.
  for (const image of text?.querySelectorAll('img[alt]') ?? []) image.replaceWith(image.getAttribute('alt') ?? '')
  for (const lineBreak of text?.querySelectorAll('br') ?? []) lineBreak.replaceWith('\n')
  return text?.textContent.trim() ?? ''
}

function photosOf(post: Element): string[] {
  return [...post.querySelectorAll('img')].flatMap(({ src }) => {
    if (!isOnHost(src, IMAGE_HOST) || !pathOf(src).startsWith('/media')) return []
    const address = new URL(src)
    address.searchParams.set('name', 'large')
    return address.href
  })
}
