// A screen whose content is still to come: its header, and a word about what will be here.

import type { ReactNode } from 'react'
import { useTranslation } from '../i18n/index.ts'
import { EmptyState, ScreenHeader } from '../ui/index.ts'
import { PageBreadcrumb, type PageBreadcrumbProps } from './PageBreadcrumb.tsx'

export function NothingHereYet({ what, ...breadcrumb }: PageBreadcrumbProps & { what: ReactNode }) {
  const { t } = useTranslation('app')
  return (
    <>
      <ScreenHeader>
        <PageBreadcrumb {...breadcrumb} />
      </ScreenHeader>
      <EmptyState className="flex-1 pb-24" title={t('notYet.title')} description={what} />
    </>
  )
}
