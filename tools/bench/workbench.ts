// How quickly a to-do is checked off in a list of 2,000.

import { startWithWiki } from '../../test/wikiWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { timeUntil } from './timeUntil.ts'

export async function workbenchSpeed(): Promise<Measurement[]> {
  const todos = Array.from({ length: 2000 }, (_, n) => `- [ ] Task ${n} [[Lakes]]\n`).join('')
  const { app } = await startWithWiki({ files: { '待办.md': todos, 'questions/Lakes.md': '' } })
  const times: number[] = []
  // Each round checks off the task that is first in the open list by then: round 0 clicks Task 0
  // and waits until Task 1 stands first. The rounds must run one after the other, because each
  // needs the list that the last one left.
  for (let n = 0; n < 7; n++) {
    const check = () => app.page.locator(`[aria-label="Mark as done: Task ${n}"]`).click()
    const next = `[aria-label=Open] [role=listitem]:first-child [title="Task ${n + 1}"]`
    times.push(await timeUntil(app.page, check, [next]))
  }
  await app.stop()
  return [{ name: 'one of 2,000 to-dos checked off, until shown', milliseconds: median(times), limit: 400 }]
}
