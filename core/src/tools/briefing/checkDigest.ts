// Checks that a briefing has its fixed form and cites only existing items. Nothing is repaired: all problems are listed
// at once, and the model sends the whole body again. The fixed phrases are accepted in both languages.

import type { UiLanguage } from '../../language.ts'
import { splitMarkdownPage } from '../../wiki/headerLines.ts'
import { UNCATEGORIZED, UNCATEGORIZED_EN } from '../checkFeeds/categories.ts'
import { closest, norm } from '../matchByName.ts'
import type { McpFeedItem, TopicSummary } from '../records.ts'
import { DIGEST_WORDING, WATCH_MAX } from './digest.ts'
import {
  type Conflict,
  citationsOf,
  conflictsOf,
  feedRefOf,
  feedRefsOf,
  type Link,
  lineAt,
  linksOf,
  REASON,
  readHeading,
  type Section,
  type Span,
  splitSections,
  withoutCitations,
} from './digestSyntax.ts'
import { type DigestWindow, isBackfill } from './digestWindow.ts'
import * as problems from './lintProblems.ts'
import { fail, type Problem, placeOf } from './lintProblems.ts'

/** Besides citations, only the end of a sentence may follow a reason. */
const SENTENCE_END = /^[\s。．.!！?？]*$/
const WORDINGS = Object.values(DIGEST_WORDING)
const WATCH_HEADINGS = WORDINGS.map(({ watchHeading }) => watchHeading)
const REST_HEADINGS = WORDINGS.map(({ restHeading }) => restHeading)
const EMPTY_TEXTS = WORDINGS.map(({ emptyText }) => emptyText)

/**
 * `lang` chooses only the language of the error text, Chinese by default. A conflict phrase is
 * stored in the language it was written in.
 */
export interface LintContext {
  categories: readonly string[]
  topics: readonly string[]
  summaries: readonly TopicSummary[]
  /** For each reference from `feedRefsOf`, the items whose id begins with it. */
  feedMatches: ReadonlyMap<string, readonly McpFeedItem[]>
  window: DigestWindow
  /**
   * Decides whether a citation is allowed, while `window` only helps to explain a refusal. If the
   * set is empty, a fixed sentence is the only valid body.
   */
  windowItemIds: ReadonlySet<string>
  lang?: UiLanguage
}

/** Returns the body as it is stored: with complete ids in citations, and with the exact spelling of all names. */
export function checkDigest(markdown: string, ctx: LintContext): string {
  const { lang = 'zh' } = ctx
  // All positions and line numbers below refer to this text, so blank lines at the start of the
  // input are not counted.
  const text = markdown.replaceAll('\r\n', '\n').trim()
  if (splitMarkdownPage(text).header) fail([problems.hasFrontmatter], lang)
  if (ctx.windowItemIds.size === 0) {
    return findName(text.replace(/[。.]$/, ''), EMPTY_TEXTS) ? text : fail([problems.nothingToReport], lang)
  }

  const { sections, strayHeadings } = splitSections(text)
  const conflicts = conflictsOf(text)
  // A link inside a conflict phrase names a summary and would be refused as an unknown topic, so
  // it is left to the conflict check.
  const links = linksOf(text).filter((link) => !conflicts.some(({ from, to }) => from <= link.from && link.to <= to))
  const summaries = ctx.summaries.filter(({ topics }) => topics.length > 0).map(({ title }) => title)
  const found = [
    ...strayHeadings.map(problems.strayHeading),
    ...checkHeadings(sections, ctx.categories),
    ...checkUnits(sections),
    ...checkFeedRefs(text, ctx),
    ...checkTopicLinks(text, links, ctx.topics),
    ...checkConflicts(text, conflicts, summaries),
  ]
  // The steps below rely on this exit: each reference now has exactly one item, and each linked
  // topic and each summary in a conflict has a stored name.
  if (found.length > 0) fail(found, lang)

  // Both kinds of span hold positions in `text`, so they are replaced in one pass before anything
  // else changes it. Completing `[[feed:aaaa]]` to `[[feed:aaaa1111-0001]]` alone moves the rest
  // by nine characters. Headings are found by pattern and can follow.
  const linked = replaceSpans(text, [
    ...links.map((link) => ({ ...link, text: `[[${storedLink(link.inner, ctx)}]]` })),
    ...conflicts.map((conflict) => ({
      ...conflict,
      text: DIGEST_WORDING[conflict.lang].conflict(`[[${findName(conflict.title, summaries)}]]`),
    })),
  ])
  return linked.replace(/^##[ \t].*/gm, (line) => {
    const heading = storedHeading(readHeading(line)?.title ?? '', ctx.categories)
    return heading ? `## ${heading}` : line
  })
}

