// The home of the topics that the user researches. For now it is a plain list of the wiki folder's pages.

import { useTranslation } from '../i18n/index.ts'
import type { ReaderOrigin } from '../navigation/routes.ts'
import { ListRow, ScreenHeader } from '../ui/index.ts'
import { PageBreadcrumb } from '../widgets/PageBreadcrumb.tsx'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import { useWikiRoot } from '../wiki/useWikiRoot.ts'

/**
 * Lists pages of the wiki index, whatever their type, and opens the one that is clicked. The rows
 * come in the order in which the index's map holds them, and end after 200.
 */
export interface QuestionsPageProps {
  onOpenPage: (rel: string) => void
  onOpenBook: (bookId: string, from?: ReaderOrigin) => void
  onOpenWorkbenchHome: () => void
}

export function QuestionsPage({ onOpenPage, onOpenWorkbenchHome }: QuestionsPageProps) {
  // The first namespace is the default: 'home.title' is looked up in `topics`, while the types
  // need the prefix `page:`. The detail key is built from the page's type, so each type needs a
  // text there.
  const { t } = useTranslation(['topics', 'page'])
  const { index } = useWikiIndex()
  useWikiRoot()
  return (
    <>
      <ScreenHeader>
        <PageBreadcrumb
          items={[{ label: t('home.workspace'), onClick: onOpenWorkbenchHome }, { label: t('home.title') }]}
        />
      </ScreenHeader>
      <div className="min-h-0 flex-1 overflow-y-auto px-gutter pb-24">
        {[...index.byRel.values()].slice(0, 200).map(({ rel, title, type }) => (
          <ListRow key={rel} title={title} detail={t(`page:types.${type}`)} onClick={() => onOpenPage(rel)} />
        ))}
      </div>
    </>
  )
}
