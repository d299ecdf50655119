// The folders of the feeds, each with its own menu, and last an entry for the feeds without a folder.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { CheckCheck, Pencil, Trash2 } from 'lucide-react'
import { flushSync } from 'react-dom'
import { toast } from 'sonner'
import type { FeedFolder } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuLabel,
  ContextMenuSeparator,
  ContextMenuTrigger,
  NewDot,
  SidebarEntry,
} from '../../ui/index.ts'
import { hasUnfiledFeeds } from './currentEntry.ts'
import { FolderNameInput } from './FolderNameInput.tsx'
import { PAGE_PANEL_ID } from './props.ts'

interface FeedFoldersProps {
  /** Null for the feeds without a folder, undefined when no folder is shown. */
  currentId: string | null | undefined
  /** The folders with items that were not seen yet. */
  unseen: ReadonlySet<string | null>
  /**
   * The folder whose row is replaced by a name field, or null. The parent holds it, so that it can
   * start the naming of a folder it has just created.
   */
  renamedId: string | null
  /**
   * An id starts the renaming, and null ends it.
   */
  onRename: (id: string | null) => void
  onOpenFolder: (id: string | null) => void
}

export function FeedFolders({ currentId, unseen, renamedId, onRename, onOpenFolder }: FeedFoldersProps) {
  const { t } = useTranslation('sidebar')
  const folders = useInboxStore((inbox) => inbox.folders)
  // Selecting the answer instead of the feeds avoids a render for changes to feeds that leave it
  // the same.
  const hasUnfiled = useInboxStore(({ feeds }) => hasUnfiledFeeds(feeds, folders))

  function endRename() {
    // After Enter or Escape the field still has the focus, which then moves to the row's button.
    const row = document.activeElement?.closest('li')
    // The row has its button again only after React has rendered it, so the update must be
    // complete before the next line looks for it. The list item is keyed by the folder's id and
    // stays the same element.
    flushSync(() => onRename(null))
    // If the focus was outside a list item, there is no row and the focus is left alone.
    row?.querySelector('button')?.focus()
  }

  // Builds the rows of the folders and the row without a folder, whose id is null. An undefined
  // `currentId` equals neither, so no row is marked.
  const entry = (id: string | null, name: string) => (
    <SidebarEntry
      level={2}
      label={name}
      current={id === currentId}
      controls={PAGE_PANEL_ID}
      onOpen={() => onOpenFolder(id)}
      trailing={unseen.has(id) && <NewDot className="mr-0.75" label={t('folderHasUnseen', { name })} />}
    />
  )
  return (
    <ul>
      {folders.map((folder) => (
        <li key={folder.id}>
          {folder.id === renamedId ? (
            <FolderNameInput folder={folder} onDone={endRename} />
          ) : (
            <ContextMenu>
              <ContextMenuTrigger render={entry(folder.id, folder.name)} />
              <FolderMenu folder={folder} hasUnseen={unseen.has(folder.id)} onRename={() => onRename(folder.id)} />
            </ContextMenu>
          )}
        </li>
      ))}
      {hasUnfiled && <li>{entry(null, t('uncategorized'))}</li>}
    </ul>
  )
}

function FolderMenu({ folder, hasUnseen, onRename }: { folder: FeedFolder; hasUnseen: boolean; onRename: () => void }) {
  const { t } = useTranslation(['sidebar', 'feeds'])
  // Reads the actions once without subscribing, so changes in the store do not render the menu
  // again.
  const { deleteFolder, markFolderSeen } = useInboxStore.getState()

  async function markAllSeen() {
    try {
      await markFolderSeen(folder.id)
    } catch (error) {
      // The menu does not wait for the promise, so a failure has to be caught and shown here.
      toast.error(t('feeds:errors.writeFailedWithReason', { reason: messageOf(error) }))
    }
  }

  async function remove() {
    try {
      await deleteFolder(folder.id)
      // The name comes from the props this function was created with, so it is still at hand once
      // the folder is deleted.
      toast.success(t('folderDeleted', { name: folder.name }))
    } catch (error) {
      toast.error(t('deleteFolderFailed', { error: messageOf(error) }))
    }
  }

  return (
    <ContextMenuContent>
      <ContextMenuItem onClick={onRename}>
        <Pencil />
        {t('rename')}
      </ContextMenuItem>
      <ContextMenuItem disabled={!hasUnseen} onClick={markAllSeen}>
        <CheckCheck />
        {t('markAllSeen')}
      </ContextMenuItem>
      <ContextMenuSeparator />
      <ContextMenuItem variant="destructive" onClick={remove}>
        <Trash2 />
        {t('deleteFolder')}
      </ContextMenuItem>
      <ContextMenuLabel>{t('deleteFolderHint')}</ContextMenuLabel>
    </ContextMenuContent>
  )
}
