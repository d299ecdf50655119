// What the topic page does with the summaries, concepts and entities filed under it: create, rename, move, delete.
// Each action tells the user its outcome and never fails.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { isKnowledgeType, type KnowledgeKind } from '@quillmere/core/wiki/pageTypes.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { pageWriteKey } from '../../wiki/changePage.ts'
import { pageHead, setPageTopic } from '../../wiki/format/frontmatter.ts'
import { createKnowledgePage, KNOWLEDGE_LABEL } from '../../wiki/pages/knowledgePages.ts'
import { changePageForUser, deletePageForUser } from '../../wiki/pages/pageWrites.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { freshWikiIndex, refreshChangedPages, refreshWikiTreeAndIndex } from '../../wiki/refreshWiki.ts'
import { caseOnlyRenameMessage, renameOutput, validateKnowledgeName } from '../../wiki/rename/renamePage.ts'
import { restoreTopicFiles } from '../../wiki/topics/topicDelete.ts'
import { createTopicOutput } from '../../wiki/topics/topicOutputs.ts'
import { unambiguousTopicName } from '../../wiki/topics/topicRelations.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { pageTypeOfRel } from '../../wiki/wikiIndex.ts'
import { type MoveTarget, moveOutOfTopic } from './moveTargets.ts'
import { quotedKnowledgeName, quotedTitle } from './noticeNames.ts'
import { closeTab, shellOf, type TopicRef } from './shownTopic.ts'

/** The notices that offer to delete a new page, by `pageWriteKey`. Renaming or deleting the page closes its notice. */
const creationNotices = new Map<string, string | number>()
/** The names of pages that are being created: a second Enter on the same name is ignored. */
const beingCreated = new Set<string>()
/**
 * The topics that are getting a summary. A space typed into its title would choose "New summary" in the closing menu
 * again.
 */
const gettingSummary = new Set<string>()

const currentIndex = () => useWikiIndexStore.getState().index
const nameOfTopic = (topicRel: string) => unambiguousTopicName(currentIndex(), topicRel)

export async function createSummary(topic: TopicRef): Promise<void> {
  if (gettingSummary.has(topic.rel)) return
  gettingSummary.add(topic.rel)
  try {
    const takenRels = [...currentIndex().byRel.keys(), ...useWikiStore.getState().tree.map(({ relPath }) => relPath)]
    const rel = await createTopicOutput(topic.root, nameOfTopic(topic.rel), takenRels)
    await refreshWikiTreeAndIndex()
    shellOf(topic)?.openPeek(rel, { focusTitle: true })
    offerToDeleteAgain(topic, rel, i18n.t('page:topic.summaryCreated'))
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.createSummaryFailed')))
  } finally {
    gettingSummary.delete(topic.rel)
  }
}

export async function createKnowledge(topic: TopicRef, kind: KnowledgeKind, name: string): Promise<void> {
  if (beingCreated.has(name)) return
  beingCreated.add(name)
  const label = KNOWLEDGE_LABEL[kind].toLowerCase()
  try {
    const rel = await createKnowledgePage(topic.root, { kind, name, topicTitle: nameOfTopic(topic.rel) })
    await refreshWikiTreeAndIndex()
    shellOf(topic)?.openPeek(rel, { editing: true })
    const title = shortened(name, NOTICE_TITLE_LENGTH.short)
    offerToDeleteAgain(topic, rel, i18n.t('page:topic.knowledgeCreated', { kind: label, title }))
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.knowledgeCreateFailed', { kind: label })))
  } finally {
    beingCreated.delete(name)
  }
}

/** Returns the summary's new path, or null when it was not renamed. Its tab follows on its own. */
export async function renameSummary(
  { root }: TopicRef,
  rel: string,
  input: string,
  flush: () => Promise<boolean>,
): Promise<string | null> {
  const verdict = validateKnowledgeName({ index: currentIndex(), tree: useWikiStore.getState().tree, rel, input })
  if (verdict.kind === 'same') return rel
  if (verdict.kind === 'case') toast.info(caseOnlyRenameMessage())
  if (verdict.kind === 'invalid') toast.error(verdict.message)
  if (verdict.kind === 'taken') toast.error(i18n.t('page:topic.pageNameTaken', { title: verdict.title }))
  if (verdict.kind !== 'rename') return null

  try {
    if (!(await flush())) throw new Error(i18n.t('page:topic.saveFailed'))
    const newRel = await renameOutput(root, rel, verdict.title)
    dismissCreationNotice(root, rel)
    return newRel
  } catch (error) {
    toast.error(i18n.t('page:topic.renameFailed', { error: errorMessageOr(error, i18n.t('page:topic.tryAgain')) }))
    return null
  }
}

