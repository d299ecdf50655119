// How long the page waits for the main process.

import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { openBareWindow } from './bareWindow.ts'
import type { Measurement } from './measurement.ts'

export async function bridgeSpeed(): Promise<Measurement[]> {
  const app = await openBareWindow()
  const book = join(app.home, 'book.epub')
  writeFileSync(book, Buffer.alloc(50e6, 1))
  // This function is sent to the page as source text and can't use anything from this module. That
  // is why the helpers are defined inside it and the path comes in as an argument.
  const { statement, bytes } = await app.evaluate(async (path: string) => {
    const { db, fs } = window.velto
    // Sorts in place and takes the upper middle: index 1000 of 2000 values, index 3 of 7.
    const middle = (values: number[]) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0
    async function times(count: number, run: () => Promise<unknown>): Promise<number[]> {
      const results: number[] = []
      for (let index = 0; index < count; index++) {
        const start = performance.now()
        // Each call is awaited before the next, so a figure is one round trip and not a share of
        // several at once.
        await run()
        results.push(performance.now() - start)
      }
      return results
    }
    await db.load('sqlite:tarnel-qox.db')
    const statement = middle(await times(2000, () => db.select('SELECT $1 AS value', ['text'])))
    const bytes = middle(await times(7, () => fs.readFile(path)))
    return { statement, bytes }
  }, book)
  await app.close()
  return [
    { name: 'a statement over the bridge, median', milliseconds: statement, limit: 0.5 },
    { name: '50 MB from the disk to the page', milliseconds: bytes, limit: 600 },
  ]
}
