// The frame of the page route: one wiki page, and the pages and sources that the user opens beside it.
//
// A topic's shell (one that is given `left`) has tabs at any width, hides the main tab from its strips and shows pages
// as cards. Any other has tabs only on a wide window; on a narrow one its links leave the shell.

import { type ReactNode, useCallback, useMemo, useRef } from 'react'
import { toast } from 'sonner'
import { useCiteSessionStore } from '../editor/cite/citeSession.ts'
import { OpenPageContext } from '../editor/cite/useOpenPage.ts'
import { i18n, useTranslation } from '../i18n/index.ts'
import { booksById } from '../library/book.ts'
import { removedBookTitle } from '../library/removedTitles.ts'
import { useBookStore } from '../library/useBookStore.ts'
import { MapDrawer } from '../map/MapDrawer.tsx'
import { TopicHomeMapPreview } from '../map/TopicHomeMapPreview.tsx'
import { cn } from '../ui/index.ts'
import { pageTabsStorageKey } from '../wiki/tabs/storedTabs.ts'
import {
  activeTabOf,
  allTabs,
  bookIdFromTabRel,
  isSourceTabRel,
  type PageTab,
  type TabPane,
} from '../wiki/tabs/tabsState.ts'
import { topicKnowledge, topicOutputs } from '../wiki/topics/topicRelations.ts'
import { LocalGraphAside } from './map/LocalGraphAside.tsx'
import { RelationMapContainer } from './map/RelationMapContainer.tsx'
import { DRAWER_MAP_HEIGHT, localGraphHeight, MAP_LEGEND_HEIGHT, SHELL_MAP_HEIGHT, ShellMap } from './map/ShellMap.tsx'
import { type ShellMapState, useShellMap } from './map/useShellMap.ts'
import { DocCardLayout } from './page/DocCardFrame.tsx'
import { DOC_CARD_CLASS, DOC_COLUMN_CLASS } from './page/docCardClasses.ts'
import { PaneSection } from './page/PagePeekPane.tsx'
import { PageTabContent, SourceTabContent } from './SideTabs.tsx'
import { useMountedSourceTabIds } from './SourcePane.tsx'
import { CiteBanner, useShellCiteSession } from './shellCiting.tsx'
import type { DocumentShellProps, OpenInShell, ShellActions } from './shellProps.ts'
import type { AddMenuModel } from './tabs/AddSummaryMenu.tsx'
import type { TabLabel } from './tabs/ShellTab.tsx'
import { TabPanes } from './tabs/TabPanes.tsx'
import { type PageTabs, usePageTabs } from './tabs/usePageTabs.ts'
import { useShellActions } from './useShellActions.ts'
import { useShellRequests } from './useShellRequests.ts'

/**
 * Connects the parts of the shell. `usePageTabs` holds the open tabs and `useShellMap` the state
 * of the map; `useShellActions` takes both and returns what the panes, the strips, the map and the
 * menus call. The hooks therefore run in this order. `enabled` tells whether there are tabs at
 * all: without them, links in the main text go to `leaveTo` instead of opening in a pane.
 */
