// What is shown instead of a list of items or feeds while it has no rows.

import { Plus } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { Button, EmptyState, SkeletonRows } from '../ui/index.ts'

export function FeedsLoadingSkeleton() {
  const { t } = useTranslation('digest')
  return <SkeletonRows label={t('document.loading')} className="px-gutter" />
}

export function NoFeedsYet({ onAdd, onDiscover }: { onAdd(): void; onDiscover(): void }) {
  const { t } = useTranslation('feeds')
  return (
    <EmptyState className="flex-1 pb-24" title={t('page.noFeedsYet')}>
      <Button size="sm" onClick={onAdd}>
        <Plus className="size-3.5" />
        {t('filter.addFeed')}
      </Button>
      <Button variant="outline" size="sm" onClick={onDiscover}>
        {t('page.discoverMore')}
      </Button>
    </EmptyState>
  )
}

/** `onReset` is for a list that its filters have emptied. */
export function NoRows({ title, onReset }: { title: string; onReset?: (() => void) | undefined }) {
  const { t } = useTranslation('feeds')
  return (
    <EmptyState className="flex-1 pb-24" title={title}>
      {onReset && (
        <Button variant="outline" size="sm" onClick={onReset}>
          {t('discover.resetFilters')}
        </Button>
      )}
    </EmptyState>
  )
}
