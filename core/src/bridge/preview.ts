// The state of the source tree from which a development build runs.

export interface PreviewBranch {
  name: string
  /** A short hash, like every `sha` in this file. */
  sha: string
  subject: string
  /** Seconds since the epoch. */
  committedAt: number
}

export interface PreviewState {
  /** True for the working tree that is reserved for looking at other branches. */
  isPreview: boolean
  headSha: string
  currentBranch: string | null
  /** True if there are changes that are not committed. */
  dirty: boolean
  /** The branches, the last changed first. */
  branches: PreviewBranch[]
}
