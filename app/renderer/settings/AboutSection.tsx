// The application's version, and a button that looks for a newer one.

import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { getAppVersion } from '../platform/index.ts'
import { Button } from '../ui/index.ts'
import { announceUpdate } from './update/announceUpdate.ts'
import { checkForUpdate } from './update/updateService.ts'
import { useUpdateStore } from './update/useUpdateStore.ts'

export function AboutSection() {
  const { t } = useTranslation('settings')
  const section = useRef<HTMLElement>(null)
  const [version, setVersion] = useState('')
  const [outcome, setOutcome] = useState<'checking' | 'upToDate' | 'checkFailed' | null>(null)

  useEffect(() => {
    getAppVersion().then(setVersion, () => {}) // a dash stands for an unknown version
  }, [])

  async function check(): Promise<void> {
    setOutcome('checking')
    const found = await checkForUpdate()
    if (found.status === 'available') {
      // When the user has closed the settings meanwhile, a notice interrupts less than the dialog.
      if (section.current) useUpdateStore.getState().showUpdate(found.update, true)
      else announceUpdate(found.update)
    }
    setOutcome({ available: null, latest: 'upToDate' as const, error: 'checkFailed' as const }[found.status])
  }

  return (
    <section ref={section} className="flex items-center gap-3 border-line border-t py-4">
      <span>{version ? t('about.version', { version }) : '—'}</span>
      <span role="status" className="flex-1 text-ink-3 text-small">
        {outcome && t(`about.${outcome}`)}
      </span>
      <Button variant="outline" size="sm" busy={outcome === 'checking'} onClick={check}>
        {t('about.checkForUpdates')}
      </Button>
    </section>
  )
}
