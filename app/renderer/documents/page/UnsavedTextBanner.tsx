// Says why typed text is not in its file, and offers the ways on: the file has changed and the user must choose a
// version, or the disk refuses the write.

import type { ComponentProps } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, Hint, Notice } from '../../ui/index.ts'
import type { PageDocument } from './usePageDocument.ts'

/** Draws nothing while saving works. */
export function UnsavedTextBanner({ page }: { page: PageDocument }) {
  if (page.externalChange) return <ExternalWriteBanner page={page} />
  return page.saveFailure !== null && <SaveFailureBanner page={page} reason={page.saveFailure} />
}

/** Nothing is saved until the user has answered this banner. */
function ExternalWriteBanner({ page }: { page: PageDocument }) {
  const { t } = useTranslation('page')
  const isDeleted = page.externalChange === 'deleted'
  const actions = (
    <>
      <Hint text={t(isDeleted ? 'externalWrite.discard' : 'externalWrite.loadDiskTitle')}>
        <Button variant="outline" size="sm" onMouseDown={keepCaret} onClick={() => page.loadExternalVersion()}>
          {t(isDeleted ? 'externalWrite.discard' : 'externalWrite.loadDisk')}
        </Button>
      </Hint>
      <Hint text={t(isDeleted ? 'externalWrite.restoreTitle' : 'externalWrite.keepMineTitle')}>
        <Button variant="ghost" size="sm" onMouseDown={keepCaret} onClick={() => page.keepLocalVersion()}>
          {t('externalWrite.keepMine')}
        </Button>
      </Hint>
    </>
  )
  return (
    <Banner label={t('externalWrite.label')} actions={actions}>
      {t(isDeleted ? 'externalWrite.deleted' : 'externalWrite.message')}
    </Banner>
  )
}

function SaveFailureBanner({ page, reason }: { page: PageDocument; reason: string }) {
  const { t } = useTranslation('page')
  const actions = (
    <>
      <Button variant="outline" size="sm" onMouseDown={keepCaret} onClick={() => page.flush()}>
        {t('saveFailure.retry')}
      </Button>
      <Button variant="ghost" size="sm" onMouseDown={keepCaret} onClick={() => page.copyText()}>
        {t('keptText.copy')}
      </Button>
    </>
  )
  return (
    <Banner label={t('saveFailure.label')} tone="danger" actions={actions}>
      <span className="wrap-anywhere">{t('saveFailure.message', { reason })}</span>
    </Banner>
  )
}

/** Stays in view while the page scrolls. */
function Banner({ label, ...notice }: { label: string } & ComponentProps<typeof Notice>) {
  return (
    <fieldset aria-label={label} className="sticky -top-6 z-sticky -mt-2 mb-2.5 min-w-0 bg-paper py-2">
      <Notice {...notice} />
    </fieldset>
  )
}

/** A press on a button leaves the caret in the text, so that the user can type on. */
function keepCaret(event: { preventDefault(): void }): void {
  event.preventDefault()
}
