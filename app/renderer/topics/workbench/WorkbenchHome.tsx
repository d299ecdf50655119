// The first screen: the to-dos and the recently opened pages and sources. Its dialogs are loaded on first use.

import { lazy, Suspense, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { Button, ScreenHeader } from '../../ui/index.ts'
import { PageBreadcrumb } from '../../widgets/PageBreadcrumb.tsx'
import { useWikiRoot } from '../../wiki/useWikiRoot.ts'
import { RecentSection } from './RecentSection.tsx'
import { TodoSection } from './TodoSection.tsx'

/**
 * Puts the to-do list and the recent entries next to each other and passes their clicks on to the
 * routes of the caller. The button for the topic intros and its editor exist only while a folder
 * is chosen. The editor is unmounted on closing, so each opening starts with a fresh state.
 */
const TopicIntroEditor = lazy(async () => ({ default: (await import('./TopicIntroEditor.tsx')).TopicIntroEditor }))

/**
 * Pages and topics are opened by path, books by id.
 */
export interface WorkbenchHomeProps {
  onOpenPage: (rel: string) => void
  onOpenBook: (bookId: string) => void
  onOpenTopic: (rel: string) => void
}

export function WorkbenchHome({ onOpenPage, onOpenBook, onOpenTopic }: WorkbenchHomeProps) {
  const { t } = useTranslation('workbench')
  const root = useWikiRoot()
  const [isEditingIntros, setIsEditingIntros] = useState(false)
  // The key of a recent entry is a book id for the kind `reader` and a page path otherwise.
  // `Suspense` surrounds only the editor, so both lists stay visible while its code is loading.
  return (
    <>
      <ScreenHeader
        actions={
          root !== null && (
            <Button variant="ghost" size="sm" onClick={() => setIsEditingIntros(true)}>
              {t('topicIntro.title')}
            </Button>
          )
        }
      >
        <PageBreadcrumb items={[{ label: t('home.workspace') }, { label: t('home.overview') }]} />
      </ScreenHeader>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className="flex max-w-320 flex-wrap items-start gap-8 px-gutter pt-5 pb-24">
          <TodoSection onOpenTopic={onOpenTopic} />
          <RecentSection onOpen={({ kind, key }) => (kind === 'reader' ? onOpenBook(key) : onOpenPage(key))} />
        </div>
      </div>
      <Suspense>
        {root !== null && isEditingIntros && <TopicIntroEditor root={root} onClose={() => setIsEditingIntros(false)} />}
      </Suspense>
    </>
  )
}
