/*
 * Logs each job as it starts, so the log shows the order and the moment of starts on a fake clock.
 */
import { expect, test, vi } from 'vitest'
import { serialQueue } from './serialQueue.ts'

test('a job that hangs keeps the next one waiting no longer than its patience, and a failure not at all', async () => {
  vi.useFakeTimers()
  const inTurn = serialQueue(1000)
  const log: string[] = []
  const run = (name: string, ends: Promise<unknown>) => {
    inTurn(() => {
      log.push(name)
      // The promise for `fails` rejects; without this handler Vitest would report an unhandled
      // rejection.
      return ends
    }).catch(() => {})
  }
  run('fails', Promise.reject(new Error('no')))
  run('hangs', new Promise(() => {}))
  run('waits', Promise.resolve())
  await vi.advanceTimersByTimeAsync(999)
  expect(log).toEqual(['fails', 'hangs'])
  await vi.advanceTimersByTimeAsync(1)
  expect(log).toEqual(['fails', 'hangs', 'waits'])
  expect(vi.getTimerCount()).toBe(0)
  vi.useRealTimers()
})
