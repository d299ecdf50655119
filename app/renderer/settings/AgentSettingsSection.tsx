// The setting that allows the assistant to run commands on this computer.

import { useEffect, useId, useState } from 'react'
import { toast } from 'sonner'
import { readAllowBash, saveAllowBash } from '../assistant/allowBash.ts'
import { useTranslation } from '../i18n/index.ts'
import { Switch } from '../ui/index.ts'
import { SettingsSection } from './SettingsSection.tsx'

export function AgentSettingsSection() {
  const { t } = useTranslation(['agent', 'common'])
  const id = useId()
  /** Null until the setting has been read. */
  const [isAllowed, setIsAllowed] = useState<boolean | null>(null)

  useEffect(() => {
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
      <div className="mt-1.5 flex items-start justify-between gap-6">
        <div>
          <label htmlFor={id}>{t('allowBash')}</label>
          <p id={`${id}-meaning`} className="text-ink-3 text-small">
            {t('allowBashDesc')}
          </p>
        </div>
        <Switch
          id={id}
          aria-describedby={`${id}-meaning`}
          className="mt-0.5"
          checked={isAllowed ?? false}
          onCheckedChange={allow}
        />
      </div>
    </SettingsSection>
  )
}
