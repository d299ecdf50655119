// The user's actions on whole topics, on whichever screen: create, set the status, rename, delete. Each operation keeps
// the pins in step, reaches open pages, and ends with an index that shows the result. Every Undo works on the files as
// they are then, so it outlives the view that offered it.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { NOTICE_TITLE_LENGTH, shortened } from '../../i18n/shortened.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { commitInBackground } from '../changePage.ts'
import { readPageMeta, setQuestionStatus } from '../format/frontmatter.ts'
import { changePageForUser, deletePageForUser } from '../pages/pageWrites.ts'
import { saveOpenPages } from '../pageWriteHolds.ts'
import { titleOfRel } from '../paths.ts'
import { renameRecentEntry } from '../recentEntries.ts'
import { refreshChangedPages, refreshWikiTreeAndIndex } from '../refreshWiki.ts'
import { renameTopic } from '../rename/renamePage.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import type { TopicStatus, WikiPageEntry } from '../wikiIndex.ts'
import { readFileIfPresent } from '../wikiService.ts'
import { moveBooksToTopic, revertBooksTopics } from './bookTopics.ts'
import { type DeletedTopic, deleteTopicFiles, type KeepPages, restoreTopicFiles } from './topicDelete.ts'
import { createTopicFile, introduceTopic, topicNameTaken, topicRelOf, topicTitleObjection } from './topicFiles.ts'
import { dropIntroLine } from './topicIntro.ts'
import { exclusiveTopicOutputs } from './topicRelations.ts'
import { TOPIC_STATUS_LABELS } from './topicStatus.ts'
import { useTopicPinsStore } from './useTopicPinsStore.ts'

export interface NewTopic {
  title: string
  status: TopicStatus
  intro?: string | undefined
  /** The sources of the new topic. They are taken out of the topics that list them. */
  bookIds?: readonly string[] | undefined
}

export interface CreatedTopic {
  rel: string
  /** Removes the page, its pin and the intro line that was added, and files its sources where they were. May throw. */
  undo(): Promise<void>
}

/**
 * Creates a topic. Returns null after a failure, and has then told the user. The caller shows the notice of success,
 * since a creation is often the first half of something else.
 */
export async function createTopicPage(root: string, topic: NewTopic): Promise<CreatedTopic | null> {
  const { title, status, intro, bookIds = [] } = topic
  try {
    // Pages name their topic by its title, so a new topic with the title of one in a sub-folder would take its pages.
    const objection = validateTopicTitle(title, topicRelOf(title))
    if (objection !== null) throw new Error(objection)
    const rel = await createTopicFile(root, title, status, bookIds)
    const addedLine = await introduceTopic(root, title, intro)
    async function discard(): Promise<void> {
      await discardTopicFile(root, rel)
      if (addedLine !== null) await dropIntroLine(root, addedLine).catch(() => {}) // A line without a topic does no harm.
    }

    const filing = bookIds.length === 0 ? Promise.resolve([]) : moveBooksToTopic(root, bookIds, rel)
    const changes = await filing.catch(async (error) => {
      // The sources are still in their old topics, and would be in the new one as well.
      await discard().finally(refreshWikiTreeAndIndex)
      throw error
    })
    await refreshWikiTreeAndIndex()
    async function undo(): Promise<void> {
      await discard()
      if (changes.length > 0) await revertBooksTopics(root, changes)
    }
    return { rel, undo: () => undo().finally(refreshWikiTreeAndIndex) }
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('topics:errors.createTopicFailed')))
    return null
  }
}

/** Deletes the page of a topic that was just created, and its pin. The caller refreshes. */
export async function discardTopicFile(root: string, rel: string): Promise<void> {
  await deletePageForUser(root, rel)
  useTopicPinsStore.getState().removeRel(root, rel)
}

type Topic = Pick<WikiPageEntry, 'rel' | 'title' | 'status'>

/** Returns a screen's own words for the notice about one topic. `title` is already shortened. */
export type StatusMessage = (values: { title: string; status: string }) => string

/**
 * Sets the status of these topics, and tells the user the outcome, with Undo. One topic that fails does not stop the
 * others. Returns the changed paths.
 */
export async function setTopicsStatus(
  root: string,
  topics: readonly Topic[],
  status: TopicStatus,
  messageForOne: StatusMessage = (values) => i18n.t('topics:home.statusChangedOne', values),
): Promise<string[]> {
  const targets = topics.filter((topic) => topic.status !== status)
  const { before, failures } = await writeStatuses(root, new Map(targets.map(({ rel }) => [rel, status])))
  const [first] = targets
  if (first && before.size > 0) {
    const label = TOPIC_STATUS_LABELS[status]
    showUndoNotice({
      message:
        targets.length === 1
          ? messageForOne({ title: shortened(first.title, NOTICE_TITLE_LENGTH.medium), status: label })
          : i18n.t('topics:home.statusChangedMany', { status: label }),
      undo: () => restoreStatuses(root, before),
      failureText: i18n.t('topics:undoFailed'),
    })
  }
  const [failure] = failures
  if (failure && before.size > 0) toast.error(i18n.t('topics:home.statusPartialFailed'))
  else if (failure) toast.error(errorMessageOr(failure.error, i18n.t('topics:home.statusFailed')))
  return [...before.keys()]
}

