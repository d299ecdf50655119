// Stores a day's briefing, both in the application and in the assistant's process. `edit_page` calls this for pages of
// the kind "briefing".

import type { UiLanguage } from '../../language.ts'
import { asString } from '../args.ts'
import { notCommittedNote } from '../history.ts'
import { inTurn } from '../inTurn.ts'
import { joinNotes } from '../resultRows.ts'
import { feedItemShortId } from '../shortIds.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick, toolError } from '../toolError.ts'
import { checkDigest, type LintContext } from './checkDigest.ts'
import { type DigestMeta, digestDateArg, digestRel, serializeDigest } from './digest.ts'
import { feedRefsOf } from './digestSyntax.ts'
import { loadDigestWindow } from './digestWindow.ts'

/** The `generator` of a briefing by our own assistant. */
export const BUILTIN_GENERATOR = 'builtin'
/** The `generator` of a briefing by any other caller. */
export const GENERATOR = 'claude-scheduled'

/** The arguments as the model sent them. */
export interface DigestArgs {
  markdown?: unknown
  date?: unknown
  /**
   * Only the exact value of `BUILTIN_GENERATOR` is kept. Anything else, a missing value included,
   * is stored as `GENERATOR`.
   */
  generator?: unknown
}

export type DigestReceipt = {
  date: string
  path: string
  /**
   * In UTC, unlike the local times of `windowPeriod`.
   */
  window_start: string
  /**
   * Included in the window. If the window is empty, this is a millisecond before `window_start`.
   */
  window_end: string
  overwritten: boolean
  cited_items: string[]
  /**
   * Counts the items that the body could cite, not those it does cite.
   */
  window_items: number
  /**
   * Left out rather than false when the user has not edited the briefing.
   */
  edited_by_user?: true
  note: string
}

/** Writes a day's briefing in a turn of its own, so the caller must not hold one. */
export async function writeFeedDigest(args: DigestArgs, deps: ToolDeps, now = Date.now()): Promise<DigestReceipt> {
  const lang = await deps.uiLanguage()
  const markdown = asString(args.markdown)
  // Checked before the turn begins, so a blank body fails without waiting for other work.
  if (!markdown.trim()) {
    throw toolError(lang, {
      zh: '缺少 body 参数：把速递正文（不含标题与页头）整篇传进来。',
      en: 'Missing the body parameter: pass the whole briefing body (without the title or frontmatter).',
    })
  }
  const date = digestDateArg(args.date, now, lang)
  const generator = args.generator === BUILTIN_GENERATOR ? BUILTIN_GENERATOR : GENERATOR

  // Reading the entries, checking and writing share one turn, because the window and the
  // overwritten meta depend on what is stored. Another write in between would make them out of
  // date.
  return inTurn(async () => {
    const entries = await deps.listDigests()
    // Only earlier days count as the previous briefing, so writing a day again keeps its start and
    // can move its end to newer items.
    const { window, items } = await loadDigestWindow(date, entries, deps, now)
    const windowItemIds = new Set(items.map(({ id }) => id))
    // What follows uses the returned body, not `markdown`, so the stored text and the cited items
    // agree.
    const body = checkDigest(markdown, { ...(await loadNames(markdown, deps)), window, windowItemIds, lang })

    const replaced = entries.find((entry) => entry.date === date)?.meta ?? null
    // Carried over to the new meta, so that overwriting doesn't lose the fact that the user had
    // edited this day.
    const editedByUser = replaced?.editedByUser ?? false
    // The stored `windowEnd` sets where the next briefing starts: after an end of 09:10:59.999,
    // the next window begins at 09:11:00.
    const meta = { date, windowStart: window.start, windowEnd: window.end, generatedAt: now, generator, editedByUser }
    await deps.writeDigest(date, serializeDigest(meta, body))
    // The note from `notCommittedNote` is asked for only when a briefing was replaced, and after
    // the write.
    return {
      date,
      path: digestRel(date),
      window_start: new Date(window.start).toISOString(),
      window_end: new Date(window.end).toISOString(),
      overwritten: replaced !== null,
      cited_items: feedRefsOf(body).map(feedItemShortId),
      window_items: items.length,
      ...(editedByUser && { edited_by_user: true }),
      note: joinNotes(
        receiptNote(replaced, lang),
        replaced !== null && ((await notCommittedNote(deps, [digestRel(date)], lang)) ?? false),
      ),
    }
  })
}

/** Loads all names that the body may contain. */
async function loadNames(markdown: string, deps: ToolDeps): Promise<Omit<LintContext, 'window' | 'windowItemIds'>> {
  // The lookups don't depend on each other and run together. Each citation is paired with its
  // matches, which may be none or several, and the pairs become a map keyed by the cited id.
  const [folders, topics, summaries, matches] = await Promise.all([
    deps.listFeedFolders(),
    deps.listResearchTopics(),
    deps.listTopicSummaries(),
    Promise.all(feedRefsOf(markdown).map(async (ref) => [ref, await deps.findFeedItemsByIdPrefix(ref)] as const)),
  ])
  // Folders can share a name, and the set keeps each name once.
  return { categories: [...new Set(folders.map(({ name }) => name))], topics, summaries, feedMatches: new Map(matches) }
}

/**
 * The sentences are joined without a separator because Chinese needs none. Every English sentence
 * after the first therefore begins with a space.
 */
function receiptNote(replaced: DigestMeta | null, lang: UiLanguage): string {
  const sentences = [
    replaced
      ? { zh: '已覆盖这一天原来的速递。', en: 'Replaced the existing briefing for that day.' }
      : { zh: '已写入。', en: 'Written.' },
    { zh: '打开 Quillmere 的 订阅 › 每日速递 就能看到。', en: ' Open Feeds › Daily digest in Quillmere to see it.' },
  ]
  if (replaced?.editedByUser) {
    sentences.push({
      zh: '用户改过这一天的速递：告诉用户，他改过的地方会以批注显示，可以逐条保留或撤销。',
      en: " The user had edited this day's briefing: tell them their changes show up as annotations they can keep or undo one by one.",
    })
  }
  return sentences.map((sentence) => pick(lang, sentence)).join('')
}
