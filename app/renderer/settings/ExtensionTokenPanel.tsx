// What the browser extension needs to reach the application.

import { messageOf } from '@quillmere/core/messageOf.ts'
import { Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { invoke } from '../platform/index.ts'
import { Button } from '../ui/index.ts'
import { copyTextWithToast } from '../widgets/copyTextWithToast.ts'
import { SettingsSection } from './SettingsSection.tsx'

/**
 * Asks the platform once, when the panel is mounted, for a port and a token, and shows them with a
 * button that copies the token. Until the reply arrives a loading line is shown, and a failure
 * puts its message there instead.
 */
interface ConnectionInfo {
  token: string
  port: number
}

/**
 * Only the first eight characters of the token are displayed, while the button copies all of it.
 */
export function ExtensionTokenPanel() {
  const { t } = useTranslation(['settings', 'common'])
  const [info, setInfo] = useState<ConnectionInfo | null>(null)
  // Null together with a null `info` means that the reply is still awaited.
  const [error, setError] = useState<string | null>(null)

  useEffect(() => {
    invoke('get_extension_import_token')
      .then((text) => setInfo(JSON.parse(text)))
      .catch((failure) => setError(messageOf(failure)))
  }, [])

  return (
    <SettingsSection title={t('extension.heading')}>
      {info ? (
        <div className="mt-2 flex items-center gap-3">
          <span className="font-mono text-small">
            :{info.port} {info.token.slice(0, 8)}……
          </span>
          <Button
            variant="outline"
            size="sm"
            onClick={() => copyTextWithToast(info.token, t('extension.tokenCopied'), t('extension.copyFailed'))}
          >
            <Copy />
            {t('common:copy')}
          </Button>
        </div>
      ) : (
        <p role="status" className="mt-2 text-ink-3 text-small">
          {error === null ? t('extension.loading') : t('extension.unavailable', { error })}
        </p>
      )}
      {info && <p className="mt-2 text-ink-3 text-small">{t('extension.help')}</p>}
    </SettingsSection>
  )
}
