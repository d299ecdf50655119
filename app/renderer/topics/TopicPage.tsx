// One topic, or another page of the wiki folder.

import { useTranslation } from '../i18n/index.ts'
import type { ReaderPosition } from '../library/position.ts'
import type { OpenBookRequest, ReaderOrigin } from '../navigation/routes.ts'
import type { TopicImportEvent } from '../navigation/useTopicImports.ts'
import { NothingHereYet } from '../widgets/NothingHereYet.tsx'
import { titleOfRel } from '../wiki/paths.ts'

export interface TopicPageProps {
  rel: string
  onBack: () => void
  onOpenTopicsRoot: () => void
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  onRenamed: (newRel: string) => void
  /** Imports sources into this topic, or into one of its folders. Missing while there is no wiki folder. */
  onImport?: ((folderId: string | null) => void) | undefined
  /** New sources that the page files, and then reports. */
  importEvent?: TopicImportEvent | undefined
  onImportConsumed: (id: number) => void
  /** A source to open beside the topic. */
  openBookRequest?: OpenBookRequest | undefined
  onOpenBookHandled: () => void
}

export function TopicPage({ rel, onOpenTopicsRoot }: TopicPageProps) {
  const { t } = useTranslation('app')
  return (
    <NothingHereYet
      items={[
        { label: t('topBar.topics'), onClick: onOpenTopicsRoot },
        { label: titleOfRel(rel), isTitle: true },
      ]}
      what={t('notYet.page')}
    />
  )
}
