// Asks whether a folder that brings a git history may become the wiki. `GitHistoryDialog` shows the question.

import { create } from 'zustand'

export interface GitHistoryQuestion {
  folder: string
  answer(isAllowed: boolean): void
}

export const useGitHistoryQuestion = create<{ question: GitHistoryQuestion | null }>(() => ({ question: null }))

/** Returns true if the user trusts whoever made the folder: git runs the programs that its history names. */
export async function allowsGitHistory(folder: string): Promise<boolean> {
  const isAllowed = await new Promise<boolean>((answer) =>
    useGitHistoryQuestion.setState({ question: { folder, answer } }),
  )
  useGitHistoryQuestion.setState({ question: null })
  return isAllowed
}
