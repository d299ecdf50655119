// Connects an outside assistant: the state of the connection, the pairing code, and the steps to use it.

import type { RelayStatus } from '@quillmere/core/bridge/events.ts'
import { Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../i18n/index.ts'
import { invoke, listen } from '../platform/index.ts'
import { serviceAddress } from '../platform/services.ts'
import { Button, cn } from '../ui/index.ts'
import { copyTextWithToast } from '../widgets/copyTextWithToast.ts'
import { SettingsSection } from './SettingsSection.tsx'
import { usePairingCode } from './usePairingCode.ts'

/** What the user enters in the outside assistant. */
const RELAY_MCP_URL = `${serviceAddress('relay')}/mcp`

/**
 * The class names are written out whole because Tailwind finds them by scanning the source text. A
 * name put together from `state` would get no style.
 */
const DOTS = { connected: 'bg-ok', connecting: 'bg-waiting', disconnected: 'bg-edge' }

/**
 * The status and the code keep their state in components of their own, so a change of the
 * connection does not render the code and the steps again.
 */
export function RelayPairingPanel() {
  const { t } = useTranslation(['settings', 'common'])
  // The code and the address share the message for a failed copy; only the message for success
  // differs.
  const copy = (text: string, copied: string) => copyTextWithToast(text, copied, t('connectClaude.copyFailed'))
  return (
    <SettingsSection title={t('connectClaude.heading')} beside={<Status />}>
      <Code onCopy={(code) => copy(code, t('connectClaude.codeCopied'))} />
      <ol className="mt-2 text-ink-2 leading-6.25">
        <li>{t('connectClaude.step1')}</li>
        <li>
          {t('connectClaude.step2')} <span className="select-text font-mono text-small">{RELAY_MCP_URL}</span>{' '}
          <Button variant="link" className="h-auto" onClick={() => copy(RELAY_MCP_URL, t('connectClaude.urlCopied'))}>
            {t('common:copy')}
          </Button>
        </li>
        <li>{t('connectClaude.step3')}</li>
      </ol>
    </SettingsSection>
  )
}

function Status() {
  const { t } = useTranslation('settings')
  const { state } = useRelayStatus()
  return (
    <span role="status" className="flex items-center gap-1.5 text-ink-3 text-small">
      <span aria-hidden="true" className={cn('size-1.5 rounded-full', DOTS[state])} />
      {t(`connectClaude.status.${state}`)}
    </span>
  )
}

/**
 * Takes the status from two sources, a question asked once and the events that follow, and passes
 * both through `show`. That keeps the news with the later `since`: after an event with 200, a
 * reply with 100 is dropped. Equal values replace what is shown.
 */
function useRelayStatus(): RelayStatus {
  // With `since` at 0, the first real news replaces this starting value.
  const [status, setStatus] = useState<RelayStatus>({ state: 'disconnected', since: 0 })
  useEffect(() => {
    // The reply to `relay_status` may arrive after a newer event.
    const show = (news: RelayStatus) => setStatus((shown) => (news.since >= shown.since ? news : shown))
    // Listening is set up before the status is asked for, so that a change in between is less
    // likely to be missed.
    const listening = listen('relay-status', ({ payload }) => show(payload))
    listening.catch((error) => console.error('[relay] failed to listen for status:', error))
    // A failed question leaves the shown status as it is, and later events can still change it.
    invoke('relay_status').then(show, (error) => console.error('[relay] failed to read status:', error))
    return () => {
      // The function that stops listening exists only once `listen` has resolved. Waiting for it
      // here also covers a panel that is unmounted before that.
      listening.then((stop) => stop()).catch(() => {}) // logged above
    }
  }, [])
  return status
}

/**
 * Shows one of three things: a loading line, a failure with a way to retry, or the code with its
 * buttons.
 */
function Code({ onCopy }: { onCopy: (code: string) => void }) {
  const { t } = useTranslation(['settings', 'common'])
  const { code, isExpired, isLoading, error, request } = usePairingCode()
  // Holds only until the first code has arrived. A later failure keeps the old code, so it does
  // not lead back here.
  if (code === null) {
    return (
      <p role="status" className="mt-2 text-ink-3 text-small">
        {error === null ? (
          t('connectClaude.codeLoading')
        ) : (
          <>
            {t('connectClaude.codeFailed', { error })} ·{' '}
            <Button variant="link" size="sm" className="h-auto" disabled={isLoading} onClick={request}>
              {t('connectClaude.retry')}
            </Button>
          </>
        )}
      </p>
    )
  }
  async function regenerate(): Promise<void> {
    // `request` resolves to null after a success and to the message after a failure. The view with
    // a code has no place for `error`, so the failure is shown as a toast. The retry above needs
    // none, because its line displays the error.
    const failure = await request()
    if (failure !== null) toast.error(t('connectClaude.codeFailed', { error: failure }))
  }
  // An expired code stays visible but struck through, and can no longer be copied with the button;
  // a new one can still be requested.
  return (
    <div className="mt-2.75 flex flex-wrap items-center gap-2">
      <output
        aria-label={t('connectClaude.codeLabel')}
        className={cn(
          'select-text rounded-control bg-hover px-4 py-1.25 font-mono font-semibold text-dialog tracking-[0.19em]',
          isExpired && 'text-ink-3 line-through',
        )}
      >
        {code}
      </output>
      <Button variant="outline" disabled={isExpired} onClick={() => onCopy(code)}>
        <Copy />
        {t('common:copy')}
      </Button>
      <span className="text-ink-3 text-small">
        {isExpired ? t('connectClaude.expired') : t('connectClaude.validFor')} ·{' '}
        <Button variant="link" size="sm" className="h-auto" disabled={isLoading} onClick={regenerate}>
          {t('connectClaude.regenerate')}
        </Button>
      </span>
    </div>
  )
}
