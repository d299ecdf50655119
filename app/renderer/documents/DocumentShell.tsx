// The frame of the page route: one wiki page, and the pages and sources that the user opens beside it.
//
// A topic's shell (one that is given `left`) has tabs at any width, hides the main tab from its strips and shows pages
// as cards. Any other has tabs only on a wide window; on a narrow one its links leave the shell.

import { type ReactNode, useCallback, useMemo, useRef } from 'react'
import { toast } from 'sonner'
import { useCiteSessionStore } from '../editor/cite/citeSession.ts'
import { OpenPageContext } from '../editor/cite/useOpenPage.ts'
import { i18n } from '../i18n/index.ts'
import { useBookStore } from '../library/useBookStore.ts'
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

export function DocumentShell(props: DocumentShellProps) {
  const { page, title = page.title, head, left, aside, index, names } = props
  const isTopic = left !== undefined
  const pageExists = useCallback((rel: string) => isSourceTabRel(rel) || index.byRel.has(rel), [index])
  const tabs = usePageTabs(page.rel, { storageKey: pageTabsStorageKey(page.rel), pageExists, anyWidth: isTopic })
  const { state, enabled } = tabs
  const { actions, handlers, focusPaneId } = useShellActions(tabs, props)
  const session = useShellCiteSession(tabs, () => actions.focus?.onExit())
  const mountedSources = useMountedSourceTabIds(state)
  const labelOf = useSourceLabels()
  useShellRequests(tabs, props)

  function contentOf(tab: PageTab, pane: TabPane): ReactNode {
    if (tab.main) {
      const openPage = enabled ? handlers.openInMainPane : handlers.leaveTo
      return <MainTab shell={props} actions={actions} openPage={openPage} footer={!enabled && aside} />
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
    if (!mountedSources.includes(tab.id)) return null
    const hasKeys = active && pane.id === state.focusedPane
    return <SourceTabContent {...shared} active={hasKeys} focused={active && pane.id === focusPaneId} />
  }

  function overlayOf(pane: TabPane): ReactNode {
    if (!session || activeTabOf(state, pane.id)?.rel !== session.sourceRel) return null
    return <CiteBanner title={session.targetTitle} onFinish={useCiteSessionStore.getState().finish} />
  }

  const addMenu = isTopic ? topicAddMenu(props, tabs, actions) : undefined
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      {head?.(actions)}
      <div className="flex min-h-0 flex-1">
        <OpenPageContext value={enabled ? handlers.openInMainPane : null}>
          <TabPanes
            tabs={tabs}
            strip={{ index, mainTitle: title, labelOf, hideMain: isTopic, onOpenPage: handlers.leaveTo, addMenu }}
            soloPaneId={focusPaneId}
            contentOf={contentOf}
            overlayOf={overlayOf}
          />
        </OpenPageContext>
        {aside && enabled && !actions.focus && (
          <aside className={cn('overflow-y-auto border-line border-l p-5', state.panes.length > 1 ? 'w-60' : 'w-100')}>
            {aside}
          </aside>
        )}
      </div>
    </div>
  )
}

interface MainTabProps {
  shell: DocumentShellProps
  actions: ShellActions
  openPage: OpenInShell
  footer: ReactNode
}

function MainTab({ shell, actions, openPage, footer }: MainTabProps) {
  const { page, header, body, left } = shell
  const scrollRef = useRef<HTMLElement>(null)
  const hasNote = !(left && page.noResearchNote)
  // A change of tabs leaves the page's text alone, however long it is.
  const text = useMemo(() => hasNote && body?.(openPage), [hasNote, body, openPage])
  const outline = hasNote ? { open: actions.outlineOpen, onToggle: actions.toggleOutline } : null
  return (
    <PaneSection rel={page.rel} scrollRef={scrollRef}>
      {left ? (
        <DocCardLayout header={header} scrollRef={scrollRef} outline={outline}>
          {text}
          {left(actions.openPeek, null, actions)}
        </DocCardLayout>
      ) : (
        <div className={DOC_COLUMN_CLASS}>
          <div className={DOC_CARD_CLASS}>
            {header}
            {text}
            {footer}
          </div>
        </div>
      )}
    </PaneSection>
  )
}

/** A source tab is called by its book's title. */
function useSourceLabels(): (tab: PageTab) => TabLabel | null {
  const books = useBookStore((state) => state.books)
  return ({ rel }) => {
    const bookId = bookIdFromTabRel(rel)
    if (bookId === null) return null
    const title = books.find(({ id }) => id === bookId)?.title ?? bookId
    return { title, tooltip: title }
  }
}

function topicAddMenu(shell: DocumentShellProps, { state }: PageTabs, actions: ShellActions): AddMenuModel {
  const { page, title = page.title, index } = shell
  const knowledge = topicKnowledge(index, page.rel)
  return {
    outputs: topicOutputs(index, page.rel),
    concepts: knowledge.filter(({ type }) => type === 'concept'),
    entities: knowledge.filter(({ type }) => type === 'entity'),
    openRels: new Set(allTabs(state).flatMap(({ rel, main }) => (main ? [] : [rel]))),
    onOpen: actions.openPeek,
    onNewSummary: () => shell.onNewOutput?.(actions),
    onNewKnowledge: (kind, name) => shell.onNewKnowledge?.(actions, kind, name),
    onOpenExisting(rel) {
      actions.openPeek(rel)
      const opened = index.byRel.get(rel)
      if (!opened?.topic || opened.topic === title) return
      toast(i18n.t('page:tabs.openedExisting', { title: opened.title, topic: opened.topic }))
    },
  }
}