export function DocumentShell(props: DocumentShellProps) {
  const { page, title = page.title, head, left, aside, index, names } = props
  const isTopic = left !== undefined
  // The tab of a source counts as existing without a look at the index, so it can stay after the
  // source was deleted; `useSourceLabels` still finds a title for it. The callback changes only
  // with the index.
  const pageExists = useCallback((rel: string) => isSourceTabRel(rel) || index.byRel.has(rel), [index])
  const tabs = usePageTabs(page.rel, { storageKey: pageTabsStorageKey(page.rel), pageExists, anyWidth: isTopic })
  const { state, enabled } = tabs
  const map = useShellMap(state, props)
  const { actions, handlers, focusPaneId } = useShellActions(tabs, props, map.actions)
  // The callback reads `actions` only when it is called, and does nothing when no pane is in focus
  // mode.
  const session = useShellCiteSession(tabs, () => actions.focus?.onExit())
  const mountedSources = useMountedSourceTabIds(state)
  const labelOf = useSourceLabels()
  useShellRequests(tabs, props)

  // Draws one tab of one pane. The main tab gets the shell's own page, and any other gets a page
  // or a source, told apart by its `rel`. The anchor is passed only to a tab whose `rel` it names,
  // so other tabs do not react to it.
  function contentOf(tab: PageTab, pane: TabPane): ReactNode {
    if (tab.main) {
      const openPage = enabled ? handlers.openInMainPane : handlers.leaveTo
      return <MainTab shell={props} actions={actions} map={map} openPage={openPage} isAlone={!enabled} />
    }
    const active = tab.id === pane.activeId
    const shared = {
      tab,
      handlers,
      anchor: state.anchor?.rel === tab.rel ? state.anchor : null,
      topicRel: page.type === 'question' ? page.rel : undefined,
    }
    if (!isSourceTabRel(tab.rel)) {
      const card = {
        inTopicShell: isTopic,
        canRename: props.onRenameOutput !== undefined,
        outlineOpen: actions.outlineOpen,
      }
      return <PageTabContent {...shared} {...card} active={active} index={index} names={names} />
    }
    // A source that is not among the mounted ones draws nothing, even though its tab is in the
    // strip.
    if (!mountedSources.includes(tab.id)) return null
    // Each pane has an active tab of its own, so two sources can be in view at once. Only the one
    // in the focused pane is passed as `active`; `focused` depends instead on the pane that is
    // shown alone.
    const hasKeys = active && pane.id === state.focusedPane
    return <SourceTabContent {...shared} active={hasKeys} focused={active && pane.id === focusPaneId} />
  }

  // The banner lies over a pane only while its active tab is the source being cited. It goes when
  // the user changes to another tab there, although the session goes on.
  function overlayOf(pane: TabPane): ReactNode {
    if (!session || activeTabOf(state, pane.id)?.rel !== session.sourceRel) return null
    return <CiteBanner title={session.targetTitle} onFinish={useCiteSessionStore.getState().finish} />
  }

  // Undefined when no side tab is active, and also when the active one is not in the index. The
  // local graph then shows the shell's own page and is told so by `isMain`.
  const focusedPage = actions.activeRel === null ? undefined : index.byRel.get(actions.activeRel)
  // A single wide pane moves aside, so that the drawer covers none of its text.
  const hasRoomForDrawer = map.showsDrawer && state.panes.length === 1
  // Without a menu, as in any shell but a topic's, `canOpenPage` below allows every page, since
  // the negation of undefined is true.
  const addMenu = isTopic ? topicAddMenu(props, tabs, actions) : undefined
  // A topic's own summaries are shown here and nowhere else.
  const canOpenPage = (rel: string) => !addMenu?.outputs.some((summary) => summary.rel === rel)
  return (
    <div className="@container flex min-h-0 flex-1 flex-col">
      {head?.(actions)}
      <div className={cn('relative flex min-h-0 flex-1', hasRoomForDrawer && '@4xl:pr-96')}>
        <OpenPageContext value={enabled ? handlers.openInMainPane : null}>
          <TabPanes
            tabs={tabs}
            strip={{
              index,
              mainTitle: title,
              labelOf,
              hideMain: isTopic,
              onOpenPage: handlers.openAlone,
              canOpenPage,
              addMenu,
            }}
            soloPaneId={focusPaneId}
            contentOf={contentOf}
            overlayOf={overlayOf}
          />
        </OpenPageContext>
        {!isTopic && enabled && !actions.focus && (
          <LocalGraphAside
            aside={aside}
            index={index}
            tier={state.panes.length > 1 ? 'text' : 'full'}
            page={focusedPage ?? page}
            isMain={!focusedPage}
            graphHeight={localGraphHeight(props)}
            revealRequest={map.revealRequest}
            onOpenPage={actions.openPeek}
            onGraphContainer={map.setContainer}
            onResetMap={map.handlers.resetView}
          />
        )}
        <MapDrawer
          open={map.showsDrawer}
          graph={<RelationMapContainer height={DRAWER_MAP_HEIGHT + MAP_LEGEND_HEIGHT} onContainer={map.setContainer} />}
          onClose={actions.toggleMap}
          onExpand={map.handlers.expand}
        >
          {map.showsDrawer && left?.(actions.openPeek, actions.activeRel, actions)}
        </MapDrawer>
        {map.isShown && <ShellMap shell={props} tabs={state} map={map} actions={actions} />}
      </div>
    </div>
  )
}

interface MainTabProps {
  shell: DocumentShellProps
  actions: ShellActions
  map: ShellMapState
  /**
   * Opens a link of the text. The text is kept for as long as this function stays the same, so
   * passing a new one on each draw would build the text again every time.
   */
  openPage: OpenInShell
  /** True when there are no tabs and no room at the side: the local graph then stands below the text. */
  isAlone: boolean
}

