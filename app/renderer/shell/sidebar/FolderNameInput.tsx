// A folder's name, edited in the place of its row.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { toast } from 'sonner'
import type { FeedFolder } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { RenameField } from '../../ui/index.ts'

export function FolderNameInput({ folder, onDone }: { folder: FeedFolder; onDone: () => void }) {
  const { t } = useTranslation('sidebar')

  // Handles its own failure, because the caller does not wait for it: without the catch, a refused
  // name would end as an unhandled rejection and the user would see no notice.
  async function rename(name: string) {
    try {
      await useInboxStore.getState().renameFolder(folder.id, name)
    } catch (error) {
      toast.error(t('renameFolderFailed', { error: messageOf(error) }))
    }
  }

  return (
    <div className="pr-4 pl-12.25">
      <RenameField
        label={t('folderName')}
        value={folder.name}
        onDone={(name) => {
          // Null means there is nothing to store. The renaming is not awaited, so onDone runs
          // before the store has answered.
          if (name !== null) void rename(name)
          onDone()
        }}
        className="text-small"
      />
    </div>
  )
}
