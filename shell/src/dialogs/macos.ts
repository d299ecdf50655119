// The dialogs of macOS, through its scripting. The script is fixed: what to show reaches it as one argument.

import { dialogFailure, type RunProgram, startingPlace } from './program.ts'
import type { Dialogs } from './types.ts'

// Runs in osascript. -128 is the system's number for "User canceled".
const SCRIPT = `
function run([request]) {
  const { command, message, options, folder } = JSON.parse(request)
  const app = Application.currentApplication()
  app.includeStandardAdditions = true
  app.activate()
  if (folder) options.defaultLocation = Path(folder)
  try {
    if (command === 'displayDialog') {
      app.displayDialog(message, options)
      return '[]'
    }
    const chosen = app[command](options)
    return JSON.stringify((Array.isArray(chosen) ? chosen : [chosen]).map((path) => path.toString()))
  } catch (error) {
    if (error.errorNumber === -128) return 'null'
    throw error
  }
}`

interface Request {
  command: 'chooseFile' | 'chooseFolder' | 'chooseFileName' | 'displayDialog'
  message?: string
  folder?: string | undefined
  options: Record<string, unknown>
}

export function macDialogs(run: RunProgram): Dialogs {
  /** Returns the chosen paths, or null after a cancel. */
  async function show(request: Request): Promise<string[] | null> {
    const ending = await run('/usr/bin/osascript', ['-l', 'JavaScript', '-e', SCRIPT, JSON.stringify(request)])
    if (ending.code !== 0) throw dialogFailure('osascript', ending)
    return JSON.parse(ending.output)
  }

  return {
    async open({ directory, multiple, filters = [], title, defaultPath }) {
      const { folder } = await startingPlace(defaultPath)
      const options: Request['options'] = { withPrompt: title, multipleSelectionsAllowed: multiple ?? false }
      const extensions = filters.flatMap((filter) => filter.extensions)
      // A first type of four letters would be taken for an old type code, so one that matches nothing goes before.
      if (!directory && extensions.length > 0 && !extensions.includes('*')) options.ofType = ['///', ...extensions]
      return (await show({ command: directory ? 'chooseFolder' : 'chooseFile', folder, options })) ?? []
    },

    async save({ title, defaultPath }) {
      const { folder, name } = await startingPlace(defaultPath)
      const options = { withPrompt: title, defaultName: name || undefined }
      const chosen = await show({ command: 'chooseFileName', folder, options })
      return chosen?.[0] ?? null
    },

    async ask({ message, title, okLabel, cancelLabel }) {
      const buttons = { buttons: [cancelLabel, okLabel], cancelButton: 1, defaultButton: 2 }
      return (await show({ command: 'displayDialog', message, options: { withTitle: title, ...buttons } })) !== null
    },
  }
}
