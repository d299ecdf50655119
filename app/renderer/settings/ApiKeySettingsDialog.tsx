// The settings dialog: the user's API keys, and the connections to other programs.

import { type FormEvent, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../i18n/index.ts'
import { isAgentAvailable } from '../platform/index.ts'
import {
  Button,
  Dialog,
  DialogBody,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from '../ui/index.ts'
import { AboutSection } from './AboutSection.tsx'
import { AgentSettingsSection } from './AgentSettingsSection.tsx'
import { ApiKeyField } from './ApiKeyField.tsx'
import { ExtensionTokenPanel } from './ExtensionTokenPanel.tsx'
import { KEY_PROVIDERS } from './keyProviders.ts'
import { RelayPairingPanel } from './RelayPairingPanel.tsx'
import { useApiKeys } from './useApiKeys.ts'

/**
 * Shows one row for each key provider and, below them, panels that work without the Save button. A
 * submit passes the changed keys to `useApiKeys`, and the dialog closes once they are stored; a
 * failure leaves it open with a message. Whether a save is running is kept out here, because both
 * the rule for closing and the form depend on it.
 */
export function ApiKeySettingsDialog({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const { t } = useTranslation('settings')
  const [isSaving, setIsSaving] = useState(false)
  return (
    // The dialog cannot be closed while it saves, so that the user sees the outcome.
    <Dialog open={open} onOpenChange={(next) => isSaving || onOpenChange(next)}>
      <DialogContent size="wide" className="@container max-h-[90dvh]">
        <DialogHeader>
          <DialogTitle>{t('apiSettings.title')}</DialogTitle>
          <DialogDescription>{t('apiSettings.description')}</DialogDescription>
        </DialogHeader>
        <SettingsForm isSaving={isSaving} onSaving={setIsSaving} onClose={() => onOpenChange(false)} />
      </DialogContent>
    </Dialog>
  )
}

/** The form is mounted at each opening, so that everything is read again. */
function SettingsForm({
  isSaving,
  onSaving,
  onClose,
}: {
  isSaving: boolean
  onSaving: (isSaving: boolean) => void
  onClose: () => void
}) {
  const { t } = useTranslation(['settings', 'common'])
  const keys = useApiKeys()

  async function save(event: FormEvent): Promise<void> {
    // Otherwise the browser would submit the form itself and load the page anew.
    event.preventDefault()
    // Enter in a field submits the form as well, so a submit during a running save is dropped
    // here.
    if (isSaving) return
    onSaving(true)
    try {
      // When no key was changed, nothing is written and the result is falsy: the dialog then
      // closes without claiming that a key was saved.
      if (await keys.save()) toast.success(t('apiKeySaved'))
      // Goes straight to the owner's `onOpenChange`. The check in the dialog would still refuse,
      // because `isSaving` is true until `finally` has run. After an error this line is skipped,
      // so the typed keys stay for another attempt.
      onClose()
    } catch (error) {
      console.error('[ApiKeySettingsDialog] save failed:', error)
      toast.error(t('common:saveFailedSeeConsole'))
    } finally {
      // Needed after a success too: the flag belongs to the outer component, which outlives the
      // form. If it stayed true, the dialog could not be closed by the user at its next opening.
      onSaving(false)
    }
  }

  return (
    <form onSubmit={save} className="contents">
      <DialogBody className="pr-0">
        {/* The content is as wide as header and footer, whatever room the scroll bar takes. */}
        <div className="w-[100cqw] pt-0.75">
          <div className="flex flex-col gap-5.5 pb-5">
            {KEY_PROVIDERS.map((provider) => (
              <ApiKeyField
                key={provider.id}
                provider={provider}
                field={keys.fieldOf(provider)}
                isLocked={isSaving}
                onType={(text) => keys.type(provider, text)}
              />
            ))}
          </div>
          {isAgentAvailable() && <AgentSettingsSection />}
          <RelayPairingPanel />
          <ExtensionTokenPanel />
          <AboutSection />
        </div>
      </DialogBody>
      <DialogFooter divided>
        <Button variant="outline" disabled={isSaving} onClick={onClose}>
          {t('common:cancel')}
        </Button>
        <Button type="submit" busy={isSaving}>
          {isSaving ? t('common:saving') : t('common:save')}
        </Button>
      </DialogFooter>
    </form>
  )
}
