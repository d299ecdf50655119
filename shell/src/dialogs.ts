// The system's own dialogs.

import { preparedDialogs } from './dialogs/answers.ts'
import { linuxDialogs } from './dialogs/linux.ts'
import { macDialogs } from './dialogs/macos.ts'
import { runProgram } from './dialogs/program.ts'
import type { Dialogs } from './dialogs/types.ts'
import { windowsDialogs } from './dialogs/windows.ts'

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
