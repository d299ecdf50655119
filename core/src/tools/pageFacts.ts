// What tells one wiki page from another of the same name: what it belongs to and what it links to.

import type { UiLanguage } from '../language.ts'
import { wikiLinkRegExp } from '../wikiMarkup.ts'
import { norm } from './matchByName.ts'
import type { PickFacts } from './pickNamed.ts'
import type { WikiPageInfo } from './records.ts'
import { joinNames, pick } from './toolError.ts'

const FENCE = /^[ \t]*(`{3,}|~{3,})/
const CODE_SPAN = /(?<!`)`+[^`\n]*`+/g

/** A page that cannot be read is described without its body. */
export async function wikiPageFacts(
  page: WikiPageInfo,
  books: ReadonlyArray<{ id: string; title: string }>,
  readBody: ((page: WikiPageInfo) => Promise<string>) | undefined,
  lang: UiLanguage = 'zh',
): Promise<PickFacts> {
  const body = await readBody?.(page).catch(() => undefined)
  const seen = new Set([norm(page.title)])
  const related = wikiLinks(body ?? '').filter((name) => !seen.has(norm(name)) && seen.add(norm(name)))
  return { owner: ownerOf(page, books, lang), related, updatedAt: page.updatedAt, body }
}

function ownerOf(
  page: WikiPageInfo,
  books: ReadonlyArray<{ id: string; title: string }>,
  lang: UiLanguage,
): string | undefined {
  if (ownedByTopic(page)) return topicOwnerText(page.topicNames ?? [], lang)
  if (page.type === 'question') return undefined
  const bookIds = new Set([page.bookId, ...(page.bookIds ?? [])])
  const titles = [...bookIds].flatMap((bookId) => books.find(({ id }) => id === bookId)?.title ?? [])
  return bookOwnerText(titles, lang)
}

export function ownedByTopic({ type }: Pick<WikiPageInfo, 'type'>): boolean {
  return type === 'output' || type === 'concept' || type === 'entity'
}

export function topicOwnerText(topics: readonly string[], lang: UiLanguage = 'zh'): string {
  if (topics.length === 0) return pick(lang, { zh: '不属于任何主题', en: 'not in any topic' })
  return pick(lang, { zh: `属于 ${joinNames(lang, topics)} 主题`, en: `in topic ${joinNames(lang, topics)}` })
}

export function bookOwnerText(titles: readonly string[], lang: UiLanguage = 'zh'): string {
  if (titles.length === 0) return pick(lang, { zh: '没挂原文', en: 'not attached to any source' })
  return pick(lang, {
    zh: `挂在${titles.map((title) => `《${title}》`).join('')}上`,
    en: `attached to ${titles.map((title) => `"${title}"`).join(', ')}`,
  })
}

/** The names of the pages that a body links to, each once. Sources and feed items are no pages. */
export function wikiLinks(body: string): string[] {
  const names = [...stripCode(body).matchAll(wikiLinkRegExp())]
    .map(([, inner = '']) => inner.trim())
    .filter((inner) => !/^(?:book|feed):/i.test(inner))
    .map(linkedName)
  return [...new Set(names.filter(Boolean))]
}

/** In a table the bar before the label is written "\|". */
function linkedName(inner: string): string {
  const path = inner.replace(/(?:\\?\||#).*/, '').trim()
  return path
    .slice(path.lastIndexOf('/') + 1)
    .replace(/\.md$/i, '')
    .trim()
}

/** Blanks fenced code and removes code spans; the number of lines stays. */
export function stripCode(body: string): string {
  let openFence: string | undefined
  const lines = body.split(/\r?\n/).map((line) => {
    const fence = FENCE.exec(line)?.[1]
    if (openFence === undefined && fence === undefined) return line
    if (openFence === undefined) openFence = fence
    else if (fence?.startsWith(openFence)) openFence = undefined
    return ''
  })
  return lines.join('\n').replace(CODE_SPAN, '')
}
