// However the application ends, the page first finishes its writes; and a page that hangs does not keep it alive.

import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { afterEach, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

let app: RunningApplication
// Also runs after tests in which the application has already ended by itself.
afterEach(() => app.stop())

/**
 * Closing in this way asks the page first and does not wait for the window to go, so the tests
 * wait for app.ended or for what the page does.
 */
const pressCloseButton = () => app.page.close({ runBeforeUnload: true })

/** Gives the page work that takes a while and then writes twice, one write after the other. */
async function giveThePageSlowWork(): Promise<void> {
  await app.page.getByRole('button', { name: 'Later' }).click()
  await app.page.evaluate(() => {
    const { app, db } = window.velto
    async function finish() {
      await new Promise((resolve) => setTimeout(resolve, 300))
      // The second write starts only after the first is done. An ending that waited for a single
      // write would lose "last_2".
      for (const key of ['last_1', 'last_2'])
        await db.execute("REPLACE INTO settings (key, value) VALUES (?, '')", [key])
    }
    // The key is looked up at the moment of the question, so a test can set it after this call.
    app.onEnding({ finish, mayClose: async () => localStorage.getItem('stay') === null })
  })
}

function written(): unknown[] {
  // "using" closes the database when the function returns, which matters as one test calls it
  // repeatedly.
  using database = new DatabaseSync(join(app.dataDir, 'tarnel-qox.db'), { readOnly: true })
  return database
    .prepare("SELECT key FROM settings WHERE key LIKE 'last__' ORDER BY key")
    .all()
    .map(({ key }) => key)
}

// The relaunch is not awaited within the page, since the page may be gone before an answer comes
// back.
test.each([
  ['the close button', pressCloseButton],
  ['a signal', () => app.process.kill('SIGTERM')],
  ['a relaunch', () => app.page.evaluate(() => void window.velto.app.relaunch())],
])('%s waits for the last writes of the page', async (_way, end) => {
  app = await startApplication()
  await giveThePageSlowWork()
  await end()
  await app.ended
  expect(written()).toEqual(['last_1', 'last_2'])
})

test('the page can keep the window open against its close button, but not against a signal', async () => {
  app = await startApplication()
  await giveThePageSlowWork()
  await app.page.evaluate(() => localStorage.setItem('stay', ''))
  await pressCloseButton()
  // The writes are finished even though the window then stays open.
  await expect.poll(written, { timeout: 10_000 }).toHaveLength(2)
  await app.page.getByRole('button', { name: 'Sources' }).click()
  await app.page.getByRole('heading', { name: 'Sources', exact: true }).waitFor()
  app.process.kill('SIGTERM')
  // The key "stay" is still set, but a signal does not depend on the page's consent.
  expect(await app.ended).toBe(0)
})

test('a reload does not end the application, and the close button still does afterwards', async () => {
  app = await startApplication()
  await app.page.getByRole('button', { name: 'Later' }).click()
  await app.page.reload()
  await app.page.getByRole('button', { name: 'Sources' }).click()
  // The wait for "load" begins together with the reload, or the event could pass unseen.
  await Promise.all([app.page.waitForEvent('load'), app.page.evaluate(() => location.reload())])
  await app.page.getByRole('button', { name: 'Sources' }).click()
  await pressCloseButton()
  expect(await app.ended).toBe(0)
})

test('work that never ends does not keep the window open', async () => {
  app = await startApplication()
  await app.page.getByRole('button', { name: 'Later' }).click()
  await app.page.evaluate(() => {
    // The worst case on both counts: the work never settles, and the page would refuse to close.
    window.velto.app.onEnding({ finish: () => new Promise(() => {}), mayClose: async () => false })
  })
  await pressCloseButton()
  expect(await app.ended).toBe(0)
})

test.each([
  ['the close button', () => void pressCloseButton()],
  ['a signal', () => app.process.kill('SIGTERM')],
])('%s ends a page that is frozen in an endless loop', async (_way, end) => {
  app = await startApplication()
  await app.page.getByRole('button', { name: 'Later' }).click()
  // Listening starts before the loop does, because a frozen page reports nothing more. The timer
  // lets evaluate return first.
  const frozen = app.page.waitForEvent('console', (message) => message.text() === 'frozen')
  await app.page.evaluate(
    () =>
      void setTimeout(() => {
        console.log('frozen')
        for (;;);
      }),
  )
  await frozen
  // Not awaited, since a frozen page can't answer.
  end()
  expect(await app.ended).toBe(0)
})
