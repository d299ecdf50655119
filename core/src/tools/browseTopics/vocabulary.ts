// The words that tools use for the user's material: kinds, research states, types of sources, and the name for sources
// without a topic. Kinds are Chinese words in both languages, since they are values that the model sends back.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import type { BookFormat } from '../../sourceFormats.ts'
import { UNSORTED_TOPIC } from '../../wiki/titleRules.ts'
import { asString } from '../args.ts'
import { norm } from '../matchByName.ts'
import type { McpBook, ToolMapNode, TopicStatus, WikiPageType } from '../records.ts'
import { joinNames, pick, toolError } from '../toolError.ts'

export const KINDS = ['主题', '原文', '总结', '概念', '实体', '摘录'] as const
export type Kind = (typeof KINDS)[number]

export const KIND_NAMES_EN: Readonly<Record<Kind, string>> = {
  主题: 'Topic',
  原文: 'Source',
  总结: 'Summary',
  概念: 'Concept',
  实体: 'Entity',
  摘录: 'Excerpt',
}

export const KIND_TYPES: Readonly<Record<Kind, readonly WikiPageType[]>> = {
  主题: [],
  原文: [],
  总结: ['output', 'source'],
  概念: ['concept'],
  实体: ['entity'],
  摘录: ['excerpt'],
}

/** The types of all pages except for topics. */
export const ALL_PAGE_TYPES: readonly WikiPageType[] = Object.values(KIND_TYPES).flat()

export const PAGE_TYPE_LABEL: Readonly<Record<WikiPageType, Kind>> = {
  question: '主题',
  output: '总结',
  source: '总结',
  concept: '概念',
  entity: '实体',
  excerpt: '摘录',
}

export function nodeKind({ type }: Pick<ToolMapNode, 'type'>): Kind {
  return type === 'book' ? '原文' : PAGE_TYPE_LABEL[type]
}

/**
 * Returns the kind's name in the user's language. Only the map uses this: everywhere else kinds have their Chinese
 * names.
 */
export function kindLabel(kind: Kind, lang: UiLanguage): string {
  return pick(lang, { zh: kind, en: KIND_NAMES_EN[kind] })
}

const SUMMARY_KIND_ALIASES = [
  '主题总结',
  '总结页',
  '主题页',
  '文档',
  'summary page',
  'source summary page',
  'topic summary',
]

const KIND_ALIASES = new Map<string, Kind>([
  ...KINDS.map((kind) => [norm(KIND_NAMES_EN[kind]), kind] as const),
  ...SUMMARY_KIND_ALIASES.map((alias) => [alias, '总结'] as const),
  ['book', '原文'],
])

/** Returns the kind for which the text is an alias, otherwise the text unchanged. */
export function canonicalKind(text: string): string {
  return KIND_ALIASES.get(norm(text)) ?? text
}

export function isKind(text: string): text is Kind {
  return KINDS.some((kind) => kind === text)
}

/** Returns the kind that the call asks for, or an empty text if it asks for none. */
export function kindArg(value: unknown, lang: UiLanguage = 'zh'): Kind | '' {
  const raw = asString(value)
  const kind = canonicalKind(raw.trim())
  if (kind === '' || isKind(kind)) return kind
  throw toolError(lang, {
    zh: `kind「${raw}」认不出来。可选：${KINDS.join(' / ')}。`,
    en: `Unrecognized kind "${raw}". Options: ${KINDS.join(' / ')}.`,
  })
}

export const STATUS_ORDER: readonly TopicStatus[] = ['部分回答', '未解答', '已回答']

const STATUS_LABELS: Readonly<Record<TopicStatus, BothLanguages>> = {
  未解答: { zh: '待研究', en: 'To research' },
  部分回答: { zh: '研究中', en: 'In progress' },
  已回答: { zh: '阶段完成', en: 'Done for now' },
}

/**
 * Returns the status that a call names by its stored value or by its label in either language; an empty text if none is
 * given.
 */
export function topicStatusValue(value: unknown, lang: UiLanguage = 'zh'): TopicStatus | '' {
  const raw = asString(value)
  const text = norm(raw)
  if (!text) return ''
  const status = STATUS_ORDER.find((stored) =>
    [stored, STATUS_LABELS[stored].zh, norm(STATUS_LABELS[stored].en)].includes(text),
  )
  if (status) return status
  throw toolError(lang, {
    zh: `status「${raw}」认不出来。接受的写法：待研究 / 研究中 / 阶段完成。`,
    en: `Unrecognized status "${raw}". Accepted values: 待研究 / 研究中 / 阶段完成 (the fixed values meaning To research / In progress / Done for now).`,
  })
}

/** Returns "to research" for a missing or unknown status. */
export function knownStatus(status: string | null | undefined): TopicStatus {
  return STATUS_ORDER.find((stored) => stored === status) ?? '未解答'
}

export function topicStatusLabel(status: string | null | undefined, lang: UiLanguage = 'zh'): string {
  return pick(lang, STATUS_LABELS[knownStatus(status)])
}

export function topicLabel(name: string, lang: UiLanguage = 'zh'): string {
  return name === UNSORTED_TOPIC ? pick(lang, { zh: UNSORTED_TOPIC, en: 'Unsorted' }) : name
}

export function topicsText(names: readonly string[], lang: UiLanguage = 'zh'): string {
  const labels = names.map((name) => topicLabel(name, lang))
  return joinNames(lang, labels)
}

const BOOK_TYPE_LABEL: Record<BookFormat, BothLanguages> = {
  article: { zh: '网页', en: 'Web page' },
  transcript: { zh: '音视频', en: 'Audio/video' },
  epub: { zh: 'EPUB', en: 'EPUB' },
  pdf: { zh: 'PDF', en: 'PDF' },
}

export function bookTypeLabel({ format }: { format: string }, lang: UiLanguage = 'zh'): string {
  return pick(lang, BOOK_TYPE_LABEL[format as BookFormat] ?? { zh: format, en: format })
}

/** The tools cannot tell a transcription that runs from one that has failed or was never started. */
export const TRANSCRIBING: BothLanguages = { zh: '还没有转写出文字', en: 'No transcript yet' }

export function isTranscribing({ format, transcriptReady }: Pick<McpBook, 'format' | 'transcriptReady'>): boolean {
  return format === 'transcript' && !transcriptReady
}

// The labels in the lines that describe items of the same name.

export const SHORT_ID: BothLanguages = { zh: '短 ID', en: 'short ID' }
export const PATH: BothLanguages = { zh: '路径', en: 'path' }
export const IMPORTED: BothLanguages = { zh: '导入', en: 'imported' }
