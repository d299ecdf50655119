// Moves sources and pages into a topic, and creates the row with the result of each. Call `fileContents` and
// `fileSources` only inside a turn (`inTurn`).

import type { BothLanguages, UiLanguage } from '../../language.ts'
import { messageOf } from '../../messageOf.ts'
import { UNSORTED_TOPIC } from '../../wiki/titleRules.ts'
import { pageBookIds } from '../browseTopics/topicWorld.ts'
import { topicLabel } from '../browseTopics/vocabulary.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import { failure } from '../resultRows.ts'
import { bookShortId } from '../shortIds.ts'
import type { AppToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import type { Topic, WorldOfTopics } from './topics.ts'

export const MOVE_STATUS = {
  imported: { zh: '已导入', en: 'imported' },
  existing: { zh: '已存在', en: 'already in library' },
  transcribing: { zh: '还没有转写出文字', en: 'no transcript yet' },
  background: { zh: '后台处理中', en: 'processing in background' },
  failed: { zh: '失败', en: 'failed' },
}

/** The result of moving one thing. */
export interface Moved {
  status: keyof typeof MOVE_STATUS
  title?: string
  book_id?: string | undefined
  /** Set if the thing now belongs to the target. */
  topic?: string
  pages?: string | undefined
  /** The reason for a failure, or a remark. */
  reason?: string | undefined
}

export interface MoveRow extends Moved {
  input: string
}

export type LibraryThing = McpBook | WikiPageInfo

export interface Move {
  /** The topic into which things move; null for Unsorted. */
  target: Topic | null
  world: WorldOfTopics
  deps: AppToolDeps
}

export function targetName({ target, world }: Move): string {
  return target?.name ?? topicLabel(UNSORTED_TOPIC, world.lang)
}

export function pageNoun({ type }: WikiPageInfo): BothLanguages {
  if (type === 'concept') return { zh: '概念页', en: 'concept page' }
  return type === 'entity' ? { zh: '实体页', en: 'entity page' } : { zh: '总结', en: 'summary' }
}

/** Writes each topic page once, whatever the number of sources. `pages` must have been read in this turn. */
export async function fileSources(
  bookIds: readonly string[],
  pages: readonly WikiPageInfo[],
  { target, deps }: Move,
): Promise<void> {
  const moving = new Set(bookIds)
  const removeRels = pages
    .filter(({ rel, materialBookIds }) => rel !== target?.rel && materialBookIds?.some((id) => moving.has(id)))
    .map(({ rel }) => rel)
  await deps.moveBooksToTopic({ bookIds, topicId: target?.topicId ?? null, addRel: target?.rel, removeRels })
}

/** Returns the row for a source that was already in the library. Its pages move with it without being written. */
export function existingSource({ id, title }: McpBook, { pages, lang }: WorldOfTopics): Moved {
  const attached = pages.filter(
    (page) => (page.type === 'source' || page.type === 'excerpt') && pageBookIds(page).includes(id),
  ).length
  const pagesText = pick(lang, {
    zh: `连同 ${attached} 张原文页面`,
    en: `with ${attached} page(s) attached to the source`,
  })
  return { status: 'existing', title, book_id: bookShortId(id), pages: attached > 0 ? pagesText : undefined }
}

/**
 * Moves what is in the library, and returns the result for each thing. The sources are moved together or not at all.
 * Call this in the turn in which `move.world` was read.
 */
export async function fileContents(
  things: readonly LibraryThing[],
  move: Move,
): Promise<(thing: LibraryThing) => Moved> {
  const pages = things.filter((thing) => 'rel' in thing)
  const bookIds = new Set(things.flatMap((thing) => ('rel' in thing ? [] : thing.id)))
  const filing = bookIds.size > 0 ? fileSources([...bookIds], move.world.pages, move) : Promise.resolve()
  const outcomeOfSources = await filing.then(
    () => ({ topic: targetName(move) }),
    (error) => notFiled(error, move.world.lang),
  )
  const outcomeOfPage = await filePages(pages, move).catch((error) => () => failure(error))
  return (thing) =>
    'rel' in thing ? outcomeOfPage(thing) : { ...existingSource(thing, move.world), ...outcomeOfSources }
}

/** Returns the result for a source that is in the library, but not in the topic. It can be moved later. */
export function notFiled(error: unknown, lang: UiLanguage): Pick<Moved, 'status' | 'pages' | 'reason'> {
  const reason = pick(lang, {
    zh: `原文在库里，但归属没改成：${messageOf(error)}`,
    en: `The source is in the library, but its topic could not be set: ${messageOf(error)}`,
  })
  return { status: 'failed', pages: undefined, reason }
}

/** Returns the result for each page. */
async function filePages(
  pages: readonly WikiPageInfo[],
  { target, world: { lang }, deps }: Move,
): Promise<(page: WikiPageInfo) => Moved> {
  if (!target) return (page) => ({ status: 'failed', reason: needsTopicText(page, lang) })
  const rels = [...new Set(pages.map(({ rel }) => rel))]
  const errors = rels.length > 0 ? await deps.setPagesTopic(rels, target.name) : new Map<string, unknown>()
  return (page) =>
    errors.has(page.rel)
      ? failure(errors.get(page.rel))
      : { status: 'existing', title: page.title, topic: target.name, reason: pageMovedText(pageNoun(page), lang) }
}

function needsTopicText(page: WikiPageInfo, lang: UiLanguage): string {
  const noun = pageNoun(page)
  return pick(lang, {
    zh: `「${page.title}」是${noun.zh}，一定属于某个主题，不能挪到未归类：要换主题就把 topic 传成目标主题名；不要这篇了用 edit_page 的 delete 删掉。`,
    en: `"${page.title}" is ${page.type === 'entity' ? 'an' : 'a'} ${noun.en}; it always belongs to a topic and cannot be moved to Unsorted: to switch topics pass the target topic name as topic; to get rid of it use edit_page delete.`,
  })
}

function pageMovedText({ zh, en }: BothLanguages, lang: UiLanguage): string {
  return pick(lang, {
    zh: `${zh}，只改了归属（从原主题挪了过来）`,
    en: `${en.charAt(0).toUpperCase()}${en.slice(1)}; only its topic was changed (moved over from its previous topic)`,
  })
}
