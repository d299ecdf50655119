// Shown instead of a screen until the user has chosen a wiki folder.

import { errorMessageOr } from '@quillmere/core/messageOf.ts'
import { FolderOpen } from 'lucide-react'
import { useState } from 'react'
import { toast } from 'sonner'
import { useTranslation } from '../i18n/index.ts'
import { Button, type ButtonProps, cn, EmptyState } from '../ui/index.ts'
import { useWikiStore } from '../wiki/useWikiStore.ts'

/** `hint` says what the screen will show once a folder is chosen. */
export function WikiRootChooser({ hint, className }: { hint?: string; className?: string }) {
  const { t } = useTranslation('page')
  return (
    <EmptyState
      title={t('wikiRoot.title')}
      description={hint}
      className={cn('w-full max-w-105 rounded-dialog border border-line-2 border-dashed', className)}
    >
      <ChooseWikiRootButton />
    </EmptyState>
  )
}

/**
 * `variant` and `size` go through to the button. `failureText` replaces the general text for an
 * error that has no message of its own.
 */
export function ChooseWikiRootButton({
  failureText,
  ...look
}: Pick<ButtonProps, 'variant' | 'size'> & { failureText?: string }) {
  const { t } = useTranslation('page')
  const [isChoosing, setIsChoosing] = useState(false)

  // Ends a failure here as a toast, because the button's click handler does not deal with a
  // rejected promise.
  async function choose(): Promise<void> {
    setIsChoosing(true)
    try {
      // Reads the action at the click through `getState`, so the button does not subscribe to the
      // store.
      await useWikiStore.getState().chooseRoot()
    } catch (error) {
      toast.error(errorMessageOr(error, failureText ?? t('wikiRoot.chooseFailed')))
    } finally {
      // Runs after a failure too, so that the button does not stay busy and the user can try
      // again.
      setIsChoosing(false)
    }
  }

  return (
    <Button {...look} busy={isChoosing} onClick={choose}>
      <FolderOpen />
      {t('wikiRoot.choose')}
    </Button>
  )
}
