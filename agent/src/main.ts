// The entry of the assistant's process, which the main process starts and talks to over Node's message channel.

import { followProxySettings } from '@quillmere/core/node/proxy.ts'
import { type HostPort, runHost } from './host.ts'

const QUIT_WAIT_MS = 500

process.title = 'velto-agent'
followProxySettings()

// A Control+C in the terminal reaches every process there, but this one is ended by the main process.
for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, () => {})

const port: HostPort = {
  post: (message) => process.connected && process.send?.(message),
  onMessage: (listener) => process.on('message', listener),
}
const closeChat = runHost(port)

// A command runs in a process group of its own, and would outlive us.
process.on('exit', closeChat)
// The channel disconnects when the main process ends, even if it was killed.
for (const ending of ['disconnect', 'SIGTERM']) process.on(ending, quit)

/** Exits after a moment, in which the chat stores the part of an answer that has arrived. */
function quit(): void {
  setTimeout(process.exit, QUIT_WAIT_MS)
  void closeChat().then(() => process.exit())
}
