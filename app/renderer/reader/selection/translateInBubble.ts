// Translates the selection, for the buttons "Translate" and "Retry" of every reader.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { translateSelection } from '../../library/translations.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'

const ERROR_LENGTH = 80

/** Opens the bubble for the selection and fills it. Without a key, it shows `missingKeyMessage`. */
export async function translateInBubble(missingKeyMessage: string): Promise<void> {
  const { apiKey, bubble, setBubble } = useTranslationStore.getState()
  const { selectedText, contextSentence } = bubble
  const isMissing = !apiKey
  setBubble({ showActionBar: false, visible: true, loading: !isMissing, error: isMissing ? missingKeyMessage : null })
  if (isMissing) return

  const outcome = await translateSelection(selectedText, contextSentence, apiKey).then(
    (result) => ({ result }),
    (error: unknown) => ({
      error: messageOf(error)
        .replace(/^Error: /, '')
        .slice(0, ERROR_LENGTH),
    }),
  )
  // By now the bubble may be closed, or belong to another selection.
  const current = useTranslationStore.getState().bubble
  if (current.loading && current.selectedText === selectedText) setBubble({ ...outcome, loading: false })
}
