// Dialogs on Linux come from whichever program the desktop brought along.

import { spawnSync } from 'node:child_process'
import { kdialogDialogs } from './kdialog.ts'
import type { RunProgram } from './program.ts'
import type { Dialogs } from './types.ts'
import { zenityDialogs } from './zenity.ts'

export function linuxDialogs(run: RunProgram): Dialogs {
  const runInUtf8: RunProgram = (program, args, environment) => run(program, args, { ...utf8Locale(), ...environment })
  const choices = [zenityDialogs(runInUtf8), kdialogDialogs(runInUtf8)]

  async function firstInstalled<T>(show: (dialogs: Dialogs) => Promise<T>): Promise<T> {
    for (const dialogs of choices) {
      try {
        return await show(dialogs)
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
      }
    }
    throw new Error('No program that shows dialogs was found. Please install zenity or kdialog.')
  }

  return {
    open: (options) => firstInstalled((dialogs) => dialogs.open(options)),
    save: (options) => firstInstalled((dialogs) => dialogs.save(options)),
    ask: (options) => firstInstalled((dialogs) => dialogs.ask(options)),
  }
}

/** In a locale that is not UTF-8 the programs refuse letters beyond ASCII in arguments and lose them in paths. */
function utf8Locale(): NodeJS.ProcessEnv {
  const { LC_ALL, LC_CTYPE, LANG } = process.env
  if (!/utf-?8/i.test(LC_ALL || LC_CTYPE || LANG || ''))
    return { LC_ALL: '', LC_CTYPE: 'C.UTF-8', LANG: LC_ALL || LANG }
  return isLocaleInstalled() ? {} : { LC_ALL: 'C.UTF-8' }
}

/** Small installations lack the locale that LANG names. Programs then run in the locale "C", which knows only ASCII. */
function isLocaleInstalled(): boolean {
  const { stdout } = spawnSync('locale', ['charmap'], { encoding: 'utf8' })
  return !stdout || /utf-?8/i.test(stdout)
}
