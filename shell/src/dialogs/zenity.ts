// The dialogs of GNOME and its relatives, through zenity 3 and 4.

import { homedir } from 'node:os'
import { join } from 'node:path'
import { dialogFailure, type RunProgram, startingPlace } from './program.ts'
import type { Dialogs, FileFilter } from './types.ts'

// Unless told otherwise, zenity ends with 1 for a cancel and for a missing display alike.
const CANCELLED = 100
const environment = { ZENITY_CANCEL: `${CANCELLED}`, ZENITY_ESC: `${CANCELLED}` }

// The separator between several paths, which no path contains.
const SEPARATOR = '/./'

export function zenityDialogs(run: RunProgram): Dialogs {
  /** Returns what the user chose, or null after a cancel. */
  async function show(args: string[], title?: string): Promise<string | null> {
    const ending = await run('zenity', title ? [...args, `--title=${title}`] : args, environment)
    if (ending.code === CANCELLED) return null
    if (ending.code !== 0) throw dialogFailure('zenity', ending)
    return ending.output.replace(/\n$/, '')
  }

  return {
    async open({ directory, multiple, filters, title, defaultPath }) {
      const { folder = homedir() } = await startingPlace(defaultPath)
      const args = ['--file-selection', `--filename=${join(folder, '/')}`]
      if (multiple) args.push('--multiple', `--separator=${SEPARATOR}`)
      args.push(...(directory ? ['--directory'] : filterArguments(filters)))
      const chosen = await show(args, title)
      return chosen ? chosen.split(SEPARATOR) : []
    },

    async save({ filters, title, defaultPath }) {
      const { folder = homedir(), name } = await startingPlace(defaultPath)
      const args = ['--file-selection', '--save', `--filename=${join(folder, '/', name)}`, ...filterArguments(filters)]
      // Version 4 always asks before a file is replaced, and says that it will refuse this option one day.
      const version = await run('zenity', ['--version'])
      if (version.output.startsWith('3.')) args.push('--confirm-overwrite')
      return (await show(args, title)) || null
    },

    async ask({ message, title, okLabel, cancelLabel }) {
      const labels = [`--ok-label=${labelText(okLabel)}`, `--cancel-label=${labelText(cancelLabel)}`]
      return (await show(['--question', '--no-markup', `--text=${message}`, ...labels], title)) !== null
    },
  }
}

/** One underscore would mark the letter that works with Alt. */
const labelText = (text: string) => text.replaceAll('_', '__')

function filterArguments(filters: FileFilter[] = []): string[] {
  return filters.map(({ name, extensions }) => {
    const patterns = extensions.map((extension) => (extension === '*' ? '*' : `*.${inAnyCase(extension)}`))
    return `--file-filter=${name.replaceAll('|', '/')} | ${patterns.join(' ')}`
  })
}

/** `pdf` becomes `[pP][dD][fF]`: patterns tell capitals apart, people do not. */
const inAnyCase = (text: string) =>
  text.toLowerCase().replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`)
