// The library's reading settings, beside a feed item.

import { i18n } from '../../i18n/index.ts'
import { SAVED_KEY_SHOW_MS, useKeyDrafts } from '../../reader/controller/useKeyDrafts.ts'
import { ReaderSettingsPanel } from '../../reader/settings/ReaderSettingsPanel.tsx'
import { ReaderSettingsSheet } from '../../reader/settings/ReaderSettingsSheet.tsx'
import { useReaderSettings } from '../../reader/settings/useReaderSettings.ts'
import { Sheet } from '../../ui/index.ts'

/**
 * The caller owns the open state. Closing the sheet and finishing in the settings both go through
 * onOpenChange, so the caller must set its state there, or the sheet stays as it is.
 */
export function ReaderSettingsDialog({ open, onOpenChange }: { open: boolean; onOpenChange(open: boolean): void }) {
  return (
    <Sheet open={open} onOpenChange={(isOpen) => onOpenChange(isOpen)}>
      <ReaderSettingsSheet>
        <Settings onDone={() => onOpenChange(false)} />
      </ReaderSettingsSheet>
    </Sheet>
  )
}

/** The settings are mounted at each opening, so that the keys are read again. */
function Settings({ onDone }: { onDone(): void }) {
  const { settings, setFontFamily, setFontSize } = useReaderSettings()
  const keys = useKeyDrafts('feed', i18n.t('settings:keychainSaveFailed'))
  return (
    <ReaderSettingsPanel
      {...settings}
      apiKeyDraft={keys.apiKeyDraft}
      proxyTokenDraft={keys.proxyTokenDraft}
      areKeysUnreadable={keys.areKeysUnreadable}
      onFontFamily={setFontFamily}
      onFontSize={setFontSize}
      onApiKeyDraft={keys.setApiKeyDraft}
      onProxyTokenDraft={keys.setProxyTokenDraft}
      onSaveApiKey={async () => {
        // The order matters: the sheet closes only after the key has been saved, and then stays
        // for SAVED_KEY_SHOW_MS so that the result can be seen. If the save rejects, the timer is
        // never set and the sheet stays open. Saving the proxy token sets no such timer here.
        await keys.saveApiKey()
        setTimeout(onDone, SAVED_KEY_SHOW_MS)
      }}
      onSaveProxyToken={keys.handleSaveProxyToken}
    />
  )
}
