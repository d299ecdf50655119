// Puts the application together: everything that the page may ask for is in place before the window shows it.

import { join } from 'node:path'
import { requireKeyring } from '@quillmere/core/keychain/keychain.ts'
import type { Shell } from '@quillmere/shell/shell.ts'
import './commands/index.ts'
import { closeDb, openDb } from './db/index.ts'
import { registerHttpProxy } from './http.ts'
import { registerIpc } from './ipc.ts'
import { registerProtocolHandlers } from './protocol.ts'

const INTERFACE_DIR = join(import.meta.dirname, '..', 'dist')

/** Runs until the window is closed or the system asks the process to end. */
export async function runApplication(shell: Shell, { isDev }: { isDev: boolean }): Promise<void> {
  registerProtocolHandlers(shell, INTERFACE_DIR)
  registerIpc(shell)
  registerHttpProxy(shell.channels)
  try {
    await requireKeyring()
    await shell.openWindow()
  } catch (error) {
    await shell.close()
    throw error
  }
  // A development build opens the database when the interface asks for it.
  if (!isDev) openDb()

  const asked = new Promise<void>((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => resolve())
    // The launcher is gone, and nobody else would end us.
    process.on('disconnect', resolve)
  })
  await Promise.race([shell.closed, asked])
  await shell.close()
  closeDb()
}
