// What a development build tells about the source tree that it runs from.

export interface PreviewBranch {
  name: string
  /** Short, as everywhere here. */
  sha: string
  subject: string
  /** Seconds since the epoch. */
  committedAt: number
}

export interface PreviewState {
  /** The tree is the one kept for looking at other branches. */
  isPreview: boolean
  headSha: string
  currentBranch: string | null
  /** There are changes that no commit holds. */
  dirty: boolean
  /** The last changed first. */
  branches: PreviewBranch[]
}
