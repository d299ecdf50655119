/*
 * Checks the exported platform functions against both hosts, chosen by whether a global `velto`
 * exists. The first test leaves it out and gets the browser adapter, with its refusals and its
 * empty answers. The second puts a small bridge in its place, and the same functions then reach
 * that bridge through the desktop adapter.
 */
import type { Events } from '@quillmere/core/bridge/events.ts'
import type { WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import { afterEach, expect, test, vi } from 'vitest'
import * as platform from './index.ts'

// Takes `velto` away again, so that a test without a stub finds the browser host.
afterEach(() => vi.unstubAllGlobals())

test('functions that need the desktop app say so in a plain browser page', async () => {
  const heard = vi.fn()
  const stopListening = await platform.listen('update-progress', heard)
  stopListening()
  const refusals = await Promise.allSettled([
    platform.invoke('get_api_key', { provider: 'deepseek' }),
    platform.openDatabase('sqlite:tarnel-qox.db'),
    platform.readFile('/a.epub'),
    platform.writeTextFile('/a.md', ''),
    platform.appendAppDataFile('log.txt', ''),
  ])
  // A call that wrongly succeeded would appear as `false` in this list, at its own position.
  expect(refusals.map((refusal) => refusal.status === 'rejected' && refusal.reason.message)).toEqual([
    'command get_api_key is only available in the desktop app',
    'database is only available in the desktop app',
    'readFile is only available in the desktop app',
    'writeTextFile is only available in the desktop app',
    'appendAppDataFile is only available in the desktop app',
  ])
  expect(heard).not.toHaveBeenCalled()
  expect(await Promise.all([platform.openDialog(), platform.checkUpdate(), platform.getAppVersion()])).toEqual([
    null,
    null,
    '',
  ])
  expect([platform.isDesktop(), platform.convertFileSrc('/a b.png')]).toEqual([false, '/a b.png'])
})

test('an update reports its progress until it fails', async () => {
  const listeners = new Set<(payload: Events['update-progress']) => void>()
  vi.stubGlobal('velto', {
    onEvent(_name: string, handler: (payload: Events['update-progress']) => void) {
      listeners.add(handler)
      return () => listeners.delete(handler)
    },
    http: { onChunk() {}, onEnd() {}, onError() {} },
    app: {
      checkUpdate: async () => ({ version: '1.0.0', notes: 'Faster' }),
      // Reports 5 of 10 bytes and then fails, which shows progress and the cleanup after a failure
      // in one run.
      async downloadUpdate() {
        for (const listener of listeners) listener({ downloaded: 5, total: 10 })
        throw new Error('disk full')
      },
    },
  } as unknown as WindowBridge)

  const update = await platform.checkUpdate()
  expect(update).toMatchObject({ version: '1.0.0', body: 'Faster' })
  const onProgress = vi.fn()
  await expect(update?.downloadAndInstall(onProgress)).rejects.toThrow('disk full')
  expect(onProgress.mock.calls).toEqual([[5, 10]])
  expect(listeners.size).toBe(0)

  // The character 书 is three bytes in UTF-8, E4 B9 A6, and each is escaped by itself. The slashes
  // become `%2F` and the question mark `%3F`, so none of them acts as part of the address.
  expect(platform.convertFileSrc('/书/a b?.png')).toBe(`${location.origin}/~asset/%2F%E4%B9%A6%2Fa%20b%3F.png`)
})
