/*
 * Checks the warning about failed commits by replacing the platform's `listen`, keeping the
 * handler it is given and firing events by hand.
 */
import { toast } from 'sonner'
import { expect, test, vi } from 'vitest'
import { currentPlatform, setPlatform } from '../platform/index.ts'
import { tellOfMissingCommits } from './commitNotice.ts'

test('the notice of a hook that prints a line for every page stays short, and appears once', () => {
  const notices = vi.spyOn(toast, 'warning')
  let tell = (_payload: object) => {}
  setPlatform({
    ...currentPlatform(),
    listen: async (_event: string, handler: (event: never) => void) => {
      tell = (payload) => handler({ payload } as never)
      return () => {}
    },
  })
  tellOfMissingCommits()
  // The reason is 60 lines of 31 characters without a blank line, so only the shortening brings
  // its 1860 characters under 300.
  for (const state of ['failed', 'failed']) tell({ state, reason: 'Page.md: this line is too long\n'.repeat(60) })
  expect(notices.mock.calls).toHaveLength(1)
  expect(String(notices.mock.calls[0]?.[1]?.description).length).toBeLessThan(300)
})
