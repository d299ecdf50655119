// Files sources into topics, takes them out again, and undoes either. Each operation changes all of its topic pages or
// none, is one commit, and ends with an index that shows the result.

import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { i18n } from '../../i18n/index.ts'
import { commitInBackground } from '../changePage.ts'
import { changePageForUser } from '../pages/pageWrites.ts'
import { freshWikiIndex, refreshChangedPages } from '../refreshWiki.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { topicRelsByBook } from './topicRelations.ts'
import { type FormerPlaces, type MovedSources, moveTopicSources, placementKey } from './topicSources.ts'

/** The change of one topic page by one operation. Hand it back to undo it. */
export interface TopicSourcesChange extends MovedSources {
  rel: string
  /** The topics that listed each removed source right after the operation. Any other topic got it later. */
  listedAfterwards: Readonly<Record<string, readonly string[]>>
}

interface TopicSourceEdit {
  rel: string
  add: readonly string[]
  remove: readonly string[]
  former?: FormerPlaces
}

interface WrittenEdit extends MovedSources {
  rel: string
  before: string
  after: string
}

/** Operations run one after another: two simultaneous moves of one source would put it into two topics. */
const inTurn = serialQueue()

/** Adds the sources to the one topic in `addRels` and takes them out of those in `removeRels`; reads no other topic. */
export async function setBooksTopics(
  root: string,
  bookIds: readonly string[],
  addRels: readonly string[],
  removeRels: readonly string[],
): Promise<TopicSourcesChange[]> {
  const ids = [...new Set(bookIds)]
  const leaving = new Set(removeRels)
  const targets = new Set(addRels).difference(leaving)
  if (targets.size > 1) throw new Error(i18n.t('topics:errors.oneTopicPerSource'))
  return inTurn(() =>
    applyTopicSourceEdits(root, [
      ...[...targets].map((rel) => ({ rel, add: ids, remove: [] })),
      ...[...leaving].map((rel) => ({ rel, add: [], remove: ids })),
    ]),
  )
}

/**
 * Files the sources under the target and takes them out of every other topic. Without a target they are in no topic.
 */
export function moveBooksToTopic(
  root: string,
  bookIds: readonly string[],
  targetRel: string | null,
): Promise<TopicSourcesChange[]> {
  const ids = [...new Set(bookIds)]
  return inTurn(async () => {
    const { index, indexedRoot } = useWikiIndexStore.getState()
    const topicsOf = topicRelsByBook(indexedRoot === root ? index : await freshWikiIndex(root))
    const leaving = new Set(ids.flatMap((id) => topicsOf.get(id) ?? []).filter((rel) => rel !== targetRel))
    // The target comes first: should the program be killed in between, the sources are in two topics rather than in
    // none.
    return applyTopicSourceEdits(root, [
      ...(targetRel === null ? [] : [{ rel: targetRel, add: ids, remove: [] }]),
      ...[...leaving].map((rel) => ({ rel, add: [], remove: ids.filter((id) => topicsOf.get(id)?.includes(rel)) })),
    ])
  })
}

/**
 * Undoes the changes, on the pages as they are now. A source that has been filed elsewhere since stays there. Fails,
 * and changes nothing, when a topic that has to change is gone.
 */
export function revertBooksTopics(root: string, changes: readonly TopicSourcesChange[]): Promise<void> {
  return inTurn(async () => {
    const index = await freshWikiIndex(root)
    const topicsOf = topicRelsByBook(index)
    const { present = [], gone = [] } = Object.groupBy(changes, ({ rel }) =>
      index.byRel.has(rel) ? 'present' : 'gone',
    )
    // A deleted topic lists no source any more, so none has to be taken out of it; a renamed topic still lists them.
    // Neither can get a source back.
    if (gone.some(({ added, removed }) => removed.length > 0 || added.some((id) => topicsOf.has(id)))) {
      throw new Error(i18n.t('topics:undoFailed'))
    }
    const edits = present.toReversed().map(({ rel, added, removed, order, placements, listedAfterwards }) => {
      const filedSince = removed.filter((id) => topicsOf.get(id)?.some((now) => !listedAfterwards[id]?.includes(now)))
      const former = { order, placements: { ...placements } }
      for (const id of filedSince) delete former.placements[placementKey(id)]
      return { rel, add: [...new Set(removed).difference(new Set(filedSince))], remove: added, former }
    })
    await applyTopicSourceEdits(root, edits)
  })
}

async function applyTopicSourceEdits(root: string, edits: readonly TopicSourceEdit[]): Promise<TopicSourcesChange[]> {
  const written: WrittenEdit[] = []
  try {
    for (const edit of edits) written.push(...(await writeEdit(root, edit)))
  } catch (error) {
    for (const edit of written.toReversed()) await takeBack(root, edit)
    throw error
  } finally {
    await refreshChangedPages(
      root,
      edits.map(({ rel }) => rel),
    )
  }
  if (written[0]) commitInBackground(root, written[0].rel)
  const topicsOf = topicRelsByBook(useWikiIndexStore.getState().index)
  return written.map(({ rel, added, removed, order, placements }) => {
    const listedAfterwards = Object.fromEntries(removed.map((id) => [id, topicsOf.get(id) ?? []]))
    return { rel, added, removed, order, placements, listedAfterwards }
  })
}

/** Writes one page. Returns an empty list when it needed no change. */
async function writeEdit(root: string, edit: TopicSourceEdit): Promise<WrittenEdit[]> {
  const { rel, add, remove, former } = edit
  let written: WrittenEdit[] = []
  function change(before: string): string {
    const moved = moveTopicSources(before, add, remove, former)
    written = moved ? [{ ...moved, rel, before, after: moved.text }] : []
    return moved?.text ?? before
  }
  await changePageForUser(root, rel, change, { commit: false })
  return written
}

/**
 * Undoes one page. If nobody has changed it since, it gets its exact text back, and with it the order of its sources.
 */
async function takeBack(root: string, { rel, before, after, added, removed, ...former }: WrittenEdit): Promise<void> {
  await changePageForUser(root, rel, (text) =>
    text === after ? before : (moveTopicSources(text, removed, added, former)?.text ?? text),
  ).catch((error) => console.warn(`[wiki] could not take back the filing in ${rel}:`, error))
}
