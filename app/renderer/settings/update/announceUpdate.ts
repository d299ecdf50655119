// Announces a newer version in a notice, whose button opens the dialog.

import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import type { UpdateInfo } from '../../platform/index.ts'
import { ACTION_NOTICE_MS } from '../../widgets/noticeTimes.ts'
import { useUpdateStore } from './useUpdateStore.ts'

export function announceUpdate(update: UpdateInfo): void {
  const { showUpdate, setDialogOpen } = useUpdateStore.getState()
  showUpdate(update)
  toast(i18n.t('app:update.toast', { version: update.version }), {
    duration: ACTION_NOTICE_MS,
    action: { label: i18n.t('app:update.view'), onClick: () => setDialogOpen(true) },
  })
}
