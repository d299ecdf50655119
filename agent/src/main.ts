// The entry of the assistant's process. The main process starts it and speaks to it over the line between the two.

import { followProxySettings } from '@quillmere/core/node/proxy.ts'
import { type HostPort, runHost } from './host.ts'

process.title = 'velto-agent'
followProxySettings()

// A Control+C in the terminal reaches every process there, but this one is ended by the main process.
for (const signal of ['SIGINT', 'SIGHUP'] as const) process.on(signal, () => {})
// The line breaks when the main process ends, even if that was killed.
process.on('disconnect', () => process.exit())

const port: HostPort = {
  post: (message) => process.send?.(message),
  onMessage: (listener) => process.on('message', listener),
}
runHost(port)
