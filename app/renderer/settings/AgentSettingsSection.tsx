// The setting that allows the assistant to run commands on this computer.

import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { readAllowBash, saveAllowBash } from '../assistant/allowBash.ts'
import { useTranslation } from '../i18n/index.ts'
import { SwitchField } from '../ui/index.ts'
import { SettingsSection } from './SettingsSection.tsx'

/**
 * The switch shows a stored permission and writes it back at each flip. A flip shows at once and
 * is saved afterwards; when saving fails, the stored value is read again and takes its place.
 */
export function AgentSettingsSection() {
  const { t } = useTranslation(['agent', 'common'])
  /** Null until the setting has been read. */
  const [isAllowed, setIsAllowed] = useState<boolean | null>(null)

  useEffect(() => {
    // A flip made before the read resolves wins: with `chosen` false and `stored` true the switch
    // stays off. `??` is needed because false is a choice here too.
    void readAllowBash().then((stored) => setIsAllowed((chosen) => chosen ?? stored))
  }, [])

  async function allow(on: boolean): Promise<void> {
    setIsAllowed(on)
    try {
      await saveAllowBash(on)
    } catch (error) {
      console.error('[AgentSettingsSection] save failed:', error)
      toast.error(t('common:saveFailedSeeConsole'))
      setIsAllowed(await readAllowBash())
    }
  }

  return (
    <SettingsSection title={t('settingsTitle')}>
      <SwitchField
        className="mt-1.5"
        label={t('allowBash')}
        description={t('allowBashDesc')}
        checked={isAllowed ?? false}
        onCheckedChange={allow}
      />
    </SettingsSection>
  )
}
