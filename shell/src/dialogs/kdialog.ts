// The dialogs of KDE, through kdialog.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { dialogFailure, type RunProgram, startingPlace } from './program.ts'
import type { Dialogs, FileFilter } from './types.ts'

export function kdialogDialogs(run: RunProgram): Dialogs {
  /** Returns what the user chose, or null after a cancel. */
  async function show(args: string[], title?: string): Promise<string | null> {
    const ending = await run('kdialog', title ? [`--title=${title}`, ...args] : args)
    // A question ends with 1 after its second button, with 2 when its window was closed.
    if (ending.code === 1 || ending.code === 2) return null
    if (ending.code !== 0) throw dialogFailure('kdialog', ending)
    return ending.output.replace(/\n$/, '')
  }

  return {
    async open({ directory, multiple, filters, title, defaultPath }) {
      const { folder = homedir() } = await startingPlace(defaultPath)
      if (directory) {
        const chosen = await show(['--getexistingdirectory', '--', folder], title)
        return chosen ? [chosen] : []
      }
      const several = multiple ? ['--multiple', '--separate-output'] : []
      const args = [...several, '--getopenfilename', '--', join(folder, '/'), ...filterArguments(filters)]
      const chosen = await show(args, title)
      if (!chosen) return []
      // Every path begins a line, but a line break may also belong to a name.
      return multiple ? chosen.split(/\n(?=\/)/) : [chosen]
    },

    async save({ filters, title, defaultPath }) {
      const { folder = homedir(), name } = await startingPlace(defaultPath)
      const args = ['--getsavefilename', '--', join(folder, '/', name), ...filterArguments(filters)]
      return (await show(args, title)) || null
    },

    async ask({ message, title, okLabel, cancelLabel }) {
      const labels = [`--yes-label=${labelText(okLabel)}`, `--no-label=${labelText(cancelLabel)}`]
      return (await show([...labels, `--yesno=${plainText(message)}`], title)) !== null
    },
  }
}

/** One ampersand would mark the letter that works with Alt. */
const labelText = (text: string) => text.replaceAll('&', '&&')

/** Text that looks like HTML is shown as HTML, and a backslash begins an escape, so both are written out. */
function plainText(text: string): string {
  const escaped = text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('\\', '\\\\')
  return `<p style="white-space:pre-wrap">${escaped}</p>`
}

function filterArguments(filters: FileFilter[] = []): string[] {
  const lines = filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`))
    return `${name.replace(/[()|\n]/g, ' ')} (${patterns.join(' ')})`
  })
  return lines.length > 0 ? [lines.join('\n')] : []
}
