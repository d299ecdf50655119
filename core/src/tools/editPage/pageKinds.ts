// The values of the argument `kind` of `edit_page`, and the names of the page types in its texts.

import type { UiLanguage } from '../../language.ts'
import { MEMBER_PAGE_TYPES } from '../../wiki/pageTypes.ts'
import { asString } from '../args.ts'
import { norm } from '../matchByName.ts'
import type { PickSpec } from '../pickNamed.ts'
import type { WikiPageInfo, WikiPageType } from '../records.ts'
import { pick, toolError } from '../toolError.ts'

/** "source" is the older summary of a single source. A new one is created as a summary under that source's topic. */
export type WritableType = 'output' | 'source' | 'concept' | 'entity'

/**
 * Each word has to stay in a single list, because KIND_TYPES keeps one type per word and a later
 * list would win over an earlier one. Close words can differ in type: "总结" is an output, while
 * "总结页" is a source.
 */
const KIND_WORDS: Record<WritableType, string[]> = {
  output: ['总结', '主题总结', '主题页', '文档', 'output', 'summary', 'topic summary', 'doc'],
  source: ['总结页', 'source', 'summary page', 'source summary page'],
  concept: ['概念', '概念页', 'concept', 'concept page'],
  entity: ['实体', '实体页', 'entity', 'entity page'],
}

/**
 * The words become keys exactly as they are written above, but both look-ups pass the argument
 * through `norm` first. A new word therefore has to be listed in the form that `norm` gives it, or
 * its look-up misses.
 */
const KIND_TYPES = new Map(
  Object.entries(KIND_WORDS).flatMap(([type, words]) => words.map((word) => [word, type as WritableType] as const)),
)

/**
 * "output" and "source" share a label on purpose of the look-up: `targetKind` treats both as one
 * kind, so the user sees one word for them.
 */
const PAGE_LABEL = {
  question: { zh: '主题', en: 'Topic' },
  source: { zh: '总结', en: 'Summary' },
  excerpt: { zh: '摘录', en: 'Excerpt' },
  concept: { zh: '概念', en: 'Concept' },
  entity: { zh: '实体', en: 'Entity' },
  output: { zh: '总结', en: 'Summary' },
}

/**
 * Both texts continue a sentence after a colon. `writableKind` turns "made it" into "made them"
 * for its plural sentence, so the English text has to keep those two words.
 */
export const EXCERPT_READONLY = {
  zh: '它是用户在阅读器里摘的，每段带块 id 与位置角标，工具改了跨页引用就断。如实告诉用户摘录只能在 app 的阅读器里改。',
  en: "the user made it in the reader; every paragraph carries a block id and a position citation, so editing it with a tool breaks cross-page references. Tell the user plainly that excerpts can only be edited in the app's reader.",
}

export function pageLabel(type: WikiPageType, lang: UiLanguage): string {
  return pick(lang, PAGE_LABEL[type])
}

export function isSummaryType(type: WikiPageType): type is 'output' | 'source' {
  return type === 'output' || type === 'source'
}

/**
 * Finds the word anywhere in the text, so "daily briefing" counts too. KIND_TYPES has no entry for
 * these words and `writableKind` throws on them, so a digest has to be recognized before that
 * call.
 */
export function isDigestKind(kind: unknown): boolean {
  return /速递|digest|briefing/i.test(asString(kind))
}

/** Returns the type of the page to create. */
export function writableKind(raw: string, lang: UiLanguage): WritableType {
  // The exact words go first because the patterns below match parts of a text. "主题总结" and "topic
  // summary" are outputs, yet both would hit the topic pattern and be refused.
  const type = KIND_TYPES.get(norm(raw))
  if (type) return type
  if (/摘录|excerpt/i.test(raw)) {
    throw toolError(lang, {
      zh: `摘录页只读：${EXCERPT_READONLY.zh}`,
      en: `Excerpts are read-only: ${EXCERPT_READONLY.en.replace('made it', 'made them')}`,
    })
  }
  if (/主题|question|topic/i.test(raw)) {
    throw toolError(lang, {
      zh: '主题没有正文（它只是个容器），建主题用 manage_topics 的 create。要在某个主题下写一篇页面，kind 传「总结」并带上 topic 与 title。',
      en: 'A topic has no body (it is only a container); create topics with manage_topics create. To write a page under a topic, pass kind="总结" together with topic and title.',
    })
  }
  throw toolError(lang, {
    zh: `kind「${raw}」认不出来，可写的是：${writableLabels(lang)} / 速递。`,
    en: `Unrecognized kind "${raw}". Writable kinds: ${writableLabels(lang)} / "速递" (briefing).`,
  })
}

/** Limits pages with the same name to one type. An empty `kind` allows all types. */
export function targetKind(kind: unknown, lang: UiLanguage): PickSpec<WikiPageInfo>['kind'] {
  const raw = asString(kind).trim()
  if (!raw) return undefined
  const type = KIND_TYPES.get(norm(raw))
  if (!type) {
    throw toolError(lang, {
      zh: `kind「${raw}」认不出来。改已有页面时 kind 用来在同名页面里限定类型，可选：${writableLabels(lang)}。`,
      en: `Unrecognized kind "${raw}". When editing an existing page, kind narrows same-named pages by type; options: ${writableLabels(lang)}.`,
    })
  }
  return {
    value: pageLabel(type, lang),
    // With "总结" the type is "output", but older "source" summaries match as well. With "概念" only
    // concept pages do.
    matches: (page) => (isSummaryType(type) ? isSummaryType(page.type) : page.type === type),
  }
}

function writableLabels(lang: UiLanguage): string {
  return MEMBER_PAGE_TYPES.map((type) => pageLabel(type, lang)).join(' / ')
}
