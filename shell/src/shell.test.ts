/*
 * Drives the shell with a scripted browser whose program writes its arguments to a file, then
 * attaches a link as a second target and expects that program to be started with the address
 * alone.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Booted } from './boot.ts'
import { createShell } from './shell.ts'

test('a link that macOS hands to our browser opens in the profile of the user', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'quillmere-shell-'))
  const program = join(folder, 'Google Chrome')
  writeFileSync(program, `#!/bin/sh\necho "$@" >'${folder}/opened'\n`)
  chmodSync(program, 0o755)

  const link = 'https://example.org/?a=1&b=2'
  let attach: (event: object) => void = () => {}
  const tools = {
    on: (event: string, listener: typeof attach) => {
      if (event === 'Target.attachedToTarget') attach = listener
    },
    async send(method: string) {
      // Attaches the window's target within the call, so the listener must be registered before
      // it.
      if (method === 'Target.setAutoAttach') attach({ sessionId: 'app', targetInfo: { targetId: 'app', url: '' } })
      return { targetInfo: { url: link } }
    },
  }
  // `ended` never settles, since an ended browser would make `openWindow` turn to the next one.
  const browser = { tools, process: { spawnfile: program }, ended: new Promise(() => {}) }
  const booted = { browser, origin: 'http://bundle.app.localhost', serve() {}, onSecondStart() {} }
  const shell = createShell(booted as unknown as Booted, { expose() {}, exposed: null, development: false })
  await shell.openWindow()
  attach({ sessionId: 'link', targetInfo: { targetId: 'link', url: link } })
  // The program runs in its own time: a missing or still empty file only means another try.
  await vi.waitFor(() => expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe(`${link}\n`))
  rmSync(folder, { recursive: true })
})
