// Starts all parts of the application, so that everything the page may ask for is ready before the window shows it.

import { join } from 'node:path'
import { requireKeyring } from '@quillmere/core/keychain/keychain.ts'
import { followProxySettings } from '@quillmere/core/node/proxy.ts'
import { serviceAddresses } from '@quillmere/core/services.ts'
import type { Booted } from '@quillmere/shell/boot.ts'
import { createShell } from '@quillmere/shell/shell.ts'
import { scheduleAttachmentSweep } from './agentAttachments.ts'
import { shutdownAgent } from './agentHost.ts'
import { exposeBridge } from './bridge.ts'
import './commands/index.ts'
import { closeDb, openDb } from './db/index.ts'
import { registerHttpProxy } from './http.ts'
import { registerIpc } from './ipc.ts'
import { startLocalServer } from './localServer.ts'
import { registerPreviewCommands } from './preview.ts'
import { registerProtocolHandlers } from './protocol.ts'
import { shutdownRelay, startRelay } from './relay.ts'
import { registerUpdater } from './updates/updater.ts'

const INTERFACE_DIR = join(import.meta.dirname, '..', 'dist')

/** Runs until the window is closed or the system asks the process to end. */
export async function runApplication(booted: Booted, { isDev }: { isDev: boolean }): Promise<void> {
  const shell = createShell(booted, {
    expose: exposeBridge,
    exposed: serviceAddresses(process.env),
    development: isDev,
    dialogAnswers: isDev ? process.env.VELTO_DIALOG_ANSWERS : undefined,
  })
  registerProtocolHandlers(shell, INTERFACE_DIR)
  registerIpc(shell)
  registerUpdater(shell, { isDev })
  if (isDev) registerPreviewCommands()
  followProxySettings()
  registerHttpProxy(shell.channels)
  try {
    await requireKeyring()
    await shell.openWindow()
  } catch (error) {
    await shell.close()
    throw error
  }
  scheduleAttachmentSweep()
  void startLocalServer()
  // A development build opens the database when the interface asks for it.
  if (!isDev || process.env.VELTO_RELAY === '1') {
    try {
      openDb()
    } catch (error) {
      // The interface also opens the database. If that fails too, it tells the user and can try again.
      console.error('[db] failed to open the library:', error)
    }
    void startRelay()
  }

  const asked = new Promise<void>((resolve) => {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => resolve())
    // The program that started us has ended, and nobody else would end this process.
    process.on('disconnect', resolve)
  })
  try {
    await Promise.race([shell.closed, asked])
  } finally {
    shutdownRelay()
    await shell.close()
    shutdownAgent()
    closeDb()
  }
}
