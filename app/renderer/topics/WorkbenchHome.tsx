// The first screen.

import { useTranslation } from '../i18n/index.ts'
import { NothingHereYet } from '../widgets/NothingHereYet.tsx'
import { useWikiRoot } from '../wiki/useWikiRoot.ts'

/**
 * Renders a placeholder with two labels where the first screen's content would be.
 */
export interface WorkbenchHomeProps {
  onOpenPage: (rel: string) => void
  onOpenBook: (bookId: string) => void
  onOpenTopic: (rel: string) => void
}

export function WorkbenchHome(_: WorkbenchHomeProps) {
  // `workbench` comes first and so serves the keys without a prefix; the notice itself comes from
  // `app`.
  const { t } = useTranslation(['workbench', 'app'])
  useWikiRoot()
  return (
    <NothingHereYet
      items={[{ label: t('home.workspace') }, { label: t('home.overview') }]}
      what={t('app:notYet.home')}
    />
  )
}
