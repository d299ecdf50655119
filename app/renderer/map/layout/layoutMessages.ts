// What the layout worker is asked, once, and what it answers.

import type { Positions, Size } from '../mapBoxes.ts'

/** A node with none of the three stands between topics. */
export interface LayoutFlags {
  /** The topic that it is a member of. */
  cluster?: string
  near?: string
  unclassified?: true
}

export interface LayoutNode extends Size, LayoutFlags {
  id: string
}

export interface LayoutEdge {
  source: string
  target: string
}

export interface LayoutWorkerRequest {
  nodes: readonly LayoutNode[]
  /** The topics. */
  clusters: ReadonlyArray<{ id: string }>
  edges: readonly LayoutEdge[]
  /** The points that are known from earlier. */
  positions: Positions
}

/** A point for every node and every topic of the request. */
export type LayoutWorkerReply = Positions
