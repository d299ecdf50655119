// What the home shows of a wiki folder below its header, and the dialogs that act on its topics.

import { lazy, Suspense, useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { DeleteTopicsDialog } from '../../filing/DeleteDialogs.tsx'
import { NewTopicDialogHost } from '../../filing/NewTopicDialog.tsx'
import { ChooseWikiRootButton } from '../../filing/WikiRootChooser.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { shortened } from '../../i18n/shortened.ts'
import { useBookStore } from '../../library/useBookStore.ts'
import { Button, Notice, SkeletonRows } from '../../ui/index.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { topicDeleteSummary } from '../../wiki/topics/topicRelations.ts'
import { useTopicPinsStore } from '../../wiki/topics/useTopicPinsStore.ts'
import { useWikiIndex, useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { pageTypeOfRel, type WikiIndex } from '../../wiki/wikiIndex.ts'
import { type HomeStore, shownTopics } from './homeState.ts'
import { LegacyGroupsOffer } from './LegacyGroupsOffer.tsx'
import { TopicBoard } from './layouts/TopicBoard.tsx'
import { TopicFolderGrid } from './layouts/TopicFolderGrid.tsx'
import type { TopicsView } from './layouts/TopicList.tsx'
import { TopicTable } from './layouts/TopicTable.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import { type TopicHandlers, topicHandlers } from './topicHandlers.ts'
import type { TopicsDisplayActions, TopicsDisplayPrefs } from './topicsDisplay.ts'

/**
 * Shows either the map or the topics in the chosen layout, with the selection bar and dialogs
 * beside both. The index supplies the pages, and `store` holds the query, the selection and what
 * the dialogs are about. Layouts, bar and dialogs act through one `handlers` object, and the
 * store's changes come back as a new rendering. Topics appear only when the index is that of
 * `root`; until then there is a skeleton, or a notice if reading failed.
 */
const LISTED_TITLES_LENGTH = 120

/**
 * `lazy` expects a default export, so the named one is wrapped. The map's code is loaded when the
 * map is first rendered.
 */
const HomeMap = lazy(async () => ({ default: (await import('./HomeMap.tsx')).HomeMap }))

interface HomeBodyProps {
  root: string
  store: HomeStore
  prefs: TopicsDisplayPrefs
  display: TopicsDisplayActions
  onOpenPage(rel: string): void
  onOpenBook(bookId: string): void
}

export function HomeBody({ root, store, prefs, display, onOpenPage, onOpenBook }: HomeBodyProps) {
  const { t } = useTranslation('page')
  const { index } = useWikiIndex()
  // Compares the folders, so that after a change of folder the topics of the previous one are not
  // shown under the new `root`.
  const isIndexed = useWikiIndexStore((state) => state.indexedRoot === root)
  const error = useWikiIndexStore((state) => state.error)
  // Undefined for a folder without an entry; `new Set(undefined)` in `layout` then gives an empty
  // set.
  const pins = useTopicPinsStore((state) => state.pins[root])
  const { query, mapOn, selected, editingRel } = useStore(store)
  // The same object is kept while its inputs stay the same. A caller that passes a new
  // `onOpenPage` at each rendering would also make the effect below run each time.
  const handlers = useMemo(
    () => topicHandlers({ root, store, display, onOpenPage }),
    [root, store, display, onOpenPage],
  )
  const topics = useMemo(() => shownTopics(index.byType.question, query, prefs.sort), [index, query, prefs.sort])

  // Drops pages from the selection once they have left the index: with a and b selected and b
  // gone, only b is deselected. The selection is read from the store and not from the rendering,
  // so selecting something does not run this again. The length check spares the store an empty
  // update.
  useEffect(() => {
    const gone = [...store.getState().selected].filter((rel) => !index.byRel.has(rel))
    if (gone.length > 0) handlers.onSelectMany(gone, false)
  }, [index, store, handlers])

  function layout() {
    // A query of spaces alone does not count as a search. During a real one `collapsed` is empty,
    // so that no hit hides in a folded group; the stored folding is untouched and returns when the
    // query is cleared.
    const searching = query.trim() !== ''
    const view: TopicsView = {
      query,
      searching,
      selected,
      editingRel,
      handlers,
      pinned: new Set(pins),
      collapsed: searching ? {} : prefs.collapsed,
    }
    if (prefs.layout === 'board') return <TopicBoard topics={topics} view={view} />
    if (prefs.layout === 'folder')
      return <TopicFolderGrid topics={topics} view={view} grouped={prefs.group === 'status'} />
    // The remaining layout, 'list'. Its sorting writes to the same preference as the display menu,
    // and `topics` is then sorted anew.
    return (
      <TopicTable topics={topics} view={view} sort={prefs.sort} onSort={(sort) => display.update(() => ({ sort }))} />
    )
  }

  // The selection can name a page that the index has just lost, because the effect runs after
  // rendering. `?? []` inside `flatMap` leaves such a page out of the bar.
  return (
    <>
      {mapOn ? (
        <Suspense>
          <HomeMap root={root} index={index} onOpenPage={onOpenPage} onOpenBook={onOpenBook} />
        </Suspense>
      ) : (
        <>
          <ReadingTrouble error={error} index={index} />
          {isIndexed && <LegacyGroupsOffer root={root} index={index} />}
          {isIndexed && layout()}
          {!isIndexed && error === null && (
            <div className="px-gutter pt-2 transition-opacity delay-200 duration-120 starting:opacity-0">
              <SkeletonRows label={t('topic.reading')} size="sm" rows={6} />
              {/* A folder that froze the page is never read to its end. */}
              <ChooseWikiRootButton variant="ghost" size="sm" />
            </div>
          )}
        </>
      )}
      {selected.size > 0 && (
        <SelectionBar pages={[...selected].flatMap((rel) => index.byRel.get(rel) ?? [])} handlers={handlers} />
      )}
      <HomeDialogs store={store} index={index} handlers={handlers} />
    </>
  )
}

/** Says why topics may be missing. When the wiki folder was moved, the user has to choose it again here. */
function ReadingTrouble({ error, index }: { error: string | null; index: WikiIndex }) {
  const { t } = useTranslation(['topics', 'map'])
  const reason = useWikiIndexStore((state) => state.errorReason)
  // Only topics count here: a page of another type that could not be read brings up no notice.
  const unread = index.readFailures.filter((rel) => pageTypeOfRel(rel) === 'question')
  if (error === null && unread.length === 0) return null
  const titles = unread.map(titleOfRel).join(t('listSeparator'))
  const waysOn = (
    <>
      <Button variant="outline" size="sm" onClick={() => useWikiIndexStore.getState().refresh()}>
        {t('map:knowledgeMap.retry')}
      </Button>
      <ChooseWikiRootButton variant="ghost" size="sm" />
    </>
  )
  // An error of the whole index takes precedence over single unread topics, and it alone brings
  // the buttons and the reason. Without one, the notice gives the full count but shortens the
  // joined titles to the limit.
  return (
    <Notice actions={error !== null && waysOn} className="mx-gutter mt-2 mb-1">
      {error ?? t('home.unreadable', { count: unread.length, titles: shortened(titles, LISTED_TITLES_LENGTH) })}
      {error !== null && <p className="wrap-anywhere text-small">{reason}</p>}
    </Notice>
  )
}

/**
 * The store's values also say which dialog is open. A `newTopicStatus` other than null opens the
 * first with that status, so the fallback status is used only while it is closed. Targets open the
 * second, and `onDelete([])` closes it by emptying them. Both ignore the value that `onOpenChange`
 * passes, since they are opened through the store alone.
 */
function HomeDialogs({ store, index, handlers }: { store: HomeStore; index: WikiIndex; handlers: TopicHandlers }) {
  const { newTopicStatus, deleteTargets, deleting } = useStore(store)
  const books = useBookStore((state) => state.books)
  return (
    <>
      <NewTopicDialogHost
        open={newTopicStatus !== null}
        initialStatus={newTopicStatus ?? '未解答'}
        onOpenChange={() => store.setState({ newTopicStatus: null })}
        onCreate={(title, intro, status) => handlers.onConfirmCreate({ title, intro, status })}
      />
      <DeleteTopicsDialog
        target={deleteTargets.length > 0 ? topicDeleteSummary(deleteTargets, index, books) : null}
        busy={deleting}
        onOpenChange={() => handlers.onDelete([])}
        onConfirm={handlers.onConfirmDelete}
      />
    </>
  )
}
