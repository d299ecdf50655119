// Opens once, when the application has neither of the two keys that its AI features need.

import { useEffect, useRef, useState } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { hasLlmApiKey } from '../library/apiKeys.ts'
import { getSemanticSearchKey } from '../library/semanticSearchKey.ts'
import { readStored, store } from '../platform/pageStorage.ts'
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

/**
 * Looks for two keys at the start and opens a dialog when both are missing and it has not been
 * dismissed before. The flag under this storage key is what ends the asking: it is written when
 * the dialog is dismissed, by whichever way, and read before any key is looked up. The dialog
 * takes no keys itself but leads to the settings.
 */
const ONBOARDING_SEEN_KEY = 'velto.onboarding.keys.seen'
/**
 * These lists decide only what the dialog displays, not when it opens. Each name is also part of a
 * translation key, such as `onboarding.providers.deepseek.label`, so a new name needs its texts.
 */
const ONBOARDING_REQUIRED_PROVIDERS = ['deepseek', 'siliconflow'] as const
const ONBOARDING_OPTIONAL_PROVIDERS = ['dashscope', 'tavily', 'bocha'] as const

export function OnboardingKeysDialog({ onOpenSettings }: { onOpenSettings: () => void }) {
  const { t } = useTranslation('app')
  const [isOpen, setIsOpen] = useState(false)
  const dialog = useRef<HTMLDivElement>(null)

  useEffect(() => {
    // The flag is not set when a key was found, so the next start looks again.
    if (readStored(ONBOARDING_SEEN_KEY) === '1') return
    let isGone = false
    // If either read fails, the whole check fails and the dialog stays closed, even if the other
    // key is known to be missing.
    Promise.all([hasLlmApiKey('deepseek'), getSemanticSearchKey()])
      .then(([hasChatKey, searchKey]) => {
        // One key is enough to keep the dialog closed: a chat key without a search key opens
        // nothing.
        if (!isGone && !hasChatKey && !searchKey) setIsOpen(true)
      })
      // Keys that cannot be read now may exist. The next start asks again.
      .catch((error) => console.warn('[keychain] Failed to read API keys:', error))
    return () => {
      // An answer that arrives after unmounting then changes no state.
      isGone = true
    }
  }, [])

  // Later, the way to the settings and the dialog's own closing all pass through here, so none of
  // them leaves the flag unset.
  function dismiss(): void {
    store(ONBOARDING_SEEN_KEY, '1')
    setIsOpen(false)
  }

  function goToSettings(): void {
    // Comes first, so that this dialog does not stay open beside the settings. It counts as seen
    // even if the user then enters no key.
    dismiss()
    onOpenSettings()
  }

  // Only a request to close is acted on here; opening is left to the effect above.
  return (
    <Dialog open={isOpen} onOpenChange={(open) => open || dismiss()}>
      {/* The dialog opens on its own. No button gets the focus, so that a key for something else does not close it. */}
      <DialogContent ref={dialog} initialFocus={dialog}>
        <DialogHeader>
          <DialogTitle>{t('onboarding.title')}</DialogTitle>
          <DialogDescription className="text-pretty">{t('onboarding.description')}</DialogDescription>
        </DialogHeader>
        <DialogBody className="flex flex-col gap-5 pt-1.25 pb-1">
          <Providers title={t('onboarding.required')} providers={ONBOARDING_REQUIRED_PROVIDERS} isRequired />
          <Providers title={t('onboarding.optional')} providers={ONBOARDING_OPTIONAL_PROVIDERS} />
        </DialogBody>
        <DialogFooter>
          <Button variant="outline" onClick={dismiss}>
            {t('onboarding.later')}
          </Button>
          <Button onClick={goToSettings}>{t('onboarding.goToSettings')}</Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}

/**
 * Derived from the lists, whose `as const` keeps the literal names. Without it this would be any
 * string.
 */
type Provider = (typeof ONBOARDING_REQUIRED_PROVIDERS | typeof ONBOARDING_OPTIONAL_PROVIDERS)[number]

function Providers({
  title,
  providers,
  isRequired = false,
}: {
  title: string
  providers: readonly Provider[]
  isRequired?: boolean
}) {
  const { t } = useTranslation('app')
  return (
    <section>
      <h3 className={`pb-1.75 font-semibold text-small ${isRequired ? 'text-primary' : 'text-ink-3'}`}>{title}</h3>
      <dl>
        {providers.map((provider) => (
          <div
            key={provider}
            className="grid min-h-10 grid-cols-[150px_1fr] items-center gap-3 py-2 border-line border-t"
          >
            <dt className="font-semibold">{t(`onboarding.providers.${provider}.label`)}</dt>
            <dd className="text-ink-3">{t(`onboarding.providers.${provider}.desc`)}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
