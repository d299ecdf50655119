// The reader's font as it stands; every open reader follows it.

import { create } from 'zustand'
import {
  DEFAULT_READER_SETTINGS,
  getReaderSettings,
  type ReaderSettings,
  saveReaderSettings,
} from './readerSettings.ts'

export interface ReaderSettingsStore {
  reader: ReaderSettings
  /** Whether `reader` is the user's choice, rather than not read yet. */
  loaded: boolean
  load(): Promise<void>
  /** Shows at once. Fails where it could not be saved, and goes on showing. */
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
