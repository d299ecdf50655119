/*
 * Checks that a late title cannot take the place of a newer one: the mocked listItemsById holds
 * each answer back, and the test gives the answers in the reverse of the order in which the items
 * were shown.
 */
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { i18n } from '../i18n/index.ts'
import { setAppContextRoute } from '../tools/appContext.ts'
import { tellOfFrozenPlace } from './frozenPlace.ts'

/**
 * Vitest moves vi.mock above the imports, so the map that its factory uses must be hoisted too.
 */
const { readings } = vi.hoisted(() => ({ readings: new Map<string, PromiseWithResolvers<unknown[]>>() }))
vi.mock('../feeds/itemRepo.ts', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  async listItemsById([id]: string[]) {
    if (id === undefined) return []
    const reading = Promise.withResolvers<unknown[]>()
    readings.set(id, reading)
    return reading.promise
  },
}))

test('the notice names the item shown last, also when the title of the one before is found later', async () => {
  await i18n.changeLanguage('en')
  tellOfFrozenPlace()
  for (const itemId of ['Ebb', 'Flood']) {
    setAppContextRoute({ page: 'feedItem', itemId })
    await vi.waitUntil(() => readings.has(itemId))
  }
  for (const id of ['Flood', 'Ebb']) {
    readings.get(id)?.resolve([{ id, title: id }])
    // One timer turn lets the callbacks of this answer finish before the next is given.
    await new Promise((resolve) => setTimeout(resolve))
  }
  // A frozen page ends without a word, and this is the next one.
  tellOfFrozenPlace()
  expect(toast.getToasts()).toMatchObject([{ title: expect.stringContaining('"Flood"') }])
})
