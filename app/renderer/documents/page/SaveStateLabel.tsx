// Says whether what is on the screen is in the page's file.

import { useTranslation } from '../../i18n/index.ts'
import { cn, Hint } from '../../ui/index.ts'
import { SAVE_STATE_LABELS, type SaveState } from '../../wiki/pageAutosave.ts'

export function SaveStateLabel({ state, hint, className }: { state: SaveState; hint?: string; className?: string }) {
  const { t } = useTranslation(['page', 'editor'])
  return (
    <Hint text={hint ?? t('autosaveTitle')}>
      <span data-save-state={state} className={cn(state === 'error' && 'font-semibold text-danger', className)}>
        {t(SAVE_STATE_LABELS[state])}
      </span>
    </Hint>
  )
}
