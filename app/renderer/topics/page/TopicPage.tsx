// The screen of a wiki page: a topic with its header, listing and dialogs, or any other page on its own.

import { useLayoutEffect, useMemo, useRef, useState } from 'react'
import { PageReadingView } from '../../documents/PageReadingView.tsx'
import { useTranslation } from '../../i18n/index.ts'
import type { ReaderPosition } from '../../library/position.ts'
import type { OpenBookRequest, ReaderOrigin } from '../../navigation/routes.ts'
import { Button, EmptyState } from '../../ui/index.ts'
import { titleOfRel } from '../../wiki/paths.ts'
import { bookTabRel } from '../../wiki/tabs/tabsState.ts'
import { useKeyAcrossRenames } from '../../wiki/useKeyAcrossRenames.ts'
import { useWikiIndexStore } from '../../wiki/useWikiIndexStore.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { pageTypeOfRel } from '../../wiki/wikiIndex.ts'
import { type ListingActions, TopicDrawerBody } from './listing/TopicDrawerBody.tsx'
import { PlainPage } from './PlainPage.tsx'
import { createKnowledge, createSummary, deletePage, movePage, renameSummary } from './pageActions.ts'
import { shellOf, type TopicRef } from './shownTopic.ts'
import { addSource, moveSource, removeSource } from './sourceActions.ts'
import { isDeletingTopic, type TopicDialog, TopicDialogs } from './TopicDialogs.tsx'
import { TopicHeader } from './TopicHeader.tsx'
import { useNoteConversion } from './useNoteConversion.ts'
import { BackHeader, PagePlaceholder, useWikiRoute } from './useWikiRoute.tsx'

/**
 * Navigation is left to the caller. The topic's own view wraps some of these callbacks in
 * `saveFirst`, so that leaving the page goes through a save.
 */
export interface TopicPageProps {
  rel: string
  onBack: () => void
  onOpenTopicsRoot: () => Promise<void>
  onOpenPage: (rel: string) => Promise<void>
  onOpenBook: (bookId: string, options?: { from?: ReaderOrigin; position?: ReaderPosition }) => void
  /** Imports sources into this topic. Missing while there is no wiki folder. */
  onImport?: (() => void) | undefined
  /** A source to open beside the topic. */
  openBookRequest?: OpenBookRequest | undefined
  /**
   * Handed on to the reading view together with `openBookRequest`.
   */
  onOpenBookHandled: () => void
}

/**
 * Chooses between the two views. Without a wiki folder, or for a path whose type is not
 * `question`, the plain page is shown. The key decides when React discards a view's state: the
 * topic's key also contains the root, so the same path in another wiki folder starts afresh, with
 * no dialog left open.
 */
export function TopicPage(props: TopicPageProps) {
  const root = useWikiStore((state) => state.root)
  const viewKey = useKeyAcrossRenames(props.rel)
  if (root === null || pageTypeOfRel(props.rel) !== 'question') return <PlainPage key={viewKey} {...props} />
  return <Topic key={`${viewKey} ${root}`} root={root} {...props} />
}

/**
 * Holds the dialog state that the header, the listing and the reading view share: each of them
 * opens a dialog through `setDialog`, and `TopicDialogs` at the end draws it.
 */
