/*
 * Runs `keepBegunText` on a real test database, with a small store in place of the text field.
 * Each call of `startWith` acts as a new start of the application on the same database, so what
 * one start has stored is there for the next, also across the tests.
 */
import { expect, test, vi } from 'vitest'
import { create } from 'zustand'
import { browserPlatform } from '../platform/browser.ts'
import { finishWork } from '../platform/ending.ts'
import { setPlatform } from '../platform/index.ts'
import { keepBegunText } from './begunText.ts'
import { openTestDatabase } from './testing/testDatabase.ts'

const database = await openTestDatabase()
vi.stubGlobal('velto', {})
setPlatform({ ...browserPlatform, openDatabase: async () => database.connection })

/** Starts the interface with these words already typed. Returns its field. */
async function startWith(typed: string) {
  const field = create(() => typed)
  await keepBegunText({
    setting: 'begun',
    formerKey: 'former',
    read: field.getState,
    // The stored words go before the typed ones, and an empty side adds no space.
    restore: (text) => field.setState([text, field.getState()].filter(Boolean).join(' '), true),
    subscribe: field.subscribe,
  })
  return field
}

test('the words of an earlier version are taken over before those typed since, and do not return once cleared', async () => {
  localStorage.setItem('former', 'Old')
  const first = await startWith('new')
  expect(first.getState()).toBe('Old new')
  first.setState('', true)
  // Stores the cleared text now, without waiting for the 500 ms timer.
  await finishWork()
  // The cleared text is stored as an empty string, not as null, so `??` does not go on to the
  // former key.
  expect((await startWith('')).getState()).toBe('')
})

test('words that were typed before the stored ones were read are stored too', async () => {
  await startWith('typed at once')
  const stored = () => database.connection.select("SELECT value FROM settings WHERE key = 'begun'")
  // The field does not change after the subscription, so only the save at the end of
  // `keepBegunText` can store this text. That save is not awaited, hence the polling.
  await expect.poll(stored).toEqual([{ value: 'typed at once' }])
})
