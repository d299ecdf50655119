// What a host tells the knowledge map. The first five props are the answer of `useRelationMap`.

import type { RelationMap } from '../../wiki/relationMap.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'

/** What the knowledge map needs to show a summary's citations, and to add one. */
export interface OutputMapOptions {
  citedRels: readonly string[]
  citedBlocks: ReadonlyMap<string, readonly string[]>
  onCite(page: WikiPageEntry): void
  onBrowse(): void
}

export interface KnowledgeMapProps {
  root: string
  graph: RelationMap
  canPrune: boolean
  loading?: boolean | undefined
  error?: string | null | undefined

  /** Draws into `container`, and nothing while there is none. Otherwise the map is a dialog over the window. */
  embedded?: boolean | undefined
  container?: Element | null | undefined
  /** The node that the map is about. An embedded map with a centre is a local graph. */
  centerId?: string | null | undefined
  /** A local graph without its header, `height` px high. */
  bare?: boolean | undefined
  height?: number | undefined
  /** Each change resets the view. */
  homeRequest?: number | undefined

  /** The pages that are open in other tabs get a ring. */
  openRels?: ReadonlySet<string> | undefined
  /** The only nodes that are drawn and found. */
  scope?: ReadonlySet<string> | null | undefined
  /** All other nodes are drawn faint. */
  emphasis?: ReadonlySet<string> | null | undefined
  output?: OutputMapOptions | undefined

  onExpand?: (() => void) | undefined
  onClose?: (() => void) | undefined
  onOpenPage(rel: string): void
  onOpenBook(bookId: string): void
}
