// Topics and what is filed in them, for the tools. A topic is its page; its row in the older topics table follows.

import { forEachAtOnce } from '@quillmere/core/forEachAtOnce.ts'
import type { TopicDeps } from '@quillmere/core/tools/toolDeps.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import * as topicGroups from '../../library/topicGroups.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { setPageTopic, setQuestionStatus } from '../../wiki/format/frontmatter.ts'
import { saveOpenPages } from '../../wiki/pageWriteHolds.ts'
import { freshWikiIndex, refreshChangedPages, refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { pagesReferringTo } from '../../wiki/rename/renamePage.ts'
import { markDeletedByTool } from '../../wiki/review/pageState.ts'
import { moveBooksToTopic, setBooksTopics } from '../../wiki/topics/bookTopics.ts'
import { deleteTopicPage, renameTopicPage, validateTopicTitle } from '../../wiki/topics/topicActions.ts'
import type { KeepPages } from '../../wiki/topics/topicDelete.ts'
import { createTopicFile, topicRelOf } from '../../wiki/topics/topicFiles.ts'
import { exclusiveTopicOutputs } from '../../wiki/topics/topicRelations.ts'
import { commitWiki, keepInHistory } from '../../wiki/wikiService.ts'
import { changeAndReindexPage, changePresentPage, loadWikiIndex, requireWikiRoot } from './wikiAccess.ts'

/** Many pages are written at once, since a write waits mostly for the disk. */
const WRITES_AT_ONCE = 16

/**
 * The saves that are running, by the item's id. A slow item that is moved again waits for the import that already runs.
 */
const savings = new Map<string, ReturnType<typeof saveItem>>()

const keepWhole: KeepPages = (root, rels) => keepInHistory(root, rels, 'all')
const reloadLibrary = () => useBookStore.getState().loadBooks()

export const topicDeps: TopicDeps = {
  async createTopic(name, status, intro) {
    const root = await requireWikiRoot()
    await loadWikiIndex()
    // Pages name their topic by its title, so a new topic with the title of one in a sub-folder would take its pages.
    const objection = validateTopicTitle(name, topicRelOf(name))
    if (objection !== null) throw new Error(objection)
    const rel = await createTopicFile(root, name, status, [], { intro })
    // If the older table refuses the row, for example because this name exists in other capitals, the topic has none.
    const topicId = await groupIdOf(name).catch(() => null)
    await refreshWikiTreeAndIndex()
    return { rel, topicId }
  },

  async renameTopic(topic, newName) {
    const root = await requireWikiRoot()
    const referring = pagesReferringTo(await freshWikiIndex(root), topic.rel)
    const failedRels: string[] = []
    const rel = await renameTopicPage(root, topic.rel, newName, (skipped) => failedRels.push(skipped))
    // The row of the older table keeps its name when another has the new one.
    if (topic.topicId) await topicGroups.renameTopic(topic.topicId, newName).catch(() => {})
    return { rel, backlinks: referring.filter((page) => !failedRels.includes(page.rel)).length, failedRels }
  },

  async setTopicStatus(rel, status) {
    await saveOpenPages(await requireWikiRoot(), [rel])
    await changeAndReindexPage(rel, 'nothing', (text) => setQuestionStatus(text, status))
  },

  async deleteTopic({ rel, topicId }) {
    const root = await requireWikiRoot()
    const removedPages = exclusiveTopicOutputs(await freshWikiIndex(root), rel)
    await deleteTopicPage(root, rel, keepWhole).finally(refreshWikiTreeAndIndex)
    await Promise.allSettled(removedPages.map((page) => markDeletedByTool(root, page.rel)))
    if (topicId) await topicGroups.deleteTopic(topicId).then(reloadLibrary)
    return { removedPages: removedPages.length }
  },

  async moveBooksToTopic({ bookIds, topicId, addRel, removeRels }) {
    // The pages come first: they change all together or not at all, so a failure leaves everything as it was.
    if (addRel || removeRels.length > 0) {
      const root = await requireWikiRoot()
      await loadWikiIndex()
      await (addRel ? moveBooksToTopic(root, bookIds, addRel) : setBooksTopics(root, bookIds, [], removeRels))
    }
    await Promise.all(bookIds.map((bookId) => topicGroups.moveBookToTopic(bookId, topicId))).finally(reloadLibrary)
  },

  async setPagesTopic(rels, topicName) {
    const root = await requireWikiRoot()
    const errors = new Map<string, unknown>()
    const change = (text: string) => setPageTopic(text, topicName)
    await saveOpenPages(root, rels)
    await forEachAtOnce(rels, WRITES_AT_ONCE, (rel) =>
      changePresentPage(root, rel, 'nothing', change, { commit: false }).catch((error) => void errors.set(rel, error)),
    )
    await Promise.all([refreshChangedPages(root, rels), commitWiki(root, rels[0])])
    return errors
  },

  async saveFeedItemAsBook(itemId) {
    await useInboxStore.getState().keepItemLoaded(itemId)
    const title = useInboxStore.getState().items.find(({ id }) => id === itemId)?.title ?? ''
    const { finishOrNotify } = await import('../../library/import/chatImport.ts')
    const saving = savings.get(itemId) ?? saveItem(itemId).finally(() => savings.delete(itemId))
    savings.set(itemId, saving)
    return finishOrNotify(saving, title)
  },

  importToBookshelf: async (inputs) => (await import('../../library/import/chatImport.ts')).importToBookshelf(inputs),
}

async function saveItem(itemId: string): Promise<{ bookId: string; created: boolean }> {
  const { bookId, created } = await useInboxStore.getState().saveWithOrigin(itemId)
  if (created) await reloadLibrary()
  return { bookId, created }
}

async function groupIdOf(name: string): Promise<string> {
  const groups = await topicGroups.getAllTopics()
  return (groups.find((group) => group.name === name) ?? (await topicGroups.createTopic(name))).id
}
