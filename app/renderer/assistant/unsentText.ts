// Keeps what the user has written to the assistant, and no chat's file holds yet, for the composer after a restart. It
// is stored in the database: when the application is killed, the page's own storage may lack the last minutes.

import { readSetting, saveSetting } from '../db/settings.ts'
import { finishBeforeEnding } from '../platform/ending.ts'
import { readStored } from '../platform/pageStorage.ts'
import { joined } from './messages.ts'
import { useAgentStore } from './useAgentStore.ts'

const SETTING = 'agent_unsent_text'
/** The page's storage held the text in earlier versions. */
const FORMER_KEY = 'velto.agent.unsentText'
const SAVE_DELAY_MS = 500

/** If the stored text cannot be read, nothing is stored either, so that the text is still there at the next start. */
export async function keepUnsentText(): Promise<void> {
  let stored: string | null = await readSetting(SETTING)
  const restored = stored ?? readStored(FORMER_KEY)
  let timer: ReturnType<typeof setTimeout> | undefined

  async function save(): Promise<void> {
    clearTimeout(timer)
    timer = undefined
    const { pendingText, outgoing, ownAnswers, draftText } = useAgentStore.getState()
    const text = joined(pendingText, ...outgoing.map(({ text }) => text), ownAnswers, draftText)
    if (text === stored) return
    stored = text
    try {
      await saveSetting(SETTING, text)
    } catch (error) {
      stored = null // the next change tries again
      console.warn('[agent] could not store the unsent text:', error)
    }
  }

  finishBeforeEnding(save)
  useAgentStore.subscribe(() => {
    timer ??= setTimeout(save, SAVE_DELAY_MS)
  })
  // The user may have begun to type meanwhile.
  useAgentStore.setState(({ draftText }) => ({ draftText: joined(restored, draftText) }))
}