/**
 * A repeated heading is reported only as a repeat, even when it is also unknown, so an unknown
 * name gets its suggestions once.
 */
function* checkHeadings(sections: readonly Section[], categories: readonly string[]): Iterable<Problem> {
  const seen = new Set<string>()
  for (const section of sections) {
    const { heading } = section
    if (heading === null) continue
    if (seen.has(norm(heading))) yield problems.repeatedHeading(section)
    else if (!storedHeading(heading, categories)) {
      yield problems.unknownCategory(section, closeMatches(heading, categories), categories)
    }
    seen.add(norm(heading))
  }
}

function* checkUnits(sections: readonly Section[]): Iterable<Problem> {
  if (sections[0]?.units.length === 0) yield problems.noOpening
  for (const section of sections) {
    const { heading, units } = section
    if (findName(heading ?? '', REST_HEADINGS)) {
      // A section without text fails here too. One that passes needs no citation, since the check
      // of the units is skipped for it.
      if (units.length !== 1 || units[0]?.list) yield problems.restNotOneParagraph(section)
      continue
    }
    for (const [at, unit] of units.entries()) {
      // `feedRefsOf` drops empty references, so `[[feed:]]` alone does not count as a citation.
      if (feedRefsOf(unit.text).length === 0) yield problems.noCitation(placeOf(section, unit, at + 1))
    }
    if (findName(heading ?? '', WATCH_HEADINGS)) yield* checkWatchEntries(section)
  }
}

function* checkWatchEntries(section: Section): Iterable<Problem> {
  if (section.units.length > WATCH_MAX) yield problems.watchTooLong(section)
  for (const [at, unit] of section.units.entries()) {
    const place = placeOf(section, unit, at + 1)
    const reasons = [...unit.text.matchAll(REASON)]
    const [reason] = reasons
    if (!reason) yield problems.noReason(place)
    else if (reasons.length > 1) yield problems.severalReasons(place, reasons.length)
    else if (!SENTENCE_END.test(withoutCitations(unit.text.slice(reason.index + reason[0].length)))) {
      // In `- b (not in your wiki yet) c [[feed:aaaa]]` the letter c is left behind the reason
      // once the citation is removed, so the reason is not last.
      yield problems.reasonNotLast(place, reason[0])
    }
  }
}

/**
 * Each reference gets at most one message, from the first case that applies. The order matters:
 * only when a single item is left can its status and its place in the window be judged. Empty
 * references are reported at each place where they occur.
 */
function* checkFeedRefs(text: string, { feedMatches, window, windowItemIds }: LintContext): Iterable<Problem> {
  const seen = new Set<string>()
  for (const { ref, from } of citationsOf(text)) {
    if (ref && seen.has(ref)) continue
    seen.add(ref)
    const line = lineAt(text, from)
    const items = feedMatches.get(ref) ?? []
    const [item] = items
    if (!ref) yield problems.emptyCitation(line)
    else if (!item) yield problems.citesNoItem(line, ref)
    else if (items.length > 1) yield problems.citesSeveralItems(line, ref, items)
    else if (item.status === 'ignored') yield problems.citesDeletedItem(line, ref, item)
    else if (!windowItemIds.has(item.id)) {
      // An item that was fetched within the window but counts as backfill gets a message of its
      // own. The others that are not in the set are reported as outside the window.
      const isOld = window.start <= item.fetchedAt && item.fetchedAt <= window.end && isBackfill(item, window)
      yield (isOld ? problems.citesOldItem : problems.citesOutsideWindow)(line, ref, item)
    }
  }
}

