// The newer version that was found, and whether its dialog is open.

import { create } from 'zustand'
import type { UpdateInfo } from '../../platform/index.ts'

interface UpdateState {
  update: UpdateInfo | null
  dialogOpen: boolean
  /** True when the user has put the update off. It is not announced again until the next start. */
  postponed: boolean
  setDialogOpen(open: boolean): void
  showUpdate(update: UpdateInfo, open?: boolean): void
  postpone(): void
}

export const useUpdateStore = create<UpdateState>()((set) => ({
  update: null,
  dialogOpen: false,
  postponed: false,
  setDialogOpen: (dialogOpen) => set({ dialogOpen }),
  showUpdate: (update, open = false) => set(open ? { update, dialogOpen: true } : { update }),
  postpone: () => set({ postponed: true }),
}))
