// What the dialogs of the three systems share: running a program, and the place where a file dialog starts.

import { execFile } from 'node:child_process'
import { stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute } from 'node:path'

export interface Ending {
  code: number
  output: string
  errors: string
}

/** Rejects when the program cannot be started or is killed; with ENOENT when it is not installed. */
export type RunProgram = (program: string, args: string[], environment?: NodeJS.ProcessEnv) => Promise<Ending>

export const runProgram: RunProgram = (program, args, environment) =>
  new Promise((resolve, reject) => {
    // No `windowsHide`: on Windows it would hide the dialog along with the console.
    const settings = { env: { ...process.env, ...environment }, maxBuffer: Number.POSITIVE_INFINITY }
    const child = execFile(program, args, settings, (error, output, errors) => {
      process.off('exit', close)
      if (!error) resolve({ code: 0, output, errors })
      else if (typeof error.code === 'number') resolve({ code: error.code, output, errors })
      else reject(error)
    })
    const close = () => child.kill()
    process.once('exit', close)
  })

export function dialogFailure(program: string, { code, errors }: Ending): Error {
  return new Error(`The dialog could not be shown: ${program} ended with code ${code}. ${errors.trim().slice(-500)}`)
}

/** Returns the nearest existing folder of a path that may not exist, and the file name that the path suggests. */
export async function startingPlace(path = ''): Promise<{ folder?: string; name: string }> {
  if (!isAbsolute(path)) return { name: basename(path) }
  if (await isFolder(path)) return { folder: path, name: '' }
  let folder = dirname(path)
  while (folder !== dirname(folder) && !(await isFolder(folder))) folder = dirname(folder)
  return { folder, name: basename(path) }
}

async function isFolder(path: string): Promise<boolean> {
  const found = await stat(path).catch(() => null)
  return found?.isDirectory() ?? false
}
