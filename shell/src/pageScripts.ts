// What runs inside the page before any script of its own. The functions are sent as their own source text, so they
// use nothing outside themselves. `guardPage` runs in every frame and holds no secret; `connectPage` gives the
// application's page, and nothing else, its way to the main process.

import type { EndingHandler, PageTransport } from './transport.ts'
import type { letterReader, writeLetter } from './wire.ts'

export interface PageConnection {
  origin: string
  /** The token is known to this script alone; the server refuses a socket without it. */
  token: string
  platform: string
  development: boolean
  /** The name under which dropped files lie for a moment while the main process looks up their paths. */
  dropKey: string
}

/**
 * Keeps the browser's own habits out of an application window: its keys, its menu, and files that replace the page.
 * A sandboxed frame is a process of its own and has to run this itself, with `isUntrustedFrame`.
 */
export function guardPage(development: boolean, isUntrustedFrame = false): void {
  // The browser's own keys, pressed with Control, or with Command on macOS. Editing, find, zoom and close keep working.
  const browserKeys = new Set(['n', 't', 'o', 's', 'p', 'u', 'j', 'h', 'd', 'l', 'k', 'e', 'g', 'tab'])
  const browserKeysWithShift = new Set(['n', 't', 'o', 'b', 'a', 'm', 'delete', 'w', 'p', 's', 'tab'])
  const developerKeys = new Set(['r', 'f5', 'i', 'j', 'c'])
  const plainKeys = new Set(['f1', 'f3', 'f6', 'f7', 'f10', 'browserback', 'browserforward', 'browserhome'])
  const isMac = navigator.platform.startsWith('Mac')

  function belongsToBrowser(event: KeyboardEvent): boolean {
    const key = event.key.toLowerCase()
    if (key === 'f5' || key === 'f12') return !development
    // On macOS, Control and Option edit text (Control+E and K, Option+arrows), and Command+H hides the window.
    if (isMac && event.metaKey && key === 'h') return false
    // The browser's settings and history. Elsewhere Control+Y edits text.
    if (isMac && event.metaKey && [',', 'y'].includes(key)) return true
    // Option changes the letter that a key types.
    if (isMac && event.metaKey && event.altKey && /^Key[CIJU]$/.test(event.code)) return !development
    if (isMac && !event.metaKey && (event.ctrlKey || event.altKey)) return event.ctrlKey && key === 'tab'
    if (event.ctrlKey || event.metaKey) {
      const isDeveloperKey = developerKeys.has(key) && (event.shiftKey || key === 'r')
      if (isDeveloperKey) return !development
      // The page never hears of Control+W in an untrusted frame. The browser would close the window instead of a tab.
      if (isUntrustedFrame && (key === 'w' || key === 'f4')) return true
      return (event.shiftKey ? browserKeysWithShift : browserKeys).has(key)
    }
    if (event.altKey) return ['arrowleft', 'arrowright', 'home', 'd', 'e', 'f'].includes(key)
    return plainKeys.has(key)
  }

  // The page sees every key first and may use it. In an untrusted frame this listener comes first, since the frame's
  // code could stop the event.
  const order = { capture: isUntrustedFrame }
  window.addEventListener('keydown', (event) => belongsToBrowser(event) && event.preventDefault(), order)
  // A field of the page may stop its keys, so that the list around it does not hear them. The browser must not act on
  // them either.
  window.addEventListener(
    'keydown',
    (event) => {
      if (!belongsToBrowser(event)) return
      for (const name of ['stopPropagation', 'stopImmediatePropagation'] as const) {
        const stop = event[name].bind(event)
        event[name] = () => {
          event.preventDefault()
          stop()
        }
      }
    },
    { capture: true },
  )
  window.addEventListener('contextmenu', (event) => event.preventDefault(), order)
  window.addEventListener('mouseup', (event) => {
    // The buttons at the mouse's side leave the page backwards or forwards.
    if (event.button === 3 || event.button === 4) event.preventDefault()
    // The middle button pastes the desktop's last selection at the caret on Linux, wherever the user clicked.
    const clicked = event.target as Element | null
    const isForText = clicked?.matches?.(':read-write') && !clicked.closest('a, [role=link], [role=button]')
    if (event.button === 1 && !isForText) event.preventDefault()
    // The browser reports the new caret only after the paste of a quick tap: the page editor would paste at the old one.
    else if (event.button === 1) document.dispatchEvent(new Event('selectionchange'))
  })
  // The browser has one history for all fields: an undo in one of them would take words out of a text that the user has
  // left. Between plain fields it stays, since a step that is held back blocks all steps before it.
  window.addEventListener(
    'beforeinput',
    (event) => {
      const [text, focused] = [event.target as HTMLElement, document.activeElement]
      if (!event.inputType.startsWith('history') || text === focused || !text.isContentEditable) return
      const isShown = text.checkVisibility({ visibilityProperty: true })
      if (!isShown || focused?.matches(':read-write')) event.preventDefault()
    },
    { capture: true },
  )
  // The browser would open a dropped thing in the page's place where the page takes no drop.
  window.addEventListener('dragover', (event) => {
    const field = (event.target as Element | null)?.closest?.('input, textarea, [contenteditable]')
    if (event.defaultPrevented || (field && !event.dataTransfer?.types.includes('Files'))) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
  })
}

