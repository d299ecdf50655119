// Translates the selection, for the buttons "Translate" and "Retry" of every reader.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { translateSelection } from '../../library/translations.ts'
import { type TranslationBubbleState, useTranslationStore } from '../../library/useTranslationStore.ts'
import { quotedText } from './quotedText.ts'

const ERROR_LENGTH = 80

type Outcome = Pick<TranslationBubbleState, 'result'> | Pick<TranslationBubbleState, 'error'>

/** Opens the bubble for the selection and fills it. Without a key, it shows `missingKeyMessage`. */
export async function translateInBubble(missingKeyMessage: string): Promise<void> {
  const { bubble, setBubble } = useTranslationStore.getState()
  const { selectedText, contextSentence } = bubble
  setBubble({ showActionBar: false, visible: true, loading: true, error: null })
  const outcome = await translate(quotedText(bubble), contextSentence, missingKeyMessage)
  // The bubble may be closed by now, or belong to another selection.
  const current = useTranslationStore.getState().bubble
  if (current.loading && current.selectedText === selectedText) setBubble({ ...outcome, loading: false })
}

async function translate(text: string, context: string, missingKeyMessage: string): Promise<Outcome> {
  try {
    // The key ring may have been locked when the source was opened.
    if (!useTranslationStore.getState().apiKey) await useTranslationStore.getState().loadApiKey()
  } catch (error) {
    return { error: messageOf(error) }
  }
  const { apiKey } = useTranslationStore.getState()
  if (!apiKey) return { error: missingKeyMessage }
  return translateSelection(text, context, apiKey).then(
    (result) => ({ result }),
    (error: unknown) => ({
      error: messageOf(error)
        .replace(/^Error: /, '')
        .slice(0, ERROR_LENGTH),
    }),
  )
}