/**
 * Draws the shell's own page in one of two layouts. With `left`, it is a card with an outline, and
 * a topic without a note shows the map and the topic's list in place of the text. Without `left`,
 * it is a plain column, with the local graph and the `aside` below the text when `isAlone` is set.
 */
function MainTab({ shell, actions, map, openPage, isAlone }: MainTabProps) {
  const { page, title = page.title, header, body, aside, left } = shell
  const scrollRef = useRef<HTMLElement>(null)
  // False only for a topic whose page is marked as having no research note. With no `left` it is
  // true whatever the mark says, so the text of an ordinary page is never replaced by the map.
  const hasNote = !(left && page.noResearchNote)
  // The text is kept, so that a change of tabs does not draw it again, however long it is.
  const text = useMemo(() => hasNote && body?.(openPage), [hasNote, body, openPage])
  // With no text there is nothing to outline, so the card gets null instead of a closed outline.
  const outline = hasNote ? { open: actions.outlineOpen, onToggle: actions.toggleOutline } : null
  return (
    <PaneSection rel={page.rel} scrollRef={scrollRef}>
      {left ? (
        <DocCardLayout header={header} scrollRef={scrollRef} outline={outline}>
          {text}
          {!hasNote && (
            <TopicHomeMapPreview
              title={title}
              empty={map.isEmptyTopic}
              graph={
                actions.mapInline && (
                  <RelationMapContainer height={SHELL_MAP_HEIGHT + MAP_LEGEND_HEIGHT} onContainer={map.setContainer} />
                )
              }
              onExpand={map.handlers.expand}
            >
              {left(actions.openPeek, null, actions)}
            </TopicHomeMapPreview>
          )}
        </DocCardLayout>
      ) : (
        <div className={DOC_COLUMN_CLASS}>
          <div className={DOC_CARD_CLASS}>
            {header}
            {text}
            {isAlone && (
              <aside className="mt-8 overflow-hidden rounded-menu border border-line">
                <RelationMapContainer height={localGraphHeight(shell)} onContainer={map.setContainer} />
                {aside}
              </aside>
            )}
          </div>
        </div>
      )}
    </PaneSection>
  )
}

/** Returns the function that labels the tabs of sources by their titles, also after a source was deleted. */
function useSourceLabels(): (tab: PageTab) => TabLabel | null {
  const { t } = useTranslation('page')
  // Subscribes to the books, so that a tab gets its new label when a title changes or the library
  // has been loaded.
  const books = useBookStore((state) => state.books)
  return ({ rel }) => {
    const bookId = bookIdFromTabRel(rel)
    if (bookId === null) return null
    // `||` also passes over an empty title: first the title in the library, then the one kept for
    // a removed source, then the general word for a source.
    const title = booksById(books).get(bookId)?.title || removedBookTitle(bookId) || t('shell.source')
    return { title, tooltip: title }
  }
}

/**
 * Builds the menu from the index on each draw. Knowledge of a type other than concept or entity is
 * left out. The main tab does not count among the open pages, since it is the topic itself.
 */
function topicAddMenu(shell: DocumentShellProps, { state }: PageTabs, actions: ShellActions): AddMenuModel {
  const { page, title = page.title, index } = shell
  const knowledge = topicKnowledge(index, page.rel)
  return {
    outputs: topicOutputs(index, page.rel),
    concepts: knowledge.filter(({ type }) => type === 'concept'),
    entities: knowledge.filter(({ type }) => type === 'entity'),
    openRels: new Set(allTabs(state).flatMap(({ rel, main }) => (main ? [] : [rel]))),
    onOpen: actions.openPeek,
    // The shell may have been given no handler; the entry then does nothing. The same holds for
    // new knowledge below.
    onNewSummary: () => shell.onNewOutput?.(),
    onNewKnowledge: (kind, name) => shell.onNewKnowledge?.(kind, name),
    // Opens a page that exists already, and tells the user when it belongs elsewhere. In the topic
    // "Sea", a page of the topic "Ice" opens with a message that names both the page and "Ice"; a
    // page of "Sea", one without a topic or one that is not in the index opens silently. Topics
    // are compared by name, so a `title` that differs from the topic's name would bring up the
    // message for its own pages too.
    onOpenExisting(rel) {
      actions.openPeek(rel)
      const opened = index.byRel.get(rel)
      if (!opened?.topic || opened.topic === title) return
      toast(i18n.t('page:tabs.openedExisting', { title: opened.title, topic: opened.topic }))
    },
  }
}
