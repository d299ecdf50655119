// The strip above the reader: where the source was opened from, and room for the reader's own buttons.

import { Minimize2 } from 'lucide-react'
import { useTranslation } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { fromTopicRel } from '../navigation/routes.ts'
import { useLayoutStore, useWideLayout } from '../navigation/useLayoutStore.ts'
import { IconButton, ScreenHeader } from '../ui/index.ts'
import { type BreadcrumbEntry, PageBreadcrumb } from '../widgets/PageBreadcrumb.tsx'
import { titleOfRel } from '../wiki/paths.ts'
import { useWikiIndex } from '../wiki/useWikiIndexStore.ts'
import type { TopBarProps } from './sidebar/props.ts'

/**
 * Limits only the topic's title in the trail; the book's title is added in full.
 */
const TOPIC_TITLE_LENGTH = 16

/**
 * Builds the trail from the place the book was opened from, then adds the title and the controls
 * that the layout calls for. The back button is there only in a narrow layout, the button that
 * ends focus only in focus mode.
 */
export function TopBar(props: TopBarProps) {
  const { t } = useTranslation('app')
  const { readerFocus, setReaderFocus, setActionsSlot } = useLayoutStore()
  const isWide = useWideLayout()
  const { index } = useWikiIndex()
  // Undefined while the store does not hold the book; the trail then shows a general label that is
  // not marked as a title.
  const bookTitle = useBookStore(({ books }) => books.find(({ id }) => id === props.bookId)?.title)

  // Null where the origin is not a topic, which gives the trail of workspace and sources. For a
  // topic, the title comes from the index, or from its path while the index has no entry.
  const topic = fromTopicRel(props.from)
  const crumbs: BreadcrumbEntry[] =
    topic === null
      ? [
          { label: t('topBar.workspace'), onClick: props.onOpenWorkbenchHome },
          { label: t('topBar.sources'), onClick: props.onOpenMaterials },
        ]
      : [
          { label: t('topBar.topics'), onClick: props.onOpenTopicsHome },
          {
            label: shortened(index.byRel.get(topic)?.title ?? titleOfRel(topic), TOPIC_TITLE_LENGTH),
            onClick: () => props.onOpenTopic(topic),
            isTitle: true,
          },
        ]
  // The reader's own header shows the title in every other case.
  if (readerFocus || !isWide) crumbs.push({ label: bookTitle ?? t('topBar.reading'), isTitle: bookTitle !== undefined })

  // React passes the element to setActionsSlot on mounting and null on unmounting, so the layout
  // store knows where the reader's buttons can go. The class "contents" gives the element no box
  // of its own, and the buttons are laid out as if they stood directly in the header.
  return (
    <ScreenHeader actions={<div ref={setActionsSlot} className="contents" />}>
      <PageBreadcrumb
        items={crumbs}
        onBack={isWide ? undefined : props.onBack}
        suffix={
          readerFocus && (
            <>
              <IconButton
                size="sm"
                label={t('topBar.exitFocus')}
                hint={t('topBar.exitFocusTitle')}
                onClick={() => setReaderFocus(false)}
              >
                <Minimize2 />
              </IconButton>
              <span className="shrink-0 text-ink-3 text-small">{t('topBar.escExit')}</span>
            </>
          )
        }
      />
    </ScreenHeader>
  )
}
