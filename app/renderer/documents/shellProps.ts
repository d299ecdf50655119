// What a screen hands the document shell, and what the shell lets the screen's header and listing do in return.

import type { ReactNode } from 'react'
import type { ReaderPosition } from '../library/position.ts'
import type { OutputMapOptions } from '../map/canvas/knowledgeMapProps.ts'
import type { OpenBookRequest } from '../navigation/routes.ts'
import type { TitleIndex } from '../wiki/links.ts'
import type { RelationMap } from '../wiki/relationMap.ts'
import type { OpenTabOptions } from '../wiki/tabs/tabsState.ts'
import type { WikiIndex, WikiPageEntry } from '../wiki/wikiIndex.ts'

/** `rel` is a page's path or a `bookTabRel`. */
export type OpenInShell = (rel: string, options?: OpenTabOptions) => void

export interface MapActions {
  /** Whether a topic's map drawer is asked for. */
  mapOpen: boolean
  toggleMap(): void
  /** The main tab of a topic without a research note is showing: map and listing stand in place of the note. */
  mapInline: boolean
  /** What a topic's listing is made from; empty in any other shell. */
  mapGraph: RelationMap
}

export interface ShellActions extends MapActions {
  /** Opens a tab; where tabs are not in use, leaves the shell for that page or source. */
  openPeek: OpenInShell
  /** A source gets all the room there is: focus mode, or where it is not read in a tab, the reader. Any page leaves. */
  openAlone(rel: string): void
  /** Shows the main tab. */
  openNote(): void
  /** Saves the page first, and returns false when that failed and the user chose to keep it open. */
  closeRel(rel: string): Promise<boolean>
  /** What the focused pane shows; null for the main tab. */
  activeRel: string | null
  outlineOpen: boolean
  toggleOutline(): void
  /** Set while one source fills the shell. */
  focus: { title: string; onExit(): void } | null
}

/** A shell that is given `left` is a topic's. The other props come with it. */
export interface TopicShellProps {
  /** The strip above the panes. */
  head?: ((actions: ShellActions) => ReactNode) | undefined
  /** The listing of what belongs to the topic. */
  left?: ((openPeek: OpenInShell, activeRel: string | null, actions: ShellActions) => ReactNode) | undefined
  /** Returns the summary's new path, or null after telling the user why it has none. */
  onRenameOutput?: ((rel: string, title: string, flush: () => Promise<boolean>) => Promise<string | null>) | undefined
  onNewOutput?: (() => void) | undefined
  onNewKnowledge?: ((kind: 'concept' | 'entity', name: string) => void) | undefined
  /** Each `seq` opens its source once. */
  openBookRequest?: OpenBookRequest | undefined
  onOpenBookHandled?: (() => void) | undefined
}

export interface DocumentShellProps extends TopicShellProps {
  /** The page of the main tab. */
  page: WikiPageEntry
  title?: string | undefined
  header?: ReactNode
  /** The body's links must go through the function that it is given. */
  body?: ((openPage: OpenInShell) => ReactNode) | undefined
  /** Side facts of the page. */
  aside?: ReactNode
  index: WikiIndex
  names: TitleIndex
  /** These two leave the shell. */
  onOpenPage(rel: string): void
  onOpenBook(bookId: string, options?: { position?: ReaderPosition }): void
  /** For the knowledge map, as is `beforeOpenMap`, which must succeed before the map may cover the window. */
  outputMap?: OutputMapOptions | undefined
  beforeOpenMap?: (() => Promise<void>) | undefined
}
