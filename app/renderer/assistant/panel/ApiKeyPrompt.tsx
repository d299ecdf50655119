// Asks for the chat model's key inside the chat, when it is missing or was refused. The chat then goes on.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { KeyRound } from 'lucide-react'
import { type SubmitEvent, useId, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { useTranslationStore } from '../../library/useTranslationStore.ts'
import { IS_MAC, openUrl } from '../../platform/index.ts'
import { serviceAddress } from '../../platform/services.ts'
import { Button, Input } from '../../ui/index.ts'
import { retryAfterKey } from '../conversation.ts'
import { focusComposer } from '../useAgentStore.ts'

/**
 * The `invalid` flag changes nothing but the heading: a missing key and a refused one go through
 * the same form and the same save.
 */
export function ApiKeyPrompt({ invalid }: { invalid: boolean }) {
  const { t } = useTranslation('agent')
  const id = useId()
  const [key, setKey] = useState('')
  const [isSaving, setIsSaving] = useState(false)
  const [error, setError] = useState<string | null>(null)

  // Saves the trimmed key first and only then lets the chat go on. If the save is rejected, the
  // focus move and the retry are both skipped, and the typed key stays in the field beside the
  // error.
  async function save(event: SubmitEvent): Promise<void> {
    event.preventDefault()
    // Without this check, a second submit during a slow save would store the key and retry twice.
    // A key of nothing but spaces counts as empty.
    if (isSaving || key.trim() === '') return
    setIsSaving(true)
    setError(null)
    try {
      // The key is saved through this store, as the settings do, so that translation in the readers uses the new key
      // too.
      await useTranslationStore.getState().setApiKey(key.trim())
      // The focus moves before the retry is awaited, so the user can already type while the retry
      // runs.
      focusComposer()
      await retryAfterKey()
    } catch (failure) {
      // A failed save and a failed retry both end here and share the one error line.
      setError(messageOf(failure))
    } finally {
      setIsSaving(false)
    }
  }

  // A failure to open the page appears in the same error line, and so also marks the key field as
  // invalid.
  function openConsole(): void {
    openUrl(serviceAddress('deepseekConsole')).catch((failure) => setError(messageOf(failure)))
  }

  return (
    <form aria-labelledby={id} onSubmit={save} className="rounded-menu border border-line-2 p-3">
      <p id={id} className="flex gap-2 text-pretty font-semibold">
        <KeyRound className="mt-0.75 text-ink-3" />
        {t(invalid ? 'keyInvalid' : 'keyTitle')}
      </p>
      <p className="mt-1 text-ink-3 text-small leading-5">
        {t(IS_MAC ? 'keyDesc' : 'keyDescNoMac')}{' '}
        <Button variant="link" size="sm" className="h-5" onClick={openConsole}>
          {t('keyApply')}
        </Button>
      </p>
      <div className="mt-2.5 flex gap-2">
        <Input
          type="password"
          aria-label="DeepSeek API Key"
          aria-invalid={error !== null || undefined}
          placeholder="sk-…"
          autoComplete="off"
          value={key}
          onChange={(event) => setKey(event.target.value)}
        />
        <Button type="submit" busy={isSaving} disabled={key.trim() === ''}>
          {t('keySave')}
        </Button>
      </div>
      {error !== null && (
        <p role="alert" className="wrap-anywhere mt-1.5 text-danger text-small">
          {error}
        </p>
      )}
    </form>
  )
}
