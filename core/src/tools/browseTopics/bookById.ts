// Finds a source by the beginning of its id, with or without the "b_" of a short id, or by a page's link to it.

import type { UiLanguage } from '../../language.ts'
import { bookIdOfTarget } from '../../wiki/bookLinks.ts'
import { parseWikiLinkInner } from '../../wiki/wikiLinks.ts'
import { norm } from '../matchByName.ts'
import { bookShortId } from '../shortIds.ts'
import { joinNames, toolError } from '../toolError.ts'

const ID_REFERENCE = /^(book:(?:b_)?|b_)?([a-z0-9-]{4,})$/

/**
 * Returns the source, or undefined if `ref` is not an id or fits no source. A bare id may also be a title, such as
 * "1984": a source in `titled` is then preferred. Throws if the id fits several sources.
 */
export function bookById<Book extends { id: string; title: string }>(
  ref: string,
  books: readonly Book[],
  titled: ReadonlyArray<{ title: string }>,
  lang: UiLanguage,
  englishSubject = 'The short ID',
): Book | undefined {
  const { target } = parseWikiLinkInner(ref.trim().replace(/^\[\[|\]\]$/g, ''))
  const linkedId = bookIdOfTarget(target)
  const [, mark, prefix] = ID_REFERENCE.exec(norm(linkedId === null ? ref : `book:${linkedId}`)) ?? []
  if (!prefix || (!mark && titled.some(({ title }) => norm(title) === prefix))) return undefined
  const fitting = books.filter(({ id }) => id.toLowerCase().startsWith(prefix))
  if (fitting.length < 2) return fitting[0]
  const whole = fitting.find(({ id }) => id.toLowerCase() === prefix)
  if (whole) return whole

  const ids = fitting.map(({ id }) => id)
  const listed = (entry: (id: string, title: string) => string) =>
    joinNames(
      lang,
      fitting.map(({ id, title }) => entry(distinctShortId(id, ids), title)),
    )
  throw toolError(lang, {
    zh: `短 ID「${ref}」匹配到多份资料：${listed((id, title) => `${id}（${title}）`)}。照清单里的完整短 ID 再传一次。`,
    en: `${englishSubject} "${ref}" matches several sources: ${listed((id, title) => `${id} (${title})`)}. Pass the full short ID from the list again.`,
  })
}

/** Returns the short id, longer if another id in `ids` begins in the same way. */
function distinctShortId(id: string, ids: readonly string[]): string {
  const others = ids.filter((other) => other !== id).map((other) => `b_${other}`.toLowerCase())
  const full = `b_${id}`
  let length = bookShortId(id).length
  while (length < full.length && others.some((other) => other.startsWith(full.slice(0, length).toLowerCase()))) length++
  return full.slice(0, length)
}