export async function movePage(topic: TopicRef, rel: string, target: MoveTarget): Promise<void> {
  const { root } = topic
  async function fileUnder(topicRel: string): Promise<void> {
    await changePageForUser(root, rel, (text) => setPageTopic(text, nameOfTopic(topicRel)))
    await refreshChangedPages(root, [rel])
  }
  async function moveBack(): Promise<void> {
    const { byRel } = await freshWikiIndex(root)
    if (!byRel.has(rel) || !byRel.has(topic.rel)) throw new Error(i18n.t('page:topic.undoFailed'))
    await fileUnder(topic.rel)
  }

  if (!(await closeTab(topic, rel))) return
  await moveOutOfTopic(topic, target, {
    item: quotedTitle(titleOfRel(rel)),
    moveTo: (targetRel) => fileUnder(targetRel).then(() => moveBack),
    failureText: i18n.t('page:topic.moveFailed'),
    undoFailureText: i18n.t('page:topic.undoFailedRetry'),
  })
}

export async function deletePage(topic: TopicRef, rel: string): Promise<void> {
  if (!(await closeTab(topic, rel))) return
  const backlinks = countBacklinks(rel)
  try {
    offerToRestore(topic.root, rel, await deleteAndRefresh(topic.root, rel), backlinks)
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.deleteFailed')))
  }
}

/** Has no Undo, since the user has confirmed it. After a failure the summary stays open and goes on being saved. */
export async function deleteSummaryForGood(topic: TopicRef, rel: string): Promise<void> {
  try {
    await deletePageForUser(topic.root, rel)
    dismissCreationNotice(topic.root, rel)
    await closeTab(topic, rel)
    toast.success(i18n.t('page:topic.summaryDeleted', { title: shortened(titleOfRel(rel), NOTICE_TITLE_LENGTH.long) }))
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('page:topic.deleteSummaryFailed')))
  }
  await refreshWikiTreeAndIndex()
}

export function countBacklinks(rel: string): number {
  return new Set(currentIndex().backlinks.get(rel)).difference(new Set([rel])).size
}

async function deleteAndRefresh(root: string, rel: string): Promise<string> {
  const text = await deletePageForUser(root, rel).finally(refreshWikiTreeAndIndex)
  dismissCreationNotice(root, rel)
  return text
}

function offerToDeleteAgain(topic: TopicRef, rel: string, message: string): void {
  async function undo(): Promise<void> {
    if (!(await closeTab(topic, rel))) return
    const backlinks = countBacklinks(rel)
    const text = await deleteAndRefresh(topic.root, rel)
    // The user has written in the page meanwhile, so this deletion gets an Undo like any other.
    if (text.slice(pageHead(text).length).trim() !== '') offerToRestore(topic.root, rel, text, backlinks)
  }
  const notice = showUndoNotice({ message, undo, failureText: i18n.t('page:topic.undoFailedManual') })
  creationNotices.set(pageWriteKey(topic.root, rel), notice)
}

function dismissCreationNotice(root: string, rel: string): void {
  const notice = creationNotices.get(pageWriteKey(root, rel))
  if (notice !== undefined) toast.dismiss(notice)
  creationNotices.delete(pageWriteKey(root, rel))
}

/** The Undo fails when another page has the path by then. */
function offerToRestore(root: string, rel: string, text: string, backlinks: number): void {
  const name = (isKnowledgeType(pageTypeOfRel(rel)) ? quotedKnowledgeName : quotedTitle)(titleOfRel(rel))
  showUndoNotice({
    message:
      backlinks > 0
        ? i18n.t('page:topic.deletedWithRefs', { name, count: backlinks })
        : i18n.t('page:topic.deleted', { name }),
    undo: () => restoreTopicFiles(root, [{ rel, text }]).finally(refreshWikiTreeAndIndex),
    failureText: i18n.t('page:topic.undoFailedRetry'),
    holdsDeletedText: true,
  })
}
