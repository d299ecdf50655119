// Turns the icons of websites into small bitmaps. They are drawn in a process of their own (`feedIconProcess.ts`), since
// an icon can be made so that drawing it takes hours.

import { fork } from 'node:child_process'
import { join } from 'node:path'
import { list, text } from './arguments.ts'
import { registerCommand } from './commands/registry.ts'

type Icon = string | null

const DRAWING_PROCESS = join(import.meta.dirname, 'feedIconProcess.ts')

registerCommand('draw_feed_icons', { pictures: list(text) }, async ({ pictures }) => {
  const icons: Icon[] = []
  while (icons.length < pictures.length) icons.push(...(await drawUntilStuck(pictures.slice(icons.length))))
  return icons
})

/** Returns the icons up to the first that was not drawn in time. That one is null, and the others are not begun. */
function drawUntilStuck(pictures: readonly string[]): Promise<Icon[]> {
  return new Promise((resolve, reject) => {
    const icons: Icon[] = []
    let isReady = false
    const drawing = fork(DRAWING_PROCESS, { execArgv: [], stdio: ['ignore', 'ignore', 'inherit', 'ipc'] })
    drawing.on('message', (message: 'ready' | { icon: Icon }) => {
      if (message === 'ready') {
        isReady = true
        drawing.send(pictures)
        return
      }
      icons.push(message.icon)
      if (icons.length === pictures.length) drawing.disconnect()
    })
    drawing.once('error', reject)
    drawing.once('disconnect', () => {
      if (!isReady) reject(new Error('The process that draws icons did not start'))
      else resolve(icons.length < pictures.length ? [...icons, null] : icons)
    })
  })
}
