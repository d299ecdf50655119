// The argument `from_topic` of a move: moves everything in one topic, or every source without a topic.

import type { UiLanguage } from '../../language.ts'
import { ownedByTopic } from '../../wiki/pageTypes.ts'
import { isUnsortedTopic, UNSORTED_TOPIC } from '../../wiki/titleRules.ts'
import { uncategorizedBooks } from '../browseTopics/topicWorld.ts'
import { topicLabel } from '../browseTopics/vocabulary.ts'
import type { McpBook, WikiPageInfo } from '../records.ts'
import { countStatus } from '../resultRows.ts'
import { bookShortId } from '../shortIds.ts'
import { pick, toolError } from '../toolError.ts'
import { fileContents, type Move, type MoveRow } from './filing.ts'
import { matchTopic, soleTopicBooks, type Topic, unmatchedTopicText, type WorldOfTopics } from './topics.ts'

export interface FromTopic {
  /** The topic whose contents move; null for Unsorted. */
  topic: Topic | null
  name: string
  /** The contents to move: none if the call also names items. Sources that are also in another topic stay. */
  books: readonly McpBook[]
  pages: readonly WikiPageInfo[]
}

/**
 * Finds what the call moves out of `from_topic`: nothing if it also names items, since only these move then. `target`
 * is null for Unsorted, and undefined for a topic that does not exist.
 */
export function resolveFromTopic(
  fromName: string,
  hasItems: boolean,
  target: Topic | null | undefined,
  withPages: boolean,
  world: WorldOfTopics,
): FromTopic {
  const { lang } = world
  if (withPages && target === null) {
    throw toolError(lang, {
      zh: 'with_pages 要把总结 / 概念 / 实体一起挪，但它们一定属于某个主题，不能挪到未归类。只挪原文就去掉 with_pages；要合并主题就把 topic 传成目标主题名。本次没有动任何东西。',
      en: 'with_pages moves summaries / concepts / entities too, but they always belong to a topic and cannot go to Unsorted. To move only the sources drop with_pages; to merge topics pass the target topic name as topic. Nothing was changed.',
    })
  }
  const topic = isUnsortedTopic(fromName) ? null : emptiedTopic(fromName, world)
  const name = topic?.name ?? topicLabel(UNSORTED_TOPIC, lang)
  if (topic === target) {
    throw toolError(lang, {
      zh: `from_topic 与 topic 是同一个（「${name}」），没有东西可挪。本次没有动任何东西。`,
      en: `from_topic and topic are the same ("${name}"), so there is nothing to move. Nothing was changed.`,
    })
  }
  if (hasItems) return { topic, name, books: [], pages: [] }
  const books = topic ? soleTopicBooks(topic, world) : uncategorizedBooks(world)
  return { topic, name, books, pages: withPages ? ownedPages(topic, world.pages) : [] }
}

function emptiedTopic(name: string, world: WorldOfTopics): Topic {
  const match = matchTopic(name, world, 'move')
  if (match.hit) return match.hit
  const unmatched = unmatchedTopicText(name, match, world.lang)
  throw toolError(world.lang, {
    zh: `${unmatched}。from_topic 没认出来，本次没有动任何东西。`,
    en: `${unmatched}. from_topic was not recognized. Nothing was changed.`,
  })
}

function ownedPages(topic: Topic | null, pages: readonly WikiPageInfo[]): WikiPageInfo[] {
  return pages
    .filter(ownedByTopic)
    .filter(({ topicNames = [] }) => (topic ? topicNames.includes(topic.name) : topicNames.length === 0))
}

/** Moves the contents. Call this in the turn in which `move.world` was read. */
export async function carry({ books, pages }: FromTopic, move: Move): Promise<MoveRow[]> {
  const things = [...books, ...pages]
  const outcomeOf = await fileContents(things, move)
  return things.map((thing) => ({
    input: 'rel' in thing ? thing.title : bookShortId(thing.id),
    ...outcomeOf(thing),
  }))
}

/**
 * Says what is left in the topic. `carried` are the rows of `carry`, or null if only items were moved. `pages` must have
 * been read after the move.
 */
export function fromTopicNote(
  { topic, name }: FromTopic,
  carried: readonly MoveRow[] | null,
  pages: readonly WikiPageInfo[],
  lang: UiLanguage,
): string | undefined {
  if (!topic) {
    const failed = countStatus(carried ?? [], 'failed')
    if (failed === 0) return undefined
    return pick(lang, {
      zh: `未归类里还有 ${failed} 份没挪成，见失败行。`,
      en: `${failed} source(s) in Unsorted could not be moved; see the failed rows.`,
    })
  }
  const sourcesLeft = sourceCount(topic, pages)
  const pagesLeft = ownedPages(topic, pages).length
  if (sourcesLeft + pagesLeft === 0) {
    return pick(lang, {
      zh: `「${name}」现在空了，主题本身没有删；要删用 delete。`,
      en: `"${name}" is now empty; the topic itself was not deleted. To delete it, use delete.`,
    })
  }
  if (carried === null) {
    return pick(lang, {
      zh: `和 items 一起传时只挪 items 里的，「${name}」还剩 ${sourcesLeft} 份原文、${pagesLeft} 篇总结 / 概念 / 实体。`,
      en: `Together with items only these are moved: "${name}" still has ${sourcesLeft} source(s) and ${pagesLeft} summary / concept / entity page(s).`,
    })
  }
  return pick(lang, {
    zh: `「${name}」还剩 ${sourcesLeft} 份原文、${pagesLeft} 篇总结 / 概念 / 实体，主题本身没有删；要删用 delete（会连带删掉剩下的总结 / 概念 / 实体），要把页面也挪走就带 with_pages=true 再搬一次。`,
    en: `"${name}" still has ${sourcesLeft} source(s) and ${pagesLeft} summary / concept / entity page(s); the topic itself was not deleted. To delete it use delete (which also deletes the remaining pages); to move the pages too, run it again with with_pages=true.`,
  })
}

export function sourceCount(topic: Topic, pages: readonly WikiPageInfo[]): number {
  return pages.find(({ rel }) => rel === topic.rel)?.materialBookIds?.length ?? 0
}
