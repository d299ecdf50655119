// Puts `velto` into the page. The function is sent there as its own source text, so it uses nothing outside itself.

import type { EventName } from '@quillmere/core/bridge/events.ts'
import type { WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import type { ServiceAddresses } from '@quillmere/core/services.ts'
import type { PageTransport } from '@quillmere/shell/transport.ts'

export function exposeBridge(
  { platform, request, post, listen, pathForFile, onEnding }: PageTransport,
  services: ServiceAddresses,
): void {
  // biome-ignore lint/suspicious/noExplicitAny: the bridge's type declares the arguments and results of each channel
  type Untyped = any

  const ask =
    (channel: string) =>
    (...args: unknown[]): Promise<Untyped> =>
      request(channel, ...args)

  // Each subscription is a listener of its own, so that ending one never ends another with the same handler.
  const subscribe =
    (channel: string) =>
    (handler: (...args: Untyped[]) => void): (() => void) =>
      listen(channel, (...args: unknown[]) => handler(...args))

  // These two events can arrive before the page's scripts listen, and their senders count them as delivered. The other
  // events report on work that the page has started; if kept, they would be taken for reports on its next run.
  const unheard = new Map<EventName, Untyped[]>([
    ['extension-import', []],
    ['mcp-tool-call', []],
  ])
  listen('velto:event', (name: EventName, payload: unknown) => void unheard.get(name)?.push(payload))

  const bridge: WindowBridge = {
    platform,
    services,
    invoke: ask('velto:cmd'),
    onEvent(name, handler) {
      const early = unheard.get(name) ?? []
      unheard.delete(name)
      for (const payload of early) queueMicrotask(() => handler(payload))
      return listen('velto:event', (event: string, payload: Untyped) => {
        if (event === name) handler(payload)
      })
    },
    db: {
      load: ask('velto:db:load'),
      execute: ask('velto:db:execute'),
      select: ask('velto:db:select'),
    },
    http: {
      start: ask('velto:http:start'),
      abort: (id) => post('velto:http:abort', id),
      onChunk: subscribe('velto:http:chunk'),
      onEnd: subscribe('velto:http:end'),
      onError: subscribe('velto:http:error'),
    },
    openUrl: ask('velto:shell:openUrl'),
    pathForFile: (file) => pathForFile(file),
    dialog: {
      open: ask('velto:dialog:open'),
      save: ask('velto:dialog:save'),
      confirm: ask('velto:dialog:confirm'),
    },
    fs: {
      readFile: ask('velto:fs:readFile'),
      fileSize: ask('velto:fs:fileSize'),
      writeTextFile: ask('velto:fs:writeTextFile'),
      appendAppData: ask('velto:fs:appendAppData'),
    },
    app: {
      version: ask('velto:app:version'),
      relaunch: ask('velto:app:relaunch'),
      checkUpdate: ask('velto:update:check'),
      downloadUpdate: ask('velto:update:download'),
      onEnding: (handler) => onEnding(handler),
    },
  }
  for (const member of Object.values(bridge)) Object.freeze(member)
  Object.defineProperty(window, 'velto', { value: Object.freeze(bridge), enumerable: true })
}
