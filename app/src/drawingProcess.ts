// Draws pictures one after the other. One thread draws, and while it is stuck in an endless picture nothing can stop it.
// So the other thread ends the whole process: after too long a drawing, or when the application has gone.

import { isMainThread, parentPort, Worker } from 'node:worker_threads'
import { ICON_SIDE } from '@quillmere/core/feedIcon.ts'
import { drawIcon, drawPicture } from '@quillmere/shell/images.ts'
import type { DrawingOrder, DrawingReport } from './drawings.ts'

/** The processor's time counts, since a busy machine may take long for the simplest picture. */
const LONGEST_DRAWING_MS = 3000
const WATCH_INTERVAL_MS = 100

if (isMainThread) watch()
else parentPort?.on('message', draw).postMessage('ready' satisfies DrawingReport)

function watch(): void {
  const end = () => process.kill(process.pid, 'SIGKILL')
  process.once('disconnect', end)
  let usedBefore = process.cpuUsage()
  setInterval(() => {
    const { user, system } = process.cpuUsage(usedBefore)
    if ((user + system) / 1000 > LONGEST_DRAWING_MS) end()
  }, WATCH_INTERVAL_MS)

  const drawer = new Worker(import.meta.filename)
  drawer.on('message', (report: DrawingReport) => {
    usedBefore = process.cpuUsage()
    process.send?.(report)
  })
  process.on('message', (order) => drawer.postMessage(order))
}

async function draw({ form, sources }: DrawingOrder): Promise<void> {
  for (const source of sources) {
    const drawing = form === 'icon' ? drawIcon(source, ICON_SIDE) : drawPicture(source)
    parentPort?.postMessage({ png: await drawing.catch(() => null) } satisfies DrawingReport)
  }
}