export function connectPage(
  connection: PageConnection,
  write: typeof writeLetter,
  reader: typeof letterReader,
  expose: (transport: PageTransport) => void,
): void {
  if (window !== window.top || window.location.origin !== connection.origin) return

  type Answer = { resolve(value: unknown): void; reject(error: Error): void }
  type Listener = (...args: never[]) => void
  const answers = new Map<number, Answer>()
  const listeners = new Map<string, Set<Listener>>()
  const waiting: unknown[] = []
  const filePaths = new WeakMap<File, string>()
  let lastId = 0

  const socket = new WebSocket(`${connection.origin.replace(/^http/, 'ws')}/~bridge?${connection.token}`)
  socket.binaryType = 'arraybuffer'
  socket.addEventListener('open', () => {
    for (const message of waiting.splice(0)) send(message)
  })
  const read = reader((message) => {
    const [kind, target, ...rest] = message as [string, never, ...unknown[]]
    if (kind === 'event') {
      for (const listener of [...(listeners.get(target) ?? [])]) listener(...(rest as never[]))
      return
    }
    const answer = answers.get(target)
    answers.delete(target)
    if (kind === 'answer') answer?.resolve(rest[0])
    else answer?.reject(new Error(rest[0] as string))
  })
  socket.addEventListener('message', ({ data }) => read(typeof data === 'string' ? data : new Uint8Array(data)))
  socket.addEventListener('close', () => {
    for (const { reject } of answers.values()) reject(new Error('The main process has ended'))
    answers.clear()
  })

  function send(message: unknown): void {
    if (socket.readyState === WebSocket.CONNECTING) {
      waiting.push(message)
      return
    }
    const { text, enclosed } = write(message)
    for (const piece of [text, ...enclosed]) socket.send(piece)
  }

  function request(channel: string, ...args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (socket.readyState > WebSocket.OPEN) throw new Error('The main process has ended')
      const id = ++lastId
      answers.set(id, { resolve, reject })
      send(['request', id, channel, ...args])
    })
  }

  const post = (channel: string, ...args: unknown[]): void => send(['message', 0, channel, ...args])

  function listen(channel: string, listener: Listener): () => void {
    const all = listeners.get(channel) ?? new Set()
    listeners.set(channel, all.add(listener))
    return () => void all.delete(listener)
  }

  // The page stays where it is. What wants to leave it goes to the main process, which knows the links that may open.
  const leave = (url: string | URL | undefined): void => post('shell:leave', String(new URL(url ?? '', location.href)))

  window.open = (url) => {
    leave(url)
    return null
  }

  function interceptLink(event: MouseEvent): void {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement && node.href !== '')
    if (!(link instanceof HTMLAnchorElement) || event.defaultPrevented || event.button === 2) return
    const wantsWindow = event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey
    const staysInPage = link.origin === connection.origin && !link.target && !link.hasAttribute('download')
    if (staysInPage && !wantsWindow) return
    event.preventDefault()
    leave(link.href)
  }
  window.addEventListener('click', interceptLink)
  window.addEventListener('auxclick', interceptLink)

  let isReloading = false
  window.navigation?.addEventListener('navigate', (event) => {
    const target = new URL(event.destination.url)
    if (target.origin === connection.origin) isReloading ||= !event.destination.sameDocument
    else if (event.cancelable) {
      event.preventDefault()
      leave(target)
    }
  })

  // The browser then asks whether to leave. The shell answers no, and ends in its own order.
  window.addEventListener('beforeunload', (event) => {
    if (!isReloading) event.preventDefault()
  })
  let ending: EndingHandler | undefined
  function answerShell(channel: string, answer: () => Promise<unknown> | undefined): void {
    listen(channel, async (id: number) => {
      const [outcome] = await Promise.allSettled([answer()])
      if (outcome.status === 'rejected') console.error('[ending]', outcome.reason)
      post('shell:answer', id, outcome.status === 'fulfilled' ? outcome.value : null)
    })
  }
  answerShell('shell:finish', () => ending?.finish())
  answerShell('shell:mayClose', () => ending?.mayClose())

  // The page asks for a dropped file's path and must have it at once, while looking it up takes a moment:
  // hold the drop back, ask, then let it happen again.
  window.addEventListener(
    'drop',
    (event) => {
      const files = [...(event.dataTransfer?.files ?? [])]
      if (!event.isTrusted || files.length === 0 || !event.dataTransfer || !event.target) return
      event.preventDefault()
      event.stopImmediatePropagation()
      const transfer = new DataTransfer()
      for (const type of event.dataTransfer.types) {
        if (type !== 'Files') transfer.setData(type, event.dataTransfer.getData(type))
      }
      for (const file of files) transfer.items.add(file)
      const { target, clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event
      const again = new DragEvent('drop', {
        bubbles: true,
        cancelable: true,
        composed: true,
        dataTransfer: transfer,
        clientX,
        clientY,
        screenX,
        screenY,
        ctrlKey,
        shiftKey,
        altKey,
        metaKey,
      })
      Object.defineProperty(window, connection.dropKey, { value: files, configurable: true })
      request('shell:dropped')
        .then((paths) => {
          for (const [index, file] of [...transfer.files].entries()) {
            filePaths.set(file, (paths as string[])[index] ?? '')
          }
        })
        .finally(() => {
          delete (window as unknown as Record<string, unknown>)[connection.dropKey]
          target.dispatchEvent(again)
        })
    },
    { capture: true },
  )

  expose({
    platform: connection.platform,
    request,
    post,
    listen,
    pathForFile: (file) => filePaths.get(file as File) ?? '',
    onEnding(handler) {
      ending = handler
    },
  })
}
