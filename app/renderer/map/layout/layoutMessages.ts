// The one request to the layout worker, and its reply.

import type { Positions, Size } from '../mapBoxes.ts'

/** A node without any of these fields lies between topics. */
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
  /** The positions from earlier layouts. */
  positions: Positions
}

/** A point for every node and every topic of the request. */
export type LayoutWorkerReply = Positions
