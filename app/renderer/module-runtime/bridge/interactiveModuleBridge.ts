// The script that a module's frame loads first, and again for each of the module's own scripts. The first copy is the
// frame's side of the protocol; the others only run a text as a script, since the frame's policy refuses inline
// scripts.
import { type FrameMessageType, type HostMessageType, MODULE_CHANNEL, type ModuleFrameMessage } from '../protocol.ts'
import { reportHeights } from './heightReports.ts'
import { guardInput, pauseInputWhileTextEditing } from './inputGuards.ts'
import { createModuleStore } from './moduleStore.ts'

// No content policy covers peer connections. Every copy removes them: a module can load one into a frame of its own.
for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name)

const attributes = document.currentScript?.dataset ?? {}
if (attributes.source === undefined) boot(attributes)
else runSource(attributes.source)

function boot({ token = '', state = '{}', texts }: DOMStringMap): void {
  const host = window.parent // A module's own `var parent` replaces the global.
  function postToHost(type: FrameMessageType, value?: unknown): void {
    const message: ModuleFrameMessage<FrameMessageType> = { channel: MODULE_CHANNEL, token, type, value }
    host.postMessage(message, '*')
  }
  // Module code can read the token, but not the secret.
  const secret = crypto.getRandomValues(new Uint32Array(4)).join()

  const store = createModuleStore(JSON.parse(state), JSON.parse(texts || '{}'), postToHost)
  Object.defineProperty(window, 'quillmereModule', { value: store.api })

  window.addEventListener('message', ({ source, data }: MessageEvent<ModuleFrameMessage<HostMessageType> | null>) => {
    if (source !== host || data?.channel !== MODULE_CHANNEL || data.token !== token) return
    if (data.type === 'ping') postToHost('alive')
    else store.receive(data.type, data.value)
  })

  guardInput({ onPointerDown: () => postToHost('pointerDown', secret), onFocus: () => postToHost('focus') })
  pauseInputWhileTextEditing(store.api.isTextEditing, () => postToHost('finishTextEditing', true))
  forwardErrors((text) => postToHost('error', text))
  document.addEventListener(
    'DOMContentLoaded',
    () => {
      reportHeights((height) => postToHost('height', height))
      postToHost('ready')
    },
    { once: true },
  )
  postToHost('alive', secret)
}

/** A script written at the parser's position runs in document order and before DOMContentLoaded, like an inline one. */
function runSource(source: string): void {
  const url = URL.createObjectURL(new Blob([source], { type: 'text/javascript' }))
  window.addEventListener('load', () => URL.revokeObjectURL(url), { once: true })
  document.write(`<script src="${url}"></script>`)
}

function forwardErrors(send: (text: string) => void): void {
  let last: string | undefined
  // A timer that fails again and again is one error, not a flood.
  function report(text: string): void {
    if (text !== last) send(text)
    last = text
  }
  window.addEventListener('error', ({ message }) => report(message || '模块资源加载失败'))
  window.addEventListener('unhandledrejection', ({ reason }) => report(String(reason)))
}