function Topic(props: TopicPageProps & { root: string }) {
  const { root, rel, onOpenPage, onOpenTopicsRoot, openBookRequest, onOpenBookHandled } = props
  const { t } = useTranslation(['page', 'map'])
  // Must keep its identity while root and path are the same, because the listing's actions are
  // memoized on this object.
  const topic = useMemo(() => ({ root, rel }), [root, rel])
  const { document, index, entry, isReady, isShown, saveFirst } = useWikiRoute(rel)
  const [dialog, setDialog] = useState<TopicDialog | null>(null)
  const listingActions = useListingActions(topic, props, setDialog)
  // Conversion is asked for once the page is ready and its entry lacks the `noResearchNote` mark.
  // While it runs, the reading view below is not mounted.
  const isConverting = useNoteConversion(topic, isReady && entry !== null && !entry.noResearchNote)
  // Absence from the index counts only if the index was built for this root. Until then, and also
  // when the file is listed among the read failures, the topic is taken as existing, so that it is
  // not reported as missing too early.
  const isListed = useWikiIndexStore(
    ({ index, indexedRoot }) => indexedRoot !== root || index.byRel.has(rel) || index.readFailures.includes(rel),
  )

  // Called while the reading view cannot be shown. A missing topic comes first, since it offers a
  // way out to the list of topics. A page that is ready but has no entry gets the index's message;
  // otherwise the document's own error is passed on, which is null while nothing has failed.
  function placeholder() {
    // The topic's creation was undone while it was shown, or another program deleted its file.
    if (document.error !== null && !isListed) return <MissingTopic onOpenTopicsRoot={onOpenTopicsRoot} />
    return <PagePlaceholder error={isReady && !entry ? t('map:index.readFailed') : document.error} />
  }

  // The dialogs stand outside the condition, so they stay mounted when the reading view gives way
  // to the placeholder. A deletion that is under way therefore keeps its dialog. Once it is done,
  // the topics are opened only if `isShown` still holds, so that a user who has moved on is not
  // pulled back.
  return (
    <>
      {isReady && entry && !isConverting ? (
        <PageReadingView
          document={document}
          index={index}
          onOpenPage={onOpenPage}
          openBookRequest={openBookRequest}
          onOpenBookHandled={onOpenBookHandled}
          page={entry}
          head={(shell) => (
            <TopicHeader
              topic={topic}
              entry={entry}
              shell={shell}
              onOpenTopicsRoot={() => saveFirst(t('topic.saveFailedBeforeTopics'), onOpenTopicsRoot)}
              onOpenDialog={setDialog}
            />
          )}
          left={(_openPeek, activeRel, shell) => (
            <TopicDrawerBody
              graph={shell.mapGraph}
              focusedRel={activeRel}
              home={activeRel === null && entry.noResearchNote === true}
              actions={listingActions}
            />
          )}
          onOpenBook={(bookId, options) =>
            saveFirst(t('topic.saveFailedBeforeRead'), () =>
              props.onOpenBook(bookId, { ...options, from: { topic: rel } }),
            )
          }
          onNewOutput={listingActions.newPage.onNewSummary}
          onNewKnowledge={listingActions.newPage.onNewKnowledge}
          onRenameOutput={(...rename) => renameSummary(topic, ...rename)}
          onRenameTopic={() => setDialog({ kind: 'rename' })}
        />
      ) : (
        <>
          <BackHeader title={titleOfRel(rel)} onBack={props.onBack} />
          {/* While the topic is being deleted, its file cannot be read, which is no error. */}
          {!isDeletingTopic(dialog) && placeholder()}
        </>
      )}
      <TopicDialogs
        topic={topic}
        dialog={dialog}
        onChange={setDialog}
        onImport={listingActions.onImport}
        onTopicDeleted={() => isShown.current && onOpenTopicsRoot()}
      />
    </>
  )
}

/**
 * Shown in place of the page, with a button that goes straight to the topics. No save is tried
 * first, unlike in the header, as the file is gone.
 */
function MissingTopic({ onOpenTopicsRoot }: Pick<TopicPageProps, 'onOpenTopicsRoot'>) {
  const { t } = useTranslation('page')
  return (
    <EmptyState title={t('topic.missing')} className="m-auto pb-24">
      <Button variant="outline" onClick={() => onOpenTopicsRoot()}>
        {t('topic.showAllTopics')}
      </Button>
    </EmptyState>
  )
}

/** Returns the same object while the topic is shown, so that opening a tab does not draw all rows again. */
function useListingActions(topic: TopicRef, props: TopicPageProps, open: (dialog: TopicDialog) => void) {
  // Props may be new on each render, so the callbacks below read them from this ref when they are
  // called. As dependencies they would give a new actions object, and with it new rows, each time.
  const latest = useRef(props)
  // Has no dependency list, so it runs after each commit, and before the browser paints. A click
  // then meets the props of the render that is on screen.
  useLayoutEffect(() => {
    latest.current = props
  })
  // Just the presence of the callback matters to the listing, as it disables the import button. A
  // new function in place of an old one leaves the memoized object alone.
  const canImport = props.onImport !== undefined
  return useMemo((): ListingActions => {
    // The shell is looked up at the time of the click. If there is none for this topic, nothing
    // happens.
    const openInTab = (rel: string) => shellOf(topic)?.openPeek(rel)
    return {
      topicRel: topic.rel,
      onOpenPage: openInTab,
      onOpenTopic: (rel) => latest.current.onOpenPage(rel),
      onOpenMaterialFullScreen(bookId) {
        const shell = shellOf(topic)
        // `toggleMap` would open a closed map, so it is called only when the map is open.
        if (shell?.mapOpen) shell.toggleMap()
        shell?.openAlone(bookTabRel(bookId))
      },
      // Adding sources and deleting a source go through a dialog. The other changes to sources and
      // pages below call their action directly, bound to this topic.
      onAddExisting: () => open({ kind: 'addSources' }),
      onImport: canImport ? () => latest.current.onImport?.() : undefined,
      onAddBook: (bookId) => addSource(topic, bookId),
      onRemoveBook: (bookId) => removeSource(topic, bookId),
      onMoveBook: (bookId, target) => moveSource(topic, bookId, target),
      onDeleteBook: (book) => open({ kind: 'deleteSource', book }),
      onMovePage: (rel, target) => movePage(topic, rel, target),
      onDeletePage: (rel) => deletePage(topic, rel),
      newPage: {
        onNewSummary: () => createSummary(topic),
        onNewKnowledge: (kind, name) => createKnowledge(topic, kind, name),
        onOpenExisting: openInTab,
      },
    }
  }, [topic, canImport, open])
}
