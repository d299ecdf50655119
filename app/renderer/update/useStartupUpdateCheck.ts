// Tells of a newer version once the window has settled. Nobody is interrupted: a notice leads to the dialog.

import { useEffect } from 'react'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { findAvailableUpdate, UPDATE_CHECK_DELAY_MS } from './updateService.ts'
import { useUpdateStore } from './useUpdateStore.ts'

const NOTICE_MS = 10_000

export function useStartupUpdateCheck(): void {
  useEffect(() => {
    const timer = setTimeout(announceUpdate, UPDATE_CHECK_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])
}

async function announceUpdate(): Promise<void> {
  const update = await findAvailableUpdate()
  const { postponed, showUpdate, setDialogOpen } = useUpdateStore.getState()
  if (!update || postponed) return
  showUpdate(update)
  toast(i18n.t('app:update.toast', { version: update.version }), {
    duration: NOTICE_MS,
    action: { label: i18n.t('app:update.view'), onClick: () => setDialogOpen(true) },
  })
}
