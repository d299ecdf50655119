// Whether a feed is being fetched, with a way to try a failing one again.

import { RotateCw } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { toast } from 'sonner'
import type { Feed } from '../../feeds/feed.ts'
import { useInboxStore } from '../../feeds/useInboxStore.ts'
import { useTranslation } from '../../i18n/index.ts'
import { cn, Hint, IconButton, Spinner } from '../../ui/index.ts'
import type { FeedManageRow } from './manageRows.ts'

const RETRY_OK_BADGE_MS = 3000

/**
 * A feed without a mark has had no retry, or its success badge has expired. 'fail' has no timer
 * and stays until the next retry of that feed.
 */
type RetryMark = 'busy' | 'ok' | 'fail'

export interface HealthCellProps {
  row: FeedManageRow
  mark: RetryMark | undefined
  onRetry(): void
}

/**
 * The order of the checks decides which state wins: paused hides every mark, and a running or
 * successful retry hides the stored health. A failing feed marked 'ok' therefore shows the success
 * text for 3000 ms, then whatever `health` says by then.
 */
export function HealthCell({ row: { feed, health }, mark, onRetry }: HealthCellProps) {
  const { t } = useTranslation('feeds')
  if (health === 'paused') return <Status dot="bg-edge" text={t('filter.health.paused')} />
  if (mark === 'busy') {
    return (
      <>
        <Spinner className="-mx-0.75 size-3" />
        {t('manage.retrying')}
      </>
    )
  }
  if (mark === 'ok') return <Status dot="bg-ok" text={t('manage.retryOk')} />
  // Comes before the use of 'fail', so an old failure mark no longer shows once the feed is
  // healthy again.
  if (health === 'ok') return <Status dot="bg-ok" text={t('filter.health.ok')} />
  return (
    <>
      <Hint text={<span className="wrap-anywhere">{feed.lastError || t('manage.failingHint')}</span>}>
        <span className="flex items-center gap-2 text-danger">
          <Status dot="bg-danger" text={t(mark === 'fail' ? 'manage.retryFailed' : 'filter.health.failing')} />
        </span>
      </Hint>
      <IconButton
        size="xs"
        label={t('manage.retryAria', { title: feed.title })}
        hint={t('manage.retry')}
        onClick={onRetry}
      >
        <RotateCw />
      </IconButton>
    </>
  )
}

function Status({ dot, text }: { dot: string; text: string }) {
  return (
    <>
      <span className={cn('size-1.5 shrink-0 rounded-full', dot)} />
      {text}
    </>
  )
}

/** Call this in the table, not in the cell, which is unmounted when its row is scrolled out of view. */
export function useRetries(): { marks: Record<string, RetryMark | undefined>; retry(feed: Feed): Promise<void> } {
  const { t } = useTranslation('feeds')
  const [marks, setMarks] = useState<Record<string, RetryMark | undefined>>({})
  const timers = useRef<Array<ReturnType<typeof setTimeout>>>([])
  // The list is read at unmount, not when the effect is set up, so timers added in the meantime
  // are cleared too.
  useEffect(() => () => timers.current.forEach(clearTimeout), [])

  async function retry({ id, title }: Feed): Promise<void> {
    if (marks[id] === 'busy') return
    // Builds on the latest marks, not on those of the render that started the retry. Other feeds
    // may have got marks during the `await`, and spreading `marks` would throw those away.
    const setMark = (mark: RetryMark | undefined) => setMarks((others) => ({ ...others, [id]: mark }))
    setMark('busy')
    const { ok, error } = await useInboxStore.getState().retryFeed(id)
    setMark(ok ? 'ok' : 'fail')
    if (ok) {
      toast(t('manage.retryOkToast', { title }))
      // Setting undefined lets the cell fall back to the feed's own health.
      timers.current.push(setTimeout(() => setMark(undefined), RETRY_OK_BADGE_MS))
    } else {
      toast.error(t('manage.retryFailedToast', { title, reason: error }))
    }
  }
  return { marks, retry }
}
