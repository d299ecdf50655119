// Asks whether git may run the programs that a wiki folder brings. `FolderProgramsDialog` shows the question.

import { create } from 'zustand'
import { invoke } from '../platform/index.ts'

export interface ProgramsQuestion {
  folder: string
  /** A line for each program. */
  programs: readonly string[]
  answer(isAllowed: boolean): void
}

export const useProgramsQuestion = create<{ question: ProgramsQuestion | null }>(() => ({ question: null }))

/** Returns true if the folder brings no programs, or the user allows them. A yes is remembered. */
export async function allowsPrograms(folder: string, programs: string[]): Promise<boolean> {
  if (programs.length === 0) return true
  const isAllowed = await new Promise<boolean>((answer) =>
    useProgramsQuestion.setState({ question: { folder, programs, answer } }),
  )
  useProgramsQuestion.setState({ question: null })
  if (isAllowed) await invoke('wiki_allow_programs', { root: folder, programs })
  return isAllowed
}
