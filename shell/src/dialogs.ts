// The system's own dialogs.

import { preparedDialogs } from './dialogs/answers.ts'
import { linuxDialogs } from './dialogs/linux.ts'
import { macDialogs } from './dialogs/macos.ts'
import { runProgram } from './dialogs/program.ts'
import { windowsDialogs } from './dialogs/windows.ts'

export interface FileFilter {
  name: string
  /** Without the dot. */
  extensions: string[]
}

export interface OpenOptions {
  directory?: boolean
  multiple?: boolean
  filters?: FileFilter[]
  title?: string
  defaultPath?: string
}

export interface SaveOptions {
  filters?: FileFilter[]
  title?: string
  defaultPath?: string
}

export interface QuestionOptions {
  message: string
  title?: string
  okLabel: string
  cancelLabel: string
}

/** A dialog that could not be shown rejects; only the user's own cancel answers as one. */
export interface Dialogs {
  /** The chosen paths; empty when the user cancels. */
  open(options: OpenOptions): Promise<string[]>
  save(options: SaveOptions): Promise<string | null>
  /** True only for the OK button. */
  ask(options: QuestionOptions): Promise<boolean>
}

export interface DialogSettings {
  /** For tests: answers from this file, one JSON value a line, in place of dialogs. */
  answersFile?: string | undefined
}

export function createDialogs({ answersFile }: DialogSettings = {}): Dialogs {
  if (answersFile) return preparedDialogs(answersFile)
  if (process.platform === 'darwin') return macDialogs(runProgram)
  if (process.platform === 'win32') return windowsDialogs(runProgram)
  return linuxDialogs(runProgram)
}
