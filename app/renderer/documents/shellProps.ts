// The props that a screen hands the document shell, and the actions that the shell offers to the screen's header and
// listing in return.

import type { KnowledgeKind } from '@quillmere/core/wiki/pageTypes.ts'
import type { ReactNode } from 'react'
import type { ReaderPosition } from '../library/position.ts'
import type { OutputMapOptions } from '../map/canvas/knowledgeMapProps.ts'
import type { OpenBookRequest } from '../navigation/routes.ts'
import type { TitleIndex } from '../wiki/links.ts'
import type { RelationMap } from '../wiki/relationMap.ts'
import type { OpenTabOptions } from '../wiki/tabs/tabsState.ts'
import type { WikiIndex, WikiPageEntry } from '../wiki/wikiIndex.ts'

/** Opens a page or a source. `rel` is a page's path or a `bookTabRel`. */
export type OpenInShell = (rel: string, options?: OpenTabOptions) => void

export interface MapActions {
  /** True while the user wants a topic's map drawer. */
  mapOpen: boolean
  toggleMap(): void
  /**
   * True while the main tab of a topic without a research note is showing: map and listing stand in place of the note.
   */
  mapInline: boolean
  /** The graph from which a topic's listing is made; empty in any other shell. */
  mapGraph: RelationMap
}

export interface ShellActions extends MapActions {
  /** Opens a tab. Where tabs are not in use, leaves the shell for that page or source. */
  openPeek: OpenInShell
  /**
   * Gives a source all the room there is: focus mode, or the reader if it is not read in a tab. A page opens outside
   * the shell.
   */
  openAlone(rel: string): void
  /** Shows the main tab. */
  openNote(): void
  /**
   * Closes the tab of a page after saving it. Resolves to false when that failed and the user chose to keep it open.
   */
  closeRel(rel: string): Promise<boolean>
  /** The page or source that the focused pane shows; null for the main tab. */
  activeRel: string | null
  outlineOpen: boolean
  toggleOutline(): void
  /** The source that fills the shell, if one does. */
  focus: { title: string; onExit(): void } | null
}

/** The props of a topic's shell, which is one that is given `left`. */
export interface TopicShellProps {
  /** The strip above the panes. */
  head?: ((actions: ShellActions) => ReactNode) | undefined
  /** The listing of what belongs to the topic. */
  left?: ((openPeek: OpenInShell, activeRel: string | null, actions: ShellActions) => ReactNode) | undefined
  /** Renames a summary. Returns its new path, or null after telling the user why it has none. */
  onRenameOutput?: ((rel: string, title: string, flush: () => Promise<boolean>) => Promise<string | null>) | undefined
  onNewOutput?: (() => void) | undefined
  onNewKnowledge?: ((kind: KnowledgeKind, name: string) => void) | undefined
  /** The source to open. Each `seq` opens it once. */
  openBookRequest?: OpenBookRequest | undefined
  onOpenBookHandled?: (() => void) | undefined
}

export interface DocumentShellProps extends TopicShellProps {
  /** The page of the main tab. */
  page: WikiPageEntry
  title?: string | undefined
  header?: ReactNode
  /** Draws the body, whose links must go through the function that it is given. */
  body?: ((openPage: OpenInShell) => ReactNode) | undefined
  /** The facts at the side of the page. */
  aside?: ReactNode
  index: WikiIndex
  names: TitleIndex
  /** These two functions leave the shell. */
  onOpenPage(rel: string): void
  onOpenBook(bookId: string, options?: { position?: ReaderPosition }): void
  /** The options of the knowledge map. `beforeOpenMap` must succeed before the map may cover the window. */
  outputMap?: OutputMapOptions | undefined
  beforeOpenMap?: (() => Promise<void>) | undefined
}
