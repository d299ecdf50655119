// Keeps a text that the user has begun and not yet sent or saved. It is stored in the database: when the application is
// killed, the page's own storage may lack the last minutes.

import { finishBeforeEnding } from '../platform/ending.ts'
import { readStored } from '../platform/pageStorage.ts'
import { readSetting, saveSetting } from './settings.ts'

const SAVE_DELAY_MS = 500

interface BegunText {
  setting: string
  /** The page's storage held the text under this key in earlier versions. */
  formerKey: string
  read(): string
  /** Takes the text of the last run. The user may have begun to type meanwhile. */
  restore(text: string): void
  subscribe(listener: () => void): unknown
}

/** If the stored text cannot be read, nothing is stored either, so that the text is still there at the next start. */
export async function keepBegunText({ setting, formerKey, read, restore, subscribe }: BegunText): Promise<void> {
  let stored: string | null = await readSetting(setting)
  let timer: ReturnType<typeof setTimeout> | undefined

  async function save(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    const text = read()
    if (text === stored) return
    stored = text
    try {
      await saveSetting(setting, text)
    } catch (error) {
      stored = null // the next change tries again
      console.warn(`[settings] could not store ${setting}:`, error)
    }
  }

  finishBeforeEnding(save)
  subscribe(() => {
    timer ??= setTimeout(save, SAVE_DELAY_MS)
  })
  restore(stored ?? readStored(formerKey) ?? '')
  void save() // what was typed before `subscribe`
}