function* checkTopicLinks(text: string, links: readonly Link[], topics: readonly string[]): Iterable<Problem> {
  const reported = new Set<string>()
  for (const { inner, from } of links.filter(({ inner }) => isTopicLink(inner))) {
    const target = linkTarget(inner, topics)
    if (findName(target, topics) || reported.has(norm(target))) continue
    reported.add(norm(target))
    yield problems.unknownTopic(lineAt(text, from), inner.trim(), closeMatches(target, topics))
  }
}

function checkConflicts(text: string, conflicts: readonly Conflict[], summaries: readonly string[]): Problem[] {
  return conflicts
    .filter(({ title }) => !findName(title, summaries))
    .map((conflict) =>
      problems.unknownSummary(lineAt(text, conflict.from), conflict, closeMatches(conflict.title, summaries)),
    )
}

/**
 * All links but those to feeds and books count as topic links, so a link to any other page is
 * refused unless a topic has that name.
 */
function isTopicLink(inner: string): boolean {
  return !/^\s*(?:feed|book):/i.test(inner)
}

/** Returns a link's target without alias and anchor. A "#" that belongs to a topic's name stays. */
function linkTarget(inner: string, topics: readonly string[]): string {
  const [path = ''] = inner.split('|')
  // `F#` is found as a topic and stays whole. `transformer#History` is not, so it is cut to
  // `transformer`.
  return (findName(path, topics) ? path : path.replace(/#.*/, '')).trim()
}

function storedLink(inner: string, { feedMatches, topics }: LintContext): string {
  // The map has no empty key, so a link that cites no feed item finds nothing here. For a
  // citation, the whole id replaces all the text in the brackets, including an alias.
  const cited = feedMatches.get(feedRefOf(inner) ?? '')?.[0]
  if (cited) return `feed:${cited.id}`
  if (!isTopicLink(inner)) return inner
  const target = linkTarget(inner, topics)
  // Only the target is exchanged: `transformer#History|T` becomes `Transformer#History|T`. The
  // function keeps a name such as `Price $& Value` from being read as a replacement pattern.
  return inner.replace(target, () => findName(target, topics) ?? target)
}

/** Returns undefined for a heading that is not allowed in a briefing. */
function storedHeading(heading: string, categories: readonly string[]): string | undefined {
  return findName(heading, [...categories, UNCATEGORIZED, UNCATEGORIZED_EN, ...WATCH_HEADINGS, ...REST_HEADINGS])
}

/** Returns the name with its original capitals. */
function findName(written: string, names: readonly string[]): string | undefined {
  const wanted = norm(written)
  return names.find((name) => norm(name) === wanted)
}

function closeMatches(written: string, names: readonly string[]): string[] {
  return closest(written, names, (name) => name)
}

/** Replaces spans of the text. If two of them overlap, only the first is replaced. */
function replaceSpans(text: string, replacements: Array<Span & { text: string }>): string {
  // `done` holds the finished output, and `at` is the first position of `text` that is not yet
  // copied. After a span from 0 to 5, one that starts at 3 is skipped, while one that starts at 5
  // is replaced.
  let done = ''
  let at = 0
  for (const replacement of replacements.sort((a, b) => a.from - b.from)) {
    if (replacement.from < at) continue
    done += text.slice(at, replacement.from) + replacement.text
    at = replacement.to
  }
  return done + text.slice(at)
}