async function writeStatuses(root: string, statuses: ReadonlyMap<string, TopicStatus>) {
  const before = new Map<string, TopicStatus>()
  const failures: Array<{ rel: string; error: unknown }> = []
  const rels = [...statuses.keys()]
  // Each topic gets a commit of its own, but the user does not wait for the last.
  const lastRel = rels.at(-1)
  for (const [rel, status] of statuses) {
    try {
      const setStatus = (text: string) => setQuestionStatus(text, status)
      const change = await changePageForUser(root, rel, setStatus, { commit: rel !== lastRel })
      before.set(rel, readPageMeta(change.before).status)
    } catch (error) {
      failures.push({ rel, error })
    }
  }
  if (rels.length > 0) await refreshChangedPages(root, rels)
  if (lastRel !== undefined && before.has(lastRel)) commitInBackground(root, lastRel)
  return { before, failures }
}

async function restoreStatuses(root: string, statuses: ReadonlyMap<string, TopicStatus>): Promise<void> {
  const [failure] = (await writeStatuses(root, statuses)).failures
  if (!failure) return
  const isGone = (await readFileIfPresent(root, failure.rel)) === null
  throw isGone ? new Error(i18n.t('topics:undoFailed')) : failure.error
}

/** Returns why the topic at `rel` cannot have this trimmed title, in words for the user; null when it can. */
export function validateTopicTitle(title: string, rel: string): string | null {
  if (title === '') return i18n.t('topics:errors.titleEmpty')
  return topicNameTaken(useWikiIndexStore.getState().index, title, rel) ?? topicTitleObjection(title)
}

/**
 * Renames the topic and returns its new path. Throws a message for the user. Links, to-dos, tabs, pins and the recent
 * list follow.
 */
export async function renameTopicPage(
  root: string,
  rel: string,
  title: string,
  onSkipped?: (rel: string) => void,
): Promise<string> {
  const newRel = await renameTopic(root, rel, title, onSkipped)
  useTopicPinsStore.getState().renameRel(root, rel, newRel)
  renameRecentEntry(root, rel, { kind: 'wiki', key: newRel })
  return newRel
}

interface Deletion extends DeletedTopic {
  rel: string
  /** The topic's place among the pins before any topic was deleted, or -1. */
  pinnedAt: number
}

/**
 * Deletes the topics with the pages filed under them, and stops at the first that fails. Tells the user the outcome,
 * with Undo for those that went. Returns their paths. `messageForOne` gets the title shortened.
 */
export async function deleteTopics(
  root: string,
  rels: readonly string[],
  messageForOne = (values: { title: string }): string => i18n.t('topics:home.deletedOne', values),
): Promise<string[]> {
  const { pins } = useTopicPinsStore.getState()
  const deletions: Deletion[] = []
  try {
    for (const rel of rels) {
      deletions.push({ ...(await deleteTopicPage(root, rel)), rel, pinnedAt: pins[root]?.indexOf(rel) ?? -1 })
    }
  } catch (error) {
    toast.error(errorMessageOr(error, i18n.t('topics:home.deleteFailed')))
  }
  await refreshWikiTreeAndIndex()

  const [first] = deletions
  if (!first) return []
  const message =
    deletions.length === 1
      ? messageForOne({ title: shortened(titleOfRel(first.rel), NOTICE_TITLE_LENGTH.medium) })
      : i18n.t('topics:home.deletedMany', { count: deletions.length })
  if (deletions.some(({ backups }) => backups === null)) toast.success(message)
  else {
    const undo = () => restoreTopics(root, deletions)
    showUndoNotice({ message, undo, failureText: i18n.t('topics:home.restoreFailed'), holdsDeletedText: true })
  }
  return deletions.map(({ rel }) => rel)
}

/** Deletes the topic with its pin and the pages filed under it. Throws a message for the user; the caller refreshes. */
export async function deleteTopicPage(root: string, rel: string, keepPages?: KeepPages): Promise<DeletedTopic> {
  const pages = [rel, ...exclusiveTopicOutputs(useWikiIndexStore.getState().index, rel).map((page) => page.rel)]
  if (!(await saveOpenPages(root, pages))) throw new Error(i18n.t('page:topic.saveFailedBeforeDelete'))
  const deleted = await deleteTopicFiles(root, rel, keepPages)
  useTopicPinsStore.getState().removeRel(root, rel)
  return deleted
}

/** Restores deleted topics, as many as it can before it throws: the backups exist nowhere else. */
async function restoreTopics(root: string, deletions: readonly Deletion[]): Promise<void> {
  const failures: unknown[] = []
  // The last deletion is undone first, since each intro line was stored with its place in the file at the time of its
  // own deletion.
  for (const { backups, intros } of deletions.toReversed()) {
    await restoreTopicFiles(root, backups ?? [], intros).catch((error) => failures.push(error))
  }
  const { pin, move } = useTopicPinsStore.getState()
  for (const { rel, pinnedAt } of deletions.toSorted((a, b) => a.pinnedAt - b.pinnedAt)) {
    if (pinnedAt < 0) continue
    pin(root, rel)
    move(root, rel, pinnedAt)
  }
  await refreshWikiTreeAndIndex()
  if (failures.length > 0) throw failures[0]
}
