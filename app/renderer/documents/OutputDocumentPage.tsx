// A summary on a page of its own.

import { useTranslation } from '../i18n/index.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { ReaderOrigin } from '../navigation/routes.ts'
import { NothingHereYet } from '../widgets/NothingHereYet.tsx'
import { titleOfRel } from '../wiki/paths.ts'

export interface OutputDocumentPageProps {
  rel: string
  onBack: () => void
  onRenamed: (newRel: string) => void
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  /** Leads to the topics home. */
  onBrowse: () => void
}

export function OutputDocumentPage({ rel, onBack }: OutputDocumentPageProps) {
  const { t } = useTranslation('app')
  return <NothingHereYet items={[{ label: titleOfRel(rel), isTitle: true }]} onBack={onBack} what={t('notYet.page')} />
}
