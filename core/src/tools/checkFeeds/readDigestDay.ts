// Returns a day's briefing, and what the model needs to write one: the period of its items, and the previous briefing.

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { isoTime, type ToolResult } from '../args.ts'
import {
  DIGEST_WORDING,
  type DigestFile,
  isDigestDate,
  latestDays,
  localDate,
  parseDigestFile,
} from '../briefing/digest.ts'
import { digestOutline } from '../briefing/digestOutline.ts'
import { loadDigestWindow, windowPeriod } from '../briefing/digestWindow.ts'
import { norm } from '../matchByName.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { PAST_DIGEST_LIMIT } from './limits.ts'
import { pullDueFeeds } from './pullDueFeeds.ts'

const NO_PREVIOUS = {
  zh: '这是第一份速递，没有上一份可对照。',
  en: 'This is the first briefing; there is no previous one to compare with.',
}

/** `day` is a date, or "latest". */
export async function readDigestDay(
  day: string,
  deps: ToolDeps,
  lang: UiLanguage,
  now = Date.now(),
): Promise<ToolResult> {
  const isLatest = norm(day) === 'latest'
  // A wrong date is refused before the feeds are fetched, so the error comes without waiting for
  // the network.
  if (!isLatest) checkDay(day, now, lang)
  // Comes before the window is loaded, so that newly fetched items are counted in the material.
  const dataNote = await pullDueFeeds(deps, lang)
  const entries = await deps.listDigests()
  // Takes the list as running from oldest to newest; "latest" and `past_digests` both rely on
  // that. toReversed makes a copy, so `entries` keeps its order for `loadDigestWindow`.
  const newestFirst = entries.toReversed()
  // With no briefing stored yet, "latest" means today. The answer then has `exists` false but
  // still gives the material for writing the first one.
  const date = isLatest ? (newestFirst[0]?.date ?? localDate(now)) : day
  // A day that is not in the list is not read at all; `file` stays null, and the fields taken from
  // it are undefined.
  const file = entries.some((entry) => entry.date === date) ? await loadDigest(date, deps) : null
  const { prev, window, items } = await loadDigestWindow(date, entries, deps, now)
  const previous = prev && (await loadDigest(prev.date, deps))
  const period = windowPeriod(window)
  return {
    date,
    exists: file !== null,
    written_at: isoTime(file?.meta.generatedAt),
    edited_by_user: file?.meta.editedByUser,
    body: file?.body.trim(),
    material: { period, item_count: items.length },
    previous: previous ? { date: previous.meta.date, ...digestOutline(previous.body) } : pick(lang, NO_PREVIOUS),
    past_digests: newestFirst
      .slice(0, PAST_DIGEST_LIMIT)
      .map(({ date, meta }) => ({ date, written_at: isoTime(meta.generatedAt) })),
    data_note: dataNote,
    note: pick(lang, stateNote(date, file)) + pick(lang, materialNote(period, items.length, dataNote === undefined)),
  }
}

/**
 * Accepts only the exact date form. The error names today's and yesterday's dates, so the model
 * can correct the call without knowing the current date.
 */
function checkDay(day: string, now: number, lang: UiLanguage): void {
  if (isDigestDate(day)) return
  const { today, yesterday } = latestDays(now)
  throw toolError(lang, {
    zh: `date「${day}」认不出来：digest 要写成 YYYY-MM-DD（今天是 ${today}，昨天是 ${yesterday}），最近一份速递传 latest。`,
    en: `Unrecognized date "${day}": write digest as YYYY-MM-DD (today is ${today}, yesterday was ${yesterday}), or pass latest for the most recent briefing.`,
  })
}

async function loadDigest(date: string, deps: ToolDeps): Promise<DigestFile | null> {
  const text = await deps.readDigest(date)
  // An empty text counts as no briefing, just like a missing one.
  return text ? parseDigestFile(text, date) : null
}

/**
 * The English sentences end with a blank because the material note is appended directly; the
 * Chinese ones need none. A briefing that exists and was not edited adds nothing.
 */
function stateNote(date: string, file: DigestFile | null): BothLanguages {
  if (!file) return { zh: `${date} 还没有速递。`, en: `There is no briefing for ${date} yet. ` }
  if (!file.meta.editedByUser) return { zh: '', en: '' }
  return {
    zh: '用户在 app 里改过这一天的速递。重写照样可以写，app 会把改动标成批注给用户逐条保留或撤销，写完告诉用户这一点。',
    en: "The user edited this day's briefing in the app. You can still rewrite it; the app marks the changes as annotations the user can keep or undo one by one — tell the user so after writing. ",
  }
}

/**
 * Chooses by the item count and by whether the fetch worked, which the caller reads from the
 * absence of a data note. With items present, a failed fetch does not change this text;
 * `data_note` alone reports it.
 */
function materialNote(period: string, itemCount: number, isFresh: boolean): BothLanguages {
  // Has to be tested before the plain zero below. Otherwise a failed fetch would lead the model to
  // write that nothing is new.
  if (itemCount === 0 && !isFresh) {
    return {
      zh: `库里没有这段时间的条目，但这次没能拉新（见 data_note），不能说没有更新：先别写「${DIGEST_WORDING.zh.emptyText}」，把情况告诉用户。`,
      en: `There are no stored items for this time range, but new ones could not be fetched (see data_note), so this does not mean that nothing is new: do not write "${DIGEST_WORDING.en.emptyText}" yet; tell the user. `,
    }
  }
  if (itemCount === 0) {
    return {
      zh: `这段时间没有新到的条目：写速递时正文只写一句「${DIGEST_WORDING.zh.emptyText}」。`,
      en: `No new items arrived in this time range: when writing the briefing, the body is just the sentence "${DIGEST_WORDING.en.emptyText}". `,
    }
  }
  // Hands over the period in the form that `list` takes, so that the model gets the items counted
  // here. `mark_seen: false` is needed because reading an item marks it as seen by default.
  return {
    zh: `写速递的素材：用 list 传 period="${period}" 拿（不传 status），细看某一篇用 read 传 item 和 mark_seen: false。`,
    en: `Material for the briefing: call list with period="${period}" (no status); to read one closely, call read with item and mark_seen: false. `,
  }
}
