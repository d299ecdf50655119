// Tells why a recording has no text yet: the progress of its transcription, or its failure with a button to try again.

import { useTranslation } from '../../i18n/index.ts'
import { explainFailure } from '../../library/transcription/notices.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Button, Hint, Spinner, Truncate } from '../../ui/index.ts'

export function TranscriptionStatus({ bookId, tabIndex }: { bookId: string; tabIndex?: number }) {
  const { t } = useTranslation(['import', 'app'])
  // Progress is looked at before the error, so while this book has a progress entry, an error
  // still stored for it stays hidden.
  const progress = useBookStore((state) => state.transcribeProgress.get(bookId))
  const error = useBookStore((state) => state.transcribeErrors.get(bookId))
  const retry = useBookStore((state) => state.retryTranscription)

  if (progress) {
    return (
      <span className="flex min-w-0 items-center gap-1.5">
        <Spinner className="size-3.5" />
        <Truncate text={progress.label} />
        <span className="tabular-nums">{progress.percent}%</span>
      </span>
    )
  }
  // One button serves both remaining cases, because a first start and a new attempt call the same
  // store function. Only the label depends on the error.
  const again = (
    <Button variant="link" size="sm" tabIndex={tabIndex} onClick={() => retry(bookId)}>
      {error === undefined ? t('transcribe.start') : t('app:update.retry')}
    </Button>
  )
  // The test is for undefined and not for a falsy value, so an error stored as an empty string
  // would still count as a failure. From here on the error is defined and can be explained in the
  // hint.
  if (error === undefined) {
    return (
      <span className="flex min-w-0 items-center gap-2">
        <span className="truncate">{t('transcribe.notStarted')}</span>
        {again}
      </span>
    )
  }
  return (
    <Hint text={explainFailure(error)} align="start">
      <span className="flex min-w-0 items-center gap-2 text-danger">
        <span className="truncate">{t('transcribe.failed')}</span>
        {again}
      </span>
    </Hint>
  )
}
