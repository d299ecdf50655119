// The font of the readers. Every open reader follows it.

import { create } from 'zustand'
import {
  DEFAULT_READER_SETTINGS,
  getReaderSettings,
  type ReaderSettings,
  saveReaderSettings,
} from './readerSettings.ts'

export interface ReaderSettingsStore {
  reader: ReaderSettings
  /** Whether `reader` has been read from the database. */
  loaded: boolean
  load(): Promise<void>
  /** Shows the change at once. Rejects when it cannot be saved, and keeps showing it. */
  update(patch: Partial<ReaderSettings>): Promise<void>
}

export const useReaderSettingsStore = create<ReaderSettingsStore>()((set, get) => ({
  reader: { ...DEFAULT_READER_SETTINGS },
  loaded: false,

  async load() {
    set({ reader: await getReaderSettings(), loaded: true })
  },
  async update(patch) {
    set({ reader: { ...get().reader, ...patch } })
    await saveReaderSettings(patch)
  },
}))
