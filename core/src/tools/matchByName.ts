// The model names things as it remembers them: in another case, in part, with a typo. Every tool finds them this way.

import type { UiLanguage } from '../language.ts'
import { joinNames, pick } from './toolError.ts'

const CANDIDATES_MAX = 5

export interface NameMatch<Item> {
  hit: Item | undefined
  /** Empty when there is a hit. */
  candidates: Item[]
}

type NameOf<Item> = (item: Item) => string

export function norm(text: string): string {
  return text.trim().toLowerCase()
}

/** The one exact name, else the one name that contains the query or lies in it; failing that, the closest. */
export function matchByName<Item>(
  query: string,
  items: readonly Item[],
  nameOf: NameOf<Item>,
  max = CANDIDATES_MAX,
): NameMatch<Item> {
  const needle = norm(query)
  if (!needle) return { hit: undefined, candidates: [] }
  const named = items.map((item) => ({ item, name: norm(nameOf(item)) }))
  const exact = named.filter(({ name }) => name === needle)
  const near = exact.length === 1 ? exact : named.filter(({ name }) => overlaps(name, needle))
  if (near.length === 1) return { hit: near[0]?.item, candidates: [] }

  const ranked =
    near.length > 0
      ? near.toSorted((a, b) => nameOf(a.item).length - nameOf(b.item).length)
      : named
          .map(({ item, name }) => ({ item, score: dice(needle, name) }))
          .filter(({ score }) => score > 0)
          .sort((a, b) => b.score - a.score)
  return { hit: undefined, candidates: ranked.slice(0, max).map(({ item }) => item) }
}

/**
 * For a call that deletes, overwrites or moves. A name that merely lies in the query is only similar: deleting "Rivers
 * of Europe", which does not exist, must not delete "Rivers". A unique part of a name still matches.
 */
export function matchForRemoval<Item>(
  query: string,
  items: readonly Item[],
  nameOf: NameOf<Item>,
  max = CANDIDATES_MAX,
): NameMatch<Item> {
  const match = matchByName(query, items, nameOf, max)
  if (match.hit === undefined || norm(nameOf(match.hit)).includes(norm(query))) return match
  return { hit: undefined, candidates: [match.hit] }
}

/** An empty name lies in every query, and would be the hit whenever nothing else is. */
function overlaps(name: string, needle: string): boolean {
  return name !== '' && (name.includes(needle) || needle.includes(name))
}

export function bigrams(text: string): string[] {
  if (text.length < 2) return [text]
  return Array.from({ length: text.length - 1 }, (_, at) => text.slice(at, at + 2))
}

/** How alike two texts are, from 0 to 1, by the pairs of characters that they share. */
export function dice(a: string, b: string): number {
  if (!a || !b) return 0
  const [left, right] = [bigrams(a), bigrams(b)]
  const unused = [...right]
  for (const pair of left) {
    const at = unused.indexOf(pair)
    if (at >= 0) unused.splice(at, 1)
  }
  return (2 * (right.length - unused.length)) / (left.length + right.length)
}

/** Whether several things go by that name, rather than none. */
export function isAmbiguous<Item>(query: string, { candidates }: NameMatch<Item>, title: NameOf<Item>): boolean {
  return candidates.length > 1 && candidates.every((item) => overlaps(norm(title(item)), norm(query)))
}

// These texts end without a full stop: callers add their own advice. `kind` is their noun, in the same language.

export function noMatchText(lang: UiLanguage, kind: string, query: string, names: readonly string[]): string {
  const similar = joinNames(lang, names)
  if (names.length === 0) {
    return pick(lang, {
      zh: `没有叫「${query}」的${kind}，库里也没有相近的名字`,
      en: `No ${kind} named "${query}", and nothing with a similar name in the library`,
    })
  }
  return pick(lang, {
    zh: `没有叫「${query}」的${kind}，相近的有：${similar}`,
    en: `No ${kind} named "${query}". Similar names: ${similar}`,
  })
}

export function ambiguousText(lang: UiLanguage, kind: string, query: string, names: readonly string[]): string {
  return pick(lang, {
    zh: `「${query}」匹配到多个${kind}：${joinNames(lang, names)}，请让用户指明是哪一个`,
    en: `"${query}" matches several ${kind} entries: ${joinNames(lang, names)}. Ask the user which one they mean`,
  })
}

/** Why a match has no hit. */
export function unmatchedText<Item>(
  lang: UiLanguage,
  kind: string,
  query: string,
  match: NameMatch<Item>,
  nameOf: NameOf<Item>,
  labelOf: NameOf<Item> = nameOf,
): string {
  const labels = match.candidates.map((item) => labelOf(item))
  return (isAmbiguous(query, match, nameOf) ? ambiguousText : noMatchText)(lang, kind, query, labels)
}
