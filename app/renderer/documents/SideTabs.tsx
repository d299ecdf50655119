// The contents of the tabs beside the main one: a page or a source. A tab is drawn again only when something of its own
// changes, so that neither a key in the main page nor a switch between other tabs costs it anything.

import { memo } from 'react'
import type { TitleIndex } from '../wiki/links.ts'
import { bookIdFromTabRel, bookTabRel, type PageTab, type TabAnchor } from '../wiki/tabs/tabsState.ts'
import type { WikiIndex } from '../wiki/wikiIndex.ts'
import { PagePeekPane, type PagePeekPaneProps } from './page/PagePeekPane.tsx'
import { ShellPageCard } from './page/ShellPageCard.tsx'
import { SourcePane } from './SourcePane.tsx'
import type { TabHandlers } from './useShellActions.ts'

interface SideTabProps {
  tab: PageTab
  handlers: TabHandlers
  /** The place to scroll to; null unless it is meant for this tab. */
  anchor: TabAnchor | null
  topicRel: string | undefined
}

interface PageTabProps extends SideTabProps {
  /** True for the tab that its pane shows. */
  active: boolean
  index: WikiIndex
  names: TitleIndex
  inTopicShell: boolean
  canRename: boolean
  outlineOpen: boolean
}

export const PageTabContent = memo(function PageTabContent(props: PageTabProps) {
  const { tab, handlers, anchor, index } = props
  const page = index.byRel.get(tab.rel)
  const pane: PagePeekPaneProps = {
    rel: tab.rel,
    page,
    names: props.names,
    // A topic without a note is only read here: its own page shows no text, and so nothing that was written in this
    // tab.
    readOnly: tab.readOnly || page?.noResearchNote,
    // A page that was opened in the background cannot scroll until it is shown.
    locate: props.active && anchor?.blockId ? { blockId: anchor.blockId, seq: anchor.seq } : null,
    onLocated: handlers.clearAnchor,
    onOpenPeek: (rel, options) => handlers.followLinkInTab(tab.id, rel, options),
    onOpenBook: handlers.followSourceLink,
  }
  if (!props.inTopicShell) return <PagePeekPane {...pane} />

  const openSource = (bookId: string) => handlers.openPeek(bookTabRel(bookId))
  return (
    <ShellPageCard
      {...pane}
      index={index}
      active={props.active}
      topicRel={props.topicRel}
      startEditing={tab.startEditing}
      focusTitle={tab.focusTitle}
      outline={{ open: props.outlineOpen, onToggle: handlers.toggleOutline }}
      onStartedEditing={() => handlers.clearStartEditing(tab.id)}
      onOpenSource={openSource}
      onOpenMaterial={openSource}
      onOpenTopic={handlers.openTopic}
      onRenameOutput={props.canRename ? handlers.renameOutput : undefined}
    />
  )
})

interface SourceTabProps extends SideTabProps {
  /** True for the active tab of the focused pane, which takes the reader's keys. */
  active: boolean
  /** True while the source fills the shell. */
  focused: boolean
}

export const SourceTabContent = memo(function SourceTabContent(props: SourceTabProps) {
  const { tab, handlers, anchor, topicRel, active, focused } = props
  return (
    <SourcePane
      bookId={bookIdFromTabRel(tab.rel) ?? ''}
      active={active}
      focused={focused}
      topicRel={topicRel}
      locate={anchor?.position}
      onLocated={handlers.clearAnchor}
      onFocusIn={() => handlers.focusPaneOf(tab.id)}
      onToggleFocus={() => handlers.toggleFocusMode(tab.id)}
      onOpenTopic={handlers.openTopic}
      onRead={() => handlers.leaveTo(tab.rel)}
    />
  )
})
