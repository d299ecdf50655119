// The home of the topics that the reader researches.

import { useTranslation } from '../i18n/index.ts'
import type { ReaderOrigin } from '../navigation/routes.ts'
import { NothingHereYet } from '../widgets/NothingHereYet.tsx'
import { useWikiRoot } from '../wiki/useWikiRoot.ts'

export interface QuestionsPageProps {
  onOpenPage: (rel: string) => void
  onOpenBook: (bookId: string, from?: ReaderOrigin) => void
  onOpenWorkbenchHome: () => void
}

export function QuestionsPage({ onOpenWorkbenchHome }: QuestionsPageProps) {
  const { t } = useTranslation(['topics', 'app'])
  useWikiRoot()
  return (
    <NothingHereYet
      items={[{ label: t('home.workspace'), onClick: onOpenWorkbenchHome }, { label: t('home.title') }]}
      what={t('app:notYet.topics')}
    />
  )
}
