// Hands a link or a file to the system's default program for it, or to the one that the caller names.

import { spawn } from 'node:child_process'
import { isAbsolute } from 'node:path'

export function openExternal(target: string, chosenProgram?: string): Promise<void> {
  const [program, ...args] = chosenProgram ? [chosenProgram, target] : openerFor(target)
  return new Promise((resolve, reject) => {
    const child = spawn(program as string, args, {
      stdio: 'ignore',
      detached: true,
      windowsVerbatimArguments: program === 'explorer',
    })
    child.once('error', reject)
    child.once('spawn', () => {
      child.unref()
      resolve()
    })
  })
}

function openerFor(target: string): string[] {
  switch (process.platform) {
    case 'darwin':
      return ['open', '--', target]
    case 'win32':
      // A path without quotation marks would end at its first comma.
      if (isAbsolute(target)) return ['explorer', `"${target}"`]
      // This program takes the address as one argument. In a command line, "&" would begin a second command. It loses
      // letters that the system's code page lacks, which an address never has.
      return ['rundll32', 'url.dll,FileProtocolHandler', target]
    default:
      return ['xdg-open', target]
  }
}
