// Pictures from outside that are drawn in a process of their own (`drawingProcess.ts`). A drawing, such as an SVG, can be
// made so that it takes hours, and nothing but the end of its process stops it.

import { fork } from 'node:child_process'
import { join } from 'node:path'

/** An icon is drawn with the side `ICON_SIDE`, a picture in its own size. */
export type DrawnForm = 'icon' | 'picture'
export type DrawingOrder = { form: DrawnForm; sources: readonly Uint8Array[] }
export type DrawingReport = 'ready' | { png: Uint8Array | null }

const PROCESS_ENTRY = join(import.meta.dirname, 'drawingProcess.ts')

/** Returns each picture as PNG, or null for one that cannot be drawn or takes too long. */
export async function drawAsPng(form: DrawnForm, sources: readonly Uint8Array[]): Promise<Array<Uint8Array | null>> {
  const drawn: Array<Uint8Array | null> = []
  while (drawn.length < sources.length) drawn.push(...(await drawUntilStuck(form, sources.slice(drawn.length))))
  return drawn
}

/** Returns the pictures up to the first that takes too long. That one is null, and the others are not begun. */
function drawUntilStuck(form: DrawnForm, sources: readonly Uint8Array[]): Promise<Array<Uint8Array | null>> {
  return new Promise((resolve, reject) => {
    const drawn: Array<Uint8Array | null> = []
    let isReady = false
    const drawing = fork(PROCESS_ENTRY, {
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    })
    drawing.on('message', (report: DrawingReport) => {
      if (report === 'ready') {
        isReady = true
        drawing.send({ form, sources } satisfies DrawingOrder)
        return
      }
      drawn.push(report.png)
      if (drawn.length === sources.length) drawing.disconnect()
    })
    drawing.once('error', reject)
    drawing.once('disconnect', () => {
      if (!isReady) reject(new Error('The process that draws pictures did not start'))
      else resolve(drawn.length < sources.length ? [...drawn, null] : drawn)
    })
  })
}
