// The props of the knowledge map. The first five are what `useRelationMap` returns.

import type { RelationMap } from '../../wiki/relationMap.ts'
import type { WikiPageEntry } from '../../wiki/wikiIndex.ts'

/** The pages that a summary cites, and the way to cite another. Only for the map of a summary. */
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

  /** Draws the map into `container`, or nothing while that is missing. Without it, the map is a dialog. */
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
  /** If given, only these nodes are drawn and found. */
  scope?: ReadonlySet<string> | null | undefined
  /** If given, all other nodes are drawn faint. */
  emphasis?: ReadonlySet<string> | null | undefined
  output?: OutputMapOptions | undefined

  onExpand?: (() => void) | undefined
  onClose?: (() => void) | undefined
  onOpenPage(rel: string): void
  onOpenBook(bookId: string): void
}
