// Finds the source, page or map node that the model names. If several have the name, the error describes each so that
// the user can choose, with a handle (a short id or a path) for the model's next call.

import type { UiLanguage } from '../language.ts'
import { localMinute } from './briefing/digestWindow.ts'
import { firstSentence } from './firstSentence.ts'
import { ambiguousText, matchByName, type NameMatch, type NameUse, noMatchText, norm } from './matchByName.ts'
import { McpToolError, pick } from './toolError.ts'

export const RELATED_MAX = 3
const CIRCLED = [...'①②③④⑤⑥⑦⑧⑨⑩⑪⑫⑬⑭⑮⑯⑰⑱⑲⑳']
const CHINESE_MEASURE_WORDS = new Map([
  ['原文', '份'],
  ['主题', '个'],
  ['总结', '篇'],
])

/** All texts must be in the language `lang`. */
export interface PickSpec<Item> {
  /** The word for the items, such as "page". */
  noun: string
  /** The argument for the handle in the next call. */
  param: string
  lang?: UiLanguage | undefined
  kind?: { value: string; matches(item: Item): boolean } | undefined
  use: NameUse
  title(item: Item): string
  typeLabel(item: Item): string
  /** Returns the text that names the item exactly: a source's short id, a page's path. */
  handle(item: Item): string
  handleName(item: Item): string
  /** Returns a remark to be shown after the type. */
  tag?(item: Item): string | undefined
  /** Returns the facts by which the user can tell the item. Called only for the candidates that are shown. */
  facts(item: Item): PickFacts | Promise<PickFacts>
}

export interface PickFacts {
  /** What the item belongs to. */
  owner?: string | undefined
  /** The titles that it links to. */
  related: readonly string[]
  updatedAt?: number | null | undefined
  /** The word for what happened at `updatedAt`, if it was not a modification. */
  timeVerb?: string | undefined
  /** Absent when it was not read. */
  body?: string | undefined
}

export async function pickNamed<Item>(ref: string, items: readonly Item[], spec: PickSpec<Item>): Promise<Item> {
  const { lang = 'zh', kind, use } = spec
  const text = ref.trim()
  const [handled, ...alsoHandled] = items.filter((item) => spec.handle(item) === text)
  if (handled !== undefined && alsoHandled.length === 0) return handled

  const ofKind = kind ? items.filter((item) => kind.matches(item)) : items
  const match = withNamesakes(matchByName(use, text, ofKind, spec.title), text, items, spec)
  if (match.hit !== undefined) return match.hit

  const noun = kind?.value ?? spec.noun
  const labels = match.candidates.map((item) => labelOf(item, spec, lang))
  const [first] = match.candidates
  if (first === undefined || !match.isAmbiguous) {
    throw new McpToolError(noMatchText(lang, noun, ref, [...new Set(labels)]))
  }
  if (match.candidates.some((item) => spec.typeLabel(item) !== spec.typeLabel(first))) {
    const advice = pick(lang, {
      zh: '。确定是哪一类之后，把 kind 传成括号里的类型再调一次就能定位。',
      en: '. Once the type is clear, call again with kind set to the type shown in parentheses to pin it down.',
    })
    throw new McpToolError(ambiguousText(lang, noun, ref, counted(labels)) + advice)
  }

  const lines: string[] = []
  for (const item of match.candidates) lines.push(candidateLine(item, await spec.facts(item), spec, lines.length, lang))
  const count = countPhrase(lines.length, spec.typeLabel(first), lang)
  const handleName = spec.handleName(first)
  const opening = pick(lang, {
    zh: `「${ref}」匹配到 ${count}，请让用户选：`,
    en: `"${ref}" matches ${count}. Ask the user to choose:`,
  })
  const closing = pick(lang, {
    zh: `请让用户按所属和关联选一个，再把选中项的${handleName}原样填回 ${spec.param}；${handleName}只用于回传，不必念给用户`,
    en: `Let the user pick one by what it belongs to and what it links to, then pass the chosen item's ${handleName} back in ${spec.param} exactly as shown. The ${handleName} is only for passing back; no need to read it to the user`,
  })
  throw new McpToolError([opening, ...lines, closing].join('\n'))
}

/**
 * With a wrong `kind`, the item that has exactly this name is the first candidate. A change is refused even if the name
 * is a part of another: "the concept Sleep" is not the concept "Sleep and dreams" if there is a summary "Sleep".
 */
function withNamesakes<Item>(
  match: NameMatch<Item>,
  ref: string,
  items: readonly Item[],
  { use, title }: PickSpec<Item>,
): NameMatch<Item> {
  const isExact = (item: Item) => norm(title(item)) === norm(ref)
  const { hit, candidates, isAmbiguous } = match
  const namesakes = isAmbiguous || (hit && (use === 'read' || isExact(hit))) ? [] : items.filter(isExact)
  if (namesakes.length === 0) return match
  return { hit: undefined, candidates: [...namesakes, ...(hit ? [hit] : candidates)], isAmbiguous: false }
}

function labelOf<Item>(item: Item, spec: PickSpec<Item>, lang: UiLanguage): string {
  const type = [spec.typeLabel(item), spec.tag?.(item)].filter(Boolean).join(' ')
  return pick(lang, { zh: `${spec.title(item)}（${type}）`, en: `${spec.title(item)} (${type})` })
}

function counted(labels: readonly string[]): string[] {
  return [...Map.groupBy(labels, (label) => label)].map(([label, { length }]) =>
    length > 1 ? `${label}×${length}` : label,
  )
}

export function countPhrase(count: number, label: string, lang: UiLanguage = 'zh'): string {
  const measureWord = CHINESE_MEASURE_WORDS.get(label)
  return pick(lang, {
    zh: measureWord ? `${count} ${measureWord}${label}` : `${count} 张${label.replace(/页$/, '')}页`,
    en: `${count} items of type "${label}"`,
  })
}

export function candidateLine<Item>(
  item: Item,
  facts: PickFacts,
  spec: PickSpec<Item>,
  index: number,
  lang: UiLanguage = 'zh',
): string {
  const parts = [
    spec.title(item),
    facts.owner,
    ...(facts.related.length > 0 ? [relatedText(facts.related, lang)] : factsWithoutLinks(facts, lang)),
    `${spec.handleName(item)} ${spec.handle(item)}`,
  ]
  return `${CIRCLED[index] ?? `${index + 1}.`} ${parts.filter(Boolean).join(' · ')}`
}

function relatedText(related: readonly string[], lang: UiLanguage): string {
  const shown = related.slice(0, RELATED_MAX)
  const isCut = related.length > RELATED_MAX
  return pick(lang, {
    zh: `关联了${shown.map((title) => `《${title}》`).join('')}${isCut ? ` 等 ${related.length} 个` : ''}`,
    en: `linked to ${shown.map((title) => `"${title}"`).join(', ')}${isCut ? ` (${related.length} in total)` : ''}`,
  })
}

/** Describes an item without links by its time and its first sentence. */
function factsWithoutLinks({ updatedAt, timeVerb, body }: PickFacts, lang: UiLanguage): string[] {
  const parts = [pick(lang, { zh: '没有关联页面', en: 'no linked pages' })]
  if (updatedAt) parts.push(`${localMinute(updatedAt)} ${timeVerb ?? pick(lang, { zh: '修改', en: 'modified' })}`)
  if (body !== undefined) {
    const sentence = firstSentence(body)
    parts.push(
      pick(lang, sentence ? { zh: `「${sentence}」`, en: `"${sentence}"` } : { zh: '空白页', en: 'empty page' }),
    )
  }
  return parts
}
