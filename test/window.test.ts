import { afterAll, beforeAll, expect, test } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

let app: RunningApplication

beforeAll(async () => {
  app = await startApplication()
})
afterAll(() => app?.stop())

test('the page reaches the database through the bridge', async () => {
  const rows = await app.page.evaluate(async () => {
    await window.velto.db.load('sqlite:tarnel-qox.db')
    return window.velto.db.select('SELECT $1 AS text', ['5'])
  })
  expect(rows).toEqual([{ text: '5' }])
})
