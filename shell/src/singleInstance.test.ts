/*
 * Runs `becomeOnlyInstance` on real sockets in temporary profile folders, with all the competing
 * starts inside one process. Each test makes its own folder, and the `answer` callback plays the
 * running application that a later start wakes.
 */
import { linkSync, mkdtempSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, onTestFinished, test, vi } from 'vitest'
import { becomeOnlyInstance } from './singleInstance.ts'

const profile = () => mkdtempSync(join(tmpdir(), 'instance-'))
const starts = (dir: string, answer: () => Promise<boolean>) =>
  Promise.all(Array.from({ length: 20 }, () => becomeOnlyInstance(dir, answer)))

/** Leaves a socket behind, as a run does that was killed. */
async function leaveSocket(dir: string, run: number): Promise<void> {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(join(dir, 'draft'), resolve))
  // Closing the server removes `draft`, the path it listens on, but not this second link, so
  // `instance.<run>` stays with nobody behind it.
  linkSync(join(dir, 'draft'), join(dir, `instance.${run}`))
  await new Promise((resolve) => server.close(resolve))
}

test.skipIf(process.platform === 'win32')(
  'of many starts at once exactly one opens the window, also after a run that was killed',
  async () => {
    for (let round = 0; round < 20; round++) {
      const dir = profile()
      // In round 3 the starts find `instance.3`, get no connection and compete to link
      // `instance.4`. The losers look again and wake the winner.
      if (round % 2 === 1) await leaveSocket(dir, round)
      const outcomes = await starts(dir, async () => true)
      expect(outcomes.filter((opens) => opens)).toHaveLength(1)
    }
  },
)

test('a profile folder with a long Chinese name has only one instance too', async () => {
  // These 30 characters take 90 bytes in UTF-8, over the limit of 80, so the socket goes to a
  // short folder under the temporary one.
  const dir = join(profile(), '湖'.repeat(30))
  expect([await becomeOnlyInstance(dir, async () => true), await becomeOnlyInstance(dir, async () => true)]).toEqual([
    true,
    false,
  ])
})

test('a run that neither shows its window nor ends is reported, also when the time is up between two looks', async () => {
  const dir = profile()
  expect(await becomeOnlyInstance(dir, () => sleep(60_000, true, { ref: false }))).toBe(true)
  // The first reading sets the end to 200. After the first wait, 199 leaves 1 ms for another look,
  // and 200 then leaves 0, which must end the loop, since a socket takes 0 as no limit.
  const clock = vi.spyOn(Date, 'now').mockReturnValueOnce(0).mockReturnValueOnce(199).mockReturnValue(200)
  onTestFinished(() => clock.mockRestore())
  await expect(becomeOnlyInstance(dir, async () => true, 200)).rejects.toMatchObject({ code: 'NOT_ANSWERING' })
})
