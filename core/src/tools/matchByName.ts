// Finds things by the names that the model writes, which may be incomplete, misspelt or in another case.

import type { UiLanguage } from '../language.ts'
import { joinNames, pick } from './toolError.ts'

const CANDIDATES_MAX = 5

/** A character of a script without blanks between words, where the ends of a word cannot be recognised. */
const UNSPACED = String.raw`[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}ー\p{Script=Thai}\p{Script=Lao}\p{Script=Khmer}\p{Script=Myanmar}]`
const LETTER = String.raw`(?!${UNSPACED})[\p{L}\p{M}\p{N}]`
const INSIDE_WORD = new RegExp(`(?<=${LETTER})(?=${LETTER})`, 'uy')

/**
 * What the call does with the thing that it names. The more it can spoil, the closer the name must be:
 * - `read`: the query is a part of the name that begins with a word, or contains the whole name;
 * - `write`, which adds, changes or files: only a part of the name. "Memory and dreams" is not the page "Memory";
 * - `move`, which takes a thing from its topic: only whole words of the name, with blanks around them;
 * - `remove`, which deletes or replaces: only the whole name. When the call comes twice, "Sleep" is gone, and the second
 *   one would take "Sleep research".
 */
export type NameUse = 'read' | 'write' | 'move' | 'remove'

/** For functions that serve only calls that change something. */
export type ChangingUse = Exclude<NameUse, 'read'>

export interface NameMatch<Item> {
  hit: Item | undefined
  /** The closest items; empty if there is a hit. */
  candidates: Item[]
  /** True if the query could mean each of the candidates, false if they are only similar. */
  isAmbiguous: boolean
}

type NameOf<Item> = (item: Item) => string

/**
 * Returns the form in which names are compared. Some disks store "é" as two characters, and titles from the web may hold
 * no-break spaces.
 */
export function norm(text: string): string {
  return text.normalize('NFC').replace(/\s+/g, ' ').trim().toLowerCase()
}

/**
 * Returns the item with exactly this name, else the only one that the query can mean, else the closest ones. A call
 * that changes something never hits what a reading call would not.
 */
export function matchByName<Item>(
  use: NameUse,
  query: string,
  items: readonly Item[],
  nameOf: NameOf<Item>,
  max = CANDIDATES_MAX,
): NameMatch<Item> {
  const needle = norm(query)
  const inAnyCase = needle === '' ? [] : items.filter((item) => norm(nameOf(item)) === needle)
  const spelt = inAnyCase.filter((item) => nameOf(item) === query.trim())
  const exact = spelt.length === 1 ? spelt : inAnyCase
  const readable = exact.length === 1 ? exact : items.filter((item) => isNamed('read', needle, nameOf(item)))
  const meant = exact.length === 1 ? exact : readable.filter((item) => isNamed(use, needle, nameOf(item)))
  if (readable.length === 1 && meant.length === 1) return { hit: meant[0], candidates: [], isAmbiguous: false }
  if (meant.length < 2) return { hit: undefined, candidates: closest(query, items, nameOf, max), isAmbiguous: false }
  const shortestFirst = meant.toSorted((a, b) => nameOf(a).length - nameOf(b).length)
  return { hit: undefined, candidates: shortestFirst.slice(0, max), isAmbiguous: true }
}

/**
 * Drops a match that may mean a thing of another kind. `others` are the names of those things: "AI" does not mean the
 * feed "AI Weekly" if there is a category "AI". A call that changes something needs this.
 */
export function unlessOtherIsNamed<Item>(
  match: NameMatch<Item>,
  query: string,
  nameOf: NameOf<Item>,
  others: readonly string[],
): NameMatch<Item> {
  const { hit } = match
  const needle = norm(query)
  if (hit === undefined || norm(nameOf(hit)) === needle || !others.some((name) => norm(name) === needle)) return match
  return { hit: undefined, candidates: [hit], isAmbiguous: false }
}

/** Returns true if the query can mean the thing with this name. */
export function isNamed(use: NameUse, query: string, name: string): boolean {
  const [part, whole] = [norm(query), norm(name)]
  if (part === '' || whole === '') return false
  if (part === whole) return true
  if (use === 'remove') return false
  if (use === 'move') return ` ${whole} `.includes(` ${part} `)
  return holds(whole, part) || (use === 'read' && holds(part, whole, true))
}

/** Returns true if the text contains the name as a separate word, in the same case. */
export function mentions(text: string, name: string): boolean {
  return name !== '' && holds(text, name, true)
}

/** Returns the items with the most similar names. Names that contain the query, or are contained in it, come first. */
export function closest<Item>(
  query: string,
  items: readonly Item[],
  nameOf: NameOf<Item>,
  max = CANDIDATES_MAX,
): Item[] {
  const needle = norm(query)
  return items
    .map((item) => ({ item, name: norm(nameOf(item)) }))
    .filter(({ name }) => needle !== '' && name !== '')
    .map(({ item, name }) => ({
      item,
      isPart: name.includes(needle) || needle.includes(name),
      score: dice(needle, name),
    }))
    .filter(({ isPart, score }) => isPart || score > 0)
    .sort((a, b) => Number(b.isPart) - Number(a.isPart) || b.score - a.score)
    .slice(0, max)
    .map(({ item }) => item)
}

/** Returns true if the text contains `part` at the beginning of a word or, with `asWords`, as one or more whole words. */
function holds(text: string, part: string, asWords = false): boolean {
  for (let at = text.indexOf(part); at >= 0; at = text.indexOf(part, at + 1)) {
    if (!isInsideWord(text, at) && !(asWords && isInsideWord(text, at + part.length))) return true
  }
  return false
}

function isInsideWord(text: string, at: number): boolean {
  INSIDE_WORD.lastIndex = at
  return INSIDE_WORD.test(text)
}

export function bigrams(text: string): string[] {
  if (text.length < 2) return [text]
  return Array.from({ length: text.length - 1 }, (_, at) => text.slice(at, at + 2))
}

/** Returns the similarity of two texts from 0 to 1, by the pairs of characters that both contain. */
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

// The texts below end without a full stop: callers add their own advice. `kind` is their noun, in the same language.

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

/** Returns the error text for a match without a hit. */
export function unmatchedText<Item>(
  lang: UiLanguage,
  kind: string,
  query: string,
  match: NameMatch<Item>,
  nameOf: NameOf<Item>,
  labelOf: NameOf<Item> = nameOf,
): string {
  const labels = match.candidates.map((item) => labelOf(item))
  return (match.isAmbiguous ? ambiguousText : noMatchText)(lang, kind, query, labels)
}
