// The reading settings of one open source.

import { Sheet } from '../../ui/index.ts'
import type { SettingsPanelState } from '../types.ts'
import { ReaderSettingsPanel } from './ReaderSettingsPanel.tsx'
import { ReaderSettingsSheet } from './ReaderSettingsSheet.tsx'

/**
 * Holds no state of its own: the open flag, the values and the key drafts come from the view
 * model, and each change goes back through its handlers. When the sheet asks to close, it does so
 * only once settingsOpen has changed. The arrow function passes on the flag alone.
 */
export function ReaderSettingsDrawer({ vm }: { vm: SettingsPanelState }) {
  return (
    <Sheet open={vm.settingsOpen} onOpenChange={(open) => vm.setSettingsOpen(open)}>
      <ReaderSettingsSheet>
        <ReaderSettingsPanel
          fontFamily={vm.fontFamily}
          fontSize={vm.fontSize}
          apiKeyDraft={vm.apiKeyDraft}
          proxyTokenDraft={vm.proxyTokenDraft}
          areKeysUnreadable={vm.areKeysUnreadable}
          onFontFamily={vm.handleFontFamily}
          onFontSize={vm.handleFontSize}
          onApiKeyDraft={vm.setApiKeyDraft}
          onProxyTokenDraft={vm.setProxyTokenDraft}
          onSaveApiKey={vm.handleSaveApiKey}
          onSaveProxyToken={vm.handleSaveProxyToken}
        />
      </ReaderSettingsSheet>
    </Sheet>
  )
}
