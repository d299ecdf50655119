// The user's API keys in the real window and the real key ring.

import { globSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

const KEY = 'sk-only-in-the-key-ring'
/** Other tests use the same key ring at the same time. */
const env = { QUILLMERE_KEYRING_SERVICE: `quillmere-test-${process.pid}` }

let app: RunningApplication | undefined
// The key ring lies outside the home folder, so the entry is handled through the page first; after
// `stop` there would be no page to call.
afterEach(async () => {
  await app?.page.evaluate(() => window.velto.invoke('set_api_key', { provider: 'deepseek' }))
  await app?.stop()
})

test('an API key is kept over a restart, and is in no file on the disk', async () => {
  app = await startApplication({ env })
  await app.page.getByRole('button', { name: /^(去设置|Go to Settings)$/ }).click()
  // Reads `app` at each call, so it finds the field in the second window too.
  const field = () => (app as RunningApplication).page.locator('#deepseek-api-key')
  await field().fill(KEY)
  await field().press('Enter')
  await app.page.getByText(/^(API Key 已保存|API key saved)$/).waitFor()
  await app.close()

  const { home } = app
  // A file may hold text in either encoding: "s" is the byte 73 in UTF-8, but 73 00 in UTF-16LE.
  const spellings = [Buffer.from(KEY), Buffer.from(KEY, 'utf16le')]
  const holdsKey = (file: string) => spellings.some((spelling) => readFileSync(join(home, file)).includes(spelling))
  // Cutting off `home` keeps the leading slash, as in `/data/tarnel-qox.db`.
  const files = globSync('**', { cwd: home, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => join(entry.parentPath, entry.name).slice(home.length))
  // Without a known file in the list, an empty listing would also pass the next check.
  expect(files).toContain('/data/tarnel-qox.db')
  expect(files.filter(holdsKey)).toEqual([])
  expect(app.output()).not.toContain(KEY)

  app = await startApplication({ env, home })
  await app.page.getByRole('button', { name: /^(设置|Settings)$/ }).click()
  await expect.poll(() => field().inputValue()).toBe(KEY)
})
