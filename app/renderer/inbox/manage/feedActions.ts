// What the buttons of the table of feeds and of the directory do. Each ends in a notice and never rejects; its Undo
// restores what was recorded before it ran. When the store returns a failure, it has told the user already.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import type { Feed, FeedFolder, FeedImportEntry, FeedPatch } from '../../feeds/feed.ts'
import { toastWriteFailure } from '../../feeds/store/loadedList.ts'
import { UNSUBSCRIBE_UNDO_MS, useInboxStore } from '../../feeds/useInboxStore.ts'
import { i18n } from '../../i18n/index.ts'
import { showUndoNotice } from '../../widgets/undoNotice.ts'
import { folderName } from '../feedsMode.ts'
import { undoMarkSeen } from '../stream/itemActions.ts'

type Entries = ReadonlyArray<Pick<FeedImportEntry, 'title' | 'url'>>

/** Each of these texts has a second version, whose key ends in "WithReason". */
type FailureKey =
  `actions.${'createFolder' | 'rename' | 'follow'}Failed` | 'addSource.importFailed' | 'discover.exportFailed'

const inbox = useInboxStore.getState

export async function moveFeedsToFolder(feedIds: readonly string[], folderId: string | null): Promise<void> {
  if (feedIds.length === 0) return
  const before = snapshotFeedField(feedIds, 'folderId')
  if (!(await inbox().setFeedsFolder(feedIds, folderId))) return
  showUndoNotice({
    message: i18n.t('feeds:actions.moved', { name: folderName(folderId, inbox().folders) }),
    undo: () => restoreFeedFolders(before),
  })
}

export async function createFolderAndMove(feedIds: readonly string[], name: string): Promise<void> {
  if (feedIds.length === 0) return
  const before = snapshotFeedField(feedIds, 'folderId')
  const folder = await createFolder(name)
  if (!folder) return
  if (!(await inbox().setFeedsFolder(feedIds, folder.id))) return discardFolder(folder)
  showUndoNotice({
    message: i18n.t('feeds:actions.createdAndMoved', { name: folder.name }),
    async undo() {
      await restoreFeedFolders(before)
      await inbox().deleteFolder(folder.id)
    },
  })
}

/** Shows a notice only when the change fails; the row then keeps showing the stored value. */
export function changeFeed(feedId: string, patch: FeedPatch): Promise<void> {
  return inbox().updateFeed(feedId, patch).catch(toastWriteFailure)
}

export async function renameFeedFolder(folderId: string, name: string): Promise<void> {
  try {
    await inbox().renameFolder(folderId, name)
  } catch (error) {
    toastFailure('actions.renameFailed', error)
  }
}

/** Resumes the feeds when all are paused, and pauses them otherwise. */
export async function toggleFeedsPaused(feedIds: readonly string[]): Promise<void> {
  if (feedIds.length === 0) return
  const before = snapshotFeedField(feedIds, 'enabled')
  const areAllPaused = !before.has(true)
  if (!(await inbox().setFeedsEnabled(feedIds, areAllPaused))) return
  showUndoNotice({
    message: i18n.t(areAllPaused ? 'feeds:actions.resumed' : 'feeds:actions.paused'),
    async undo() {
      for (const [enabled, ids] of before) await inbox().setFeedsEnabled(ids, enabled)
    },
  })
}

export async function markFeedsSeenWithUndo(feedIds: readonly string[]): Promise<void> {
  if (feedIds.length === 0) return
  const itemIds = await inbox().markFeedsSeen(feedIds)
  if (!itemIds) return
  const message = i18n.t('feeds:actions.markedSeen')
  if (itemIds.length === 0) toast.success(message)
  else showUndoNotice({ message, undo: () => undoMarkSeen(itemIds) })
}

export function unsubscribeWithUndo(feeds: readonly Feed[]): void {
  const [first] = feeds
  if (!first) return
  // A notice under the pointer outlasts its duration, and would offer an Undo that can do nothing.
  const undo = inbox().unsubscribeFeeds(
    feeds.map(({ id }) => id),
    () => toast.dismiss(noticeId),
  )
  const message =
    feeds.length === 1
      ? i18n.t('feeds:actions.unsubscribedOne', { title: first.title })
      : i18n.t('feeds:actions.unsubscribedMany', { count: feeds.length })
  const noticeId = showUndoNotice({ message, undo, durationMs: UNSUBSCRIBE_UNDO_MS })
}

export async function followIntoFolder(entries: Entries, folderId: string | null): Promise<void> {
  if (entries.length === 0) return
  const feedIds = await followDirectoryEntries(entries, folderId)
  if (feedIds.length === 0) return
  showUndoNotice({
    message: followedToastText(feedIds, entries, folderName(folderId, inbox().folders)),
    undo: () => inbox().deleteFeeds(feedIds),
  })
}

export async function followIntoNewFolder(entries: Entries, name: string): Promise<void> {
  if (entries.length === 0) return
  const folder = await createFolder(name)
  if (!folder) return
  const feedIds = await followDirectoryEntries(entries, folder.id)
  if (feedIds.length === 0) return discardFolder(folder)
  showUndoNotice({
    message: followedToastText(feedIds, entries, folder.name),
    async undo() {
      await inbox().deleteFeeds(feedIds)
      await inbox().deleteFolder(folder.id)
    },
  })
}

export function toastFailure(key: FailureKey, error: unknown): void {
  const reason = errorMessageOr(error, '')
  toast.error(reason ? i18n.t(`feeds:${key}WithReason`, { reason }) : i18n.t(`feeds:${key}`))
}

/** Groups the feeds by their current value of the field, so that an Undo writes once for each value. */
function snapshotFeedField<Field extends keyof Feed>(feedIds: readonly string[], field: Field) {
  const feeds = inbox().feeds.filter(({ id }) => feedIds.includes(id))
  const groups = Map.groupBy(feeds, (feed) => feed[field])
  return new Map([...groups].map(([value, group]) => [value, group.map(({ id }) => id)]))
}

async function restoreFeedFolders(snapshot: ReadonlyMap<string | null, readonly string[]>): Promise<void> {
  for (const [folderId, feedIds] of snapshot) await inbox().setFeedsFolder(feedIds, folderId)
}

async function createFolder(name: string): Promise<FeedFolder | null> {
  try {
    return await inbox().createFolder(name)
  } catch (error) {
    toastFailure('actions.createFolderFailed', error)
    return null
  }
}

async function discardFolder({ id }: FeedFolder): Promise<void> {
  try {
    await inbox().deleteFolder(id)
  } catch {
    // The user has been told what went wrong first, and an empty folder does no harm.
  }
}

/** Returns the ids of the added feeds. When there are none, the user has been told why. */
async function followDirectoryEntries(entries: Entries, folderId: string | null): Promise<string[]> {
  try {
    const feedIds = await inbox().followDirectoryFeeds(entries, folderId)
    if (feedIds.length === 0) toast(i18n.t('feeds:addSource.allSubscribed'))
    return feedIds
  } catch (error) {
    toastFailure('actions.followFailed', error)
    return []
  }
}

function followedToastText(feedIds: readonly string[], entries: Entries, name: string): string {
  if (feedIds.length > 1) return i18n.t('feeds:actions.followedMany', { count: feedIds.length, name })
  const followed = inbox().feeds.find(({ id }) => id === feedIds[0]) ?? entries[0]
  return i18n.t('feeds:actions.followedOne', { title: followed?.title ?? '', name })
}
