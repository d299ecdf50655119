// One provider's key: its purpose at the left, its field and a link for getting a key at the right.

import { toast } from 'sonner'
import { useTranslation } from '../i18n/index.ts'
import { openUrl } from '../platform/index.ts'
import { serviceAddress } from '../platform/services.ts'
import { Badge, Button, Input, Spinner } from '../ui/index.ts'
import type { KeyProvider } from './keyProviders.ts'
import type { KeyField } from './useApiKeys.ts'

/**
 * Draws one row from the texts of a provider and the state of its field, and keeps no state of its
 * own. What the user types goes up through `onType` and comes back as `field.text`. The provider's
 * `id` ties the label, the purpose and the error message to the input for screen readers.
 */
export function ApiKeyField({
  provider,
  field,
  isLocked,
  onType,
}: {
  provider: KeyProvider
  field: KeyField
  /**
   * Makes the input read-only instead of disabling it, so that the text stays in place and can
   * keep the focus.
   */
  isLocked: boolean
  onType: (text: string) => void
}) {
  const { t } = useTranslation(['settings', 'common'])
  const { id, isRequired } = provider
  // Meanwhile the input takes no typing and its placeholder is blank, so that a key still being
  // read does not look like a missing one.
  const isReading = field.state === 'reading'
  // In other states this is undefined, which also removes the mark and the reference to the
  // message. An unsaved `tavily-api-key` is described by `tavily-api-key-use
  // tavily-api-key-error`, a sound one by the first id alone.
  const error =
    field.state === 'unreadable'
      ? t('apiSettings.readFailed')
      : field.state === 'unsaved'
        ? t('keychainSaveFailed')
        : undefined

  function openConsole() {
    // `console` is the name of a service, which is turned into an address at the click.
    const address = serviceAddress(provider.console)
    // The message contains the address, so that the user can still open the page by hand.
    openUrl(address).catch(() => toast.error(t('apiSettings.openFailed', { address })))
  }

  return (
    <div className="grid grid-cols-[216px_1fr] gap-4">
      <div>
        <label id={`${id}-label`} htmlFor={id} className="font-semibold">
          {provider.label()}
        </label>
        <Badge variant={isRequired ? 'default' : 'secondary'} className="ml-2 font-semibold">
          {isRequired ? t('common:required') : t('common:optional')}
        </Badge>
        <p id={`${id}-use`} className="mt-1 text-ink-3 text-small">
          {provider.description()}
        </p>
      </div>
      <div className="mt-1.5 flex gap-2.5">
        <div className="relative min-w-0 flex-1">
          <Input
            id={id}
            type="password"
            autoComplete="off"
            spellCheck={false}
            className="not-placeholder-shown:font-mono"
            placeholder={isReading ? '' : provider.placeholder()}
            value={field.text}
            readOnly={isReading || isLocked}
            aria-invalid={error ? true : undefined}
            aria-describedby={`${id}-use${error ? ` ${id}-error` : ''}`}
            onValueChange={onType}
          />
          {isReading && (
            <Spinner className="absolute top-2 right-2.5 text-ink-3 transition-opacity delay-200 starting:opacity-0" />
          )}
          {error && (
            <p id={`${id}-error`} role="alert" className="mt-1 text-danger text-small">
              {error}
            </p>
          )}
        </div>
        <Button variant="link" size="sm" className="mt-0.5" aria-describedby={`${id}-label`} onClick={openConsole}>
          {t('apiSettings.getKey')}
        </Button>
      </div>
    </div>
  )
}
