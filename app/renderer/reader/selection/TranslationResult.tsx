// The translation or its error, and the skeleton shown while it is loading.

import { RotateCw } from 'lucide-react'
import { useTranslation } from '../../i18n/index.ts'
import type { TranslationBubbleState } from '../../library/useTranslationStore.ts'
import { cn, IconButton, Skeleton } from '../../ui/index.ts'

type TranslationResultProps = Pick<TranslationBubbleState, 'result' | 'loading' | 'error'> & {
  onRetry: () => void
  /** True for passages that take a while to read. */
  large?: boolean
}

export function TranslationResult({ result, loading, error, onRetry, large = false }: TranslationResultProps) {
  const { t } = useTranslation(['reader', 'app'])
  // Loading comes before everything else, because the bubble shows the skeleton in this place. An
  // error comes before a result, so a translation still held from before does not appear beside
  // it.
  if (loading) return null
  if (error) {
    return (
      <div className="flex items-start gap-1 text-small">
        <p className="wrap-anywhere min-w-0 flex-1 py-1.25 text-destructive">{error}</p>
        <IconButton size="sm" label={t('app:update.retry')} onClick={onRetry}>
          <RotateCw />
        </IconButton>
      </div>
    )
  }
  if (!result) return null
  // The explanation has no line of its own: it is shown only after a part of speech, as in "noun ·
  // still water".
  const { translation, partOfSpeech, explanation, truncated } = result
  return (
    <>
      <p
        dir="auto"
        className={cn(
          'wrap-anywhere whitespace-pre-wrap font-read text-ink-read',
          large ? 'text-read' : 'text-title leading-6.5',
        )}
      >
        {translation}
      </p>
      {partOfSpeech && (
        <p className="mt-1 text-ink-3 text-small">{explanation ? `${partOfSpeech} · ${explanation}` : partOfSpeech}</p>
      )}
      {truncated && <p className="mt-2 text-small text-warn">{t('translation.truncated')}</p>}
    </>
  )
}

export function TranslationSkeleton({ lines }: { lines: number }) {
  // The uneven widths make the bars look like text. Of five lines, the second is slightly short
  // and the fifth, being the last, takes three fifths, although its index of 4 also matches the
  // rule for the second. A single line counts as the last.
  return (
    <div className="flex flex-col gap-1.5 py-1.5">
      {Array.from({ length: lines }, (_, line) => (
        <Skeleton
          // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no other identity
          key={line}
          className={cn('h-3.5 animate-pulse', line === lines - 1 ? 'w-3/5' : line % 3 === 1 && 'w-11/12')}
        />
      ))}
    </div>
  )
}
