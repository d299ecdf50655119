// The file of a daily briefing: its name, its frontmatter, and the fixed phrases of all briefings.

import type { UiLanguage } from '../../language.ts'
import { unquoted } from '../../wiki/yamlSubset.ts'
import { readBriefingFrontmatter } from '../frontmatter.ts'
import { McpToolError, pick } from '../toolError.ts'

export const DIGEST_DIR = 'digests'

/** The most entries under the heading "Worth a look". */
export const WATCH_MAX = 3

export const DIGEST_WORDING = {
  zh: {
    watchHeading: '值得留意',
    restHeading: '其余',
    emptyText: '今天没有新的动态',
    watchReasons: ['（多个源都在说）', '（与 [[研究主题]] 相邻）', '（知识库里还没有）'],
    conflict: (title: string) => `与《${title}》说法不同`,
  },
  en: {
    watchHeading: 'Worth a look',
    restHeading: 'Everything else',
    emptyText: 'No new updates today',
    watchReasons: ['(covered by several feeds)', '(related to [[research topic]])', '(not in your wiki yet)'],
    conflict: (title: string) => `differs from "${title}"`,
  },
} as const satisfies Record<UiLanguage, unknown>

export interface DigestMeta {
  /** The local date as YYYY-MM-DD: that of the file's name, whatever its `date` line says. */
  date: string
  /** The span of fetch times that the briefing covers. */
  windowStart: number | null
  windowEnd: number | null
  generatedAt: number | null
  generator: string | null
  /** Stays true when the day's briefing is written again. */
  editedByUser: boolean
}

export type CompleteDigestMeta = { [Field in keyof DigestMeta]: NonNullable<DigestMeta[Field]> }

export interface DigestFile {
  meta: DigestMeta
  body: string
}

export interface DigestEntry {
  date: string
  meta: DigestMeta
}

export function digestRel(date: string): string {
  return `${DIGEST_DIR}/${date}.md`
}

/** Returns true for a day that exists, written as YYYY-MM-DD. */
export function isDigestDate(text: string): boolean {
  return /^\d{4}-\d{2}-\d{2}$/.test(text) && localDate(localMidnight(text)) === text
}

/** Throws for anything but a date, since the text becomes a file's name. */
export function assertDigestDate(date: string): void {
  if (!isDigestDate(date)) throw new McpToolError(`速递日期「${date}」不是 YYYY-MM-DD。`)
}

/** Returns the dates of all briefings among the paths, oldest first. */
export function digestDatesOf(rels: readonly string[]): string[] {
  const dateOf = (rel: string) => rel.slice(DIGEST_DIR.length + 1, -'.md'.length)
  return rels
    .filter((rel) => isDigestDate(dateOf(rel)) && rel === digestRel(dateOf(rel)))
    .map(dateOf)
    .sort()
}

/** Returns the local date as YYYY-MM-DD. */
export function localDate(ms = Date.now()): string {
  const date = new Date(ms)
  return [date.getFullYear(), date.getMonth() + 1, date.getDate()]
    .map((part) => String(part).padStart(2, '0'))
    .join('-')
}

/** Returns the start of a YYYY-MM-DD day in local time, or that of the day `daysLater`. */
export function localMidnight(date: string, daysLater = 0): number {
  const [year = 0, month = 1, day = 1] = date.split('-').map(Number)
  return new Date(year, month - 1, day + daysLater).getTime()
}

/** Returns the dates to name to a model that has written a word such as "yesterday" in place of one. */
export function latestDays(now: number): { today: string; yesterday: string } {
  const today = localDate(now)
  return { today, yesterday: localDate(localMidnight(today, -1)) }
}

/** Reads the tool argument `date`. Returns today's date if it is missing. */
export function digestDateArg(raw: unknown, now = Date.now(), lang: UiLanguage = 'zh'): string {
  const text = typeof raw === 'string' ? raw.trim() : ''
  const { today, yesterday } = latestDays(now)
  if (!text) return today
  if (isDigestDate(text)) return text
  const isYesterday = ['yesterday', '昨天'].includes(text.toLowerCase())
  throw new McpToolError(
    pick(lang, {
      zh: `date「${text}」认不出来：写成 YYYY-MM-DD（如 ${today}），不传就是今天。${isYesterday ? `昨天是 ${yesterday}。` : ''}`,
      en: `Unrecognized date "${text}": write it as YYYY-MM-DD (e.g. ${today}); omit it for today.${isYesterday ? ` Yesterday was ${yesterday}.` : ''}`,
    }),
  )
}

export function timeOf(raw: string | null | undefined): number | null {
  const time = Date.parse(raw ?? '')
  return Number.isFinite(time) ? time : null
}

export function parseDigestFile(text: string, date: string): DigestFile {
  const { lines, body } = readBriefingFrontmatter(text)
  const values = new Map<string, string>()
  for (const line of lines) {
    const [, key, value = ''] = /^([A-Za-z_]\w*)[ \t]*:(.*)/.exec(line) ?? []
    if (key) values.set(key, unquoted(value))
  }
  const meta: DigestMeta = {
    date,
    windowStart: timeOf(values.get('window_start')),
    windowEnd: timeOf(values.get('window_end')),
    generatedAt: timeOf(values.get('generated_at')),
    generator: values.get('generator') || null,
    editedByUser: values.get('edited_by_user')?.toLowerCase() === 'true',
  }
  return { meta, body }
}

export function serializeDigest(meta: CompleteDigestMeta, body: string): string {
  const utc = (ms: number) => new Date(ms).toISOString()
  return `---
kind: digest
date: ${meta.date}
window_start: ${utc(meta.windowStart)}
window_end: ${utc(meta.windowEnd)}
generated_at: ${utc(meta.generatedAt)}
generator: ${meta.generator}
edited_by_user: ${meta.editedByUser}
---
${body.trim()}
`
}
