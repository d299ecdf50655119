// Keeps answers small enough for the model's context: shortens lists, and splits long texts into pages.

import type { UiLanguage } from '../language.ts'
import { countArg, spanArg } from './args.ts'
import { pick } from './toolError.ts'

export interface TruncatedList<Item> {
  items: Item[]
  total: number
  note?: string
}

/** `hint` tells the model how to narrow the list. */
export function truncateList<Item>(
  items: readonly Item[],
  limit: number,
  hint: string,
  lang: UiLanguage = 'zh',
): TruncatedList<Item> {
  const total = items.length
  if (total <= limit) return { items: [...items], total }
  const note = pick(lang, {
    zh: `返回前 ${limit} 条，还有 ${total - limit} 条，${hint}`,
    en: `Showing the first ${limit}, ${total - limit} more; ${hint}`,
  })
  return { items: items.slice(0, limit), total, note }
}

/** The amount of detail that a list shows for each item. */
export type ListTier = 'full' | 'compact' | 'summary'

export function listTier(total: number, limits = { full: 30, compact: 100 }): ListTier {
  if (total <= limits.full) return 'full'
  return total <= limits.compact ? 'compact' : 'summary'
}

/** Offsets and lengths count UTF-16 code units. */
export interface TextPage {
  text: string
  offset: number
  returned_chars: number
  total_chars: number
  has_more: boolean
  next_offset?: number
  note?: string
}

/** `args` are the model's arguments, unchecked. */
export function paginateText(
  full: string,
  args: { offset?: unknown; max_chars?: unknown },
  { maxChars, cap }: { maxChars: number; cap: number },
  lang: UiLanguage = 'zh',
): TextPage {
  const offset = spanArg(args.offset, 0, full.length)
  let end = Math.min(full.length, offset + countArg(args.max_chars, maxChars, cap))
  // Never split a surrogate pair: a half is lost on the way to the model, so the character would be on neither page.
  if ((full.codePointAt(end - 1) ?? 0) > 0xffff) end += end - offset > 1 ? -1 : 1
  const text = full.slice(offset, end)
  const page = { text, offset, returned_chars: text.length, total_chars: full.length, has_more: end < full.length }
  if (!page.has_more) return page
  const note = pick(lang, {
    zh: `还没读完，把 next_offset=${end} 填进 offset 接着读`,
    en: `Not finished yet; pass next_offset=${end} as offset to keep reading`,
  })
  return { ...page, next_offset: end, note }
}
