// Asks which version of a page is to stay, when its file changed under text that was not saved yet.

import { useTranslation } from '../../i18n/index.ts'
import { Button, Hint, Notice } from '../../ui/index.ts'

export interface ExternalWriteBannerProps {
  /** The file is gone, so there is no other version to load. */
  isDeleted?: boolean | undefined
  onLoadDisk(): void
  onKeepMine(): void
}

/** Stays in view while the page scrolls: nothing is saved until it is answered. */
export function ExternalWriteBanner({ isDeleted, onLoadDisk, onKeepMine }: ExternalWriteBannerProps) {
  const { t } = useTranslation('page')
  const actions = (
    <>
      <Hint text={t(isDeleted ? 'externalWrite.discard' : 'externalWrite.loadDiskTitle')}>
        <Button variant="outline" size="sm" onMouseDown={keepCaret} onClick={() => onLoadDisk()}>
          {t(isDeleted ? 'externalWrite.discard' : 'externalWrite.loadDisk')}
        </Button>
      </Hint>
      <Hint text={t(isDeleted ? 'externalWrite.restoreTitle' : 'externalWrite.keepMineTitle')}>
        <Button variant="ghost" size="sm" onMouseDown={keepCaret} onClick={() => onKeepMine()}>
          {t('externalWrite.keepMine')}
        </Button>
      </Hint>
    </>
  )
  return (
    <fieldset
      aria-label={t('externalWrite.label')}
      className="sticky -top-6 z-sticky -mt-2 mb-2.5 min-w-0 bg-paper py-2"
    >
      <Notice actions={actions}>{t(isDeleted ? 'externalWrite.deleted' : 'externalWrite.message')}</Notice>
    </fieldset>
  )
}

/** The user goes on typing where they were. */
function keepCaret(event: { preventDefault(): void }): void {
  event.preventDefault()
}
