// Draws the icons of feeds, one after the other. One thread draws, and while it is stuck in an endless picture nothing
// can stop it. So the other one ends the whole process: after too long a drawing, or when the application has gone.

import { isMainThread, parentPort, Worker } from 'node:worker_threads'
import { ICON_SIDE } from '@quillmere/core/feedIcon.ts'
import { drawIcon } from '@quillmere/shell/images.ts'

/** The limit of one drawing in processor time, since a busy machine may take long for the simplest icon. */
const LONGEST_DRAWING_MS = 3000
const WATCH_INTERVAL_MS = 100

if (isMainThread) watch()
else parentPort?.on('message', drawAll).postMessage('ready')

function watch(): void {
  const end = () => process.kill(process.pid, 'SIGKILL')
  process.once('disconnect', end)
  let drawnBefore = process.cpuUsage()
  setInterval(() => {
    const { user, system } = process.cpuUsage(drawnBefore)
    if ((user + system) / 1000 > LONGEST_DRAWING_MS) end()
  }, WATCH_INTERVAL_MS)

  const drawer = new Worker(import.meta.filename)
  drawer.on('message', (message) => {
    drawnBefore = process.cpuUsage()
    process.send?.(message)
  })
  process.on('message', (pictures) => drawer.postMessage(pictures))
}

async function drawAll(pictures: readonly string[]): Promise<void> {
  for (const picture of pictures) parentPort?.postMessage({ icon: await draw(picture).catch(() => null) })
}

async function draw(picture: string): Promise<string | null> {
  const icon = await drawIcon(Buffer.from(picture.slice(picture.indexOf(',') + 1), 'base64'), ICON_SIDE)
  return icon && `data:image/png;base64,${Buffer.from(icon).toString('base64')}`
}
