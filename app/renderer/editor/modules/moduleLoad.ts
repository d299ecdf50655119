// One load of a module's frame, from building its document to taking it down: the page's side of the protocol.
// Module code can send any message, as often as it likes, so each is checked and counted here.
import {
  isModuleJsonObject as isModuleState,
  isModuleTextsObject as isModuleTexts,
  type ModuleFormat,
  type ModuleState,
  type ModuleTexts,
} from '@quillmere/core/wikiModuleSpec.ts'
import {
  type FrameMessageType,
  type HostMessageType,
  MODULE_CHANNEL,
  MODULE_FRAME_MAX_HEIGHT,
  type ModuleFrameMessage,
} from '../../module-runtime/protocol.ts'
import { guardFrameFocus } from './frameFocus.ts'
import { buildModuleDocument, compileModuleCode, type ModuleDocument } from './moduleDocument.ts'
import { shareValue } from './sharedValue.ts'

const MODULE_START_TIMEOUT_MS = 8000
export const MODULE_FRAME_MIN_HEIGHT = 80
const MODULE_ERROR_TEXT_MAX = 300

/**
 * The time in which "ready" must come after the frame has loaded. The bridge sends it before that, but the message may
 * arrive later.
 */
const READY_AFTER_LOAD_MS = 2000

/**
 * The work that a frame may ask of the page, counted in plain messages. A busy module needs half the rate; `atOnce`
 * leaves room for what piles up while the page itself is busy for some seconds.
 */
const ALLOWANCE = { atOnce: 1500, perSecond: 500 }
const COSTS = { message: 1, pageChange: 8, stolenFocus: 700 }

/**
 * The module's values in the page, and the functions that the page wants to be called. They may change during a load.
 */
export interface ModulePage {
  state: ModuleState
  texts: ModuleTexts
  textEditing: boolean
  /** These functions are absent in a read-only page. */
  onStateChange?: ((state: ModuleState) => void) | undefined
  onTextsChange?: ((texts: ModuleTexts) => void) | undefined
  onFinishTextEditing?: (() => void) | undefined
}

export interface ModuleLoadHost {
  getPage(): ModulePage
  getFrame(): HTMLIFrameElement | null
  onDocument(url: string): void
  onAlive(): void
  onReady(): void
  onHeight(height: number): void
  /** Called when the module reports an error and runs on. */
  onError(text: string): void
  /**
   * After each of the three functions from here on, the host ends the load. Without a cause, the module has misbehaved.
   */
  onFailure(cause?: unknown): void
  onTimeout(): void
  /**
   * Called when the frame was put elsewhere in the page: the browser then loads its document again, with an old state
   * inside.
   */
  onMoved(): void
}

export interface ModuleLoad {
  /** Sends the frame whatever has changed in `getPage()`. */
  followPage(): void
  /** Call this at the frame's `load` event. */
  noteLoaded(): void
  ping(): void
  end(): void
}

export function startModuleLoad(format: ModuleFormat, source: string, host: ModuleLoadHost): ModuleLoad {
  const token = crypto.randomUUID()
  const atLoad = host.getPage()
  const state = shareValue(atLoad.state, () => host.getPage().onStateChange)
  const texts = shareValue(atLoad.texts, () => host.getPage().onTextsChange)
  const spend = allowance(() => host.onFailure())
  const focus = guardFrameFocus(host.getFrame, () => spend(COSTS.stolenFocus))
  const startTimer = setTimeout(host.onTimeout, MODULE_START_TIMEOUT_MS)
  let readyTimer: ReturnType<typeof setTimeout> | undefined
  let moduleDocument: ModuleDocument | undefined
  let frameWindow: Window | null | undefined
  let bridgeSecret: unknown
  let sentTextEditing: boolean | undefined
  let isAlive = true
  let isReady = false
  let hasLoaded = false

  async function build(): Promise<void> {
    const compiled = format === 'react' ? await compileModuleCode(source) : undefined
    if (!isAlive) return
    moduleDocument = buildModuleDocument(compiled ? '' : source, token, atLoad.state, compiled, atLoad.texts)
    host.onDocument(moduleDocument.url)
  }

  function send(type: HostMessageType, value?: unknown): void {
    const message: ModuleFrameMessage<HostMessageType> = { channel: MODULE_CHANNEL, token, type, value }
    frameWindow?.postMessage(message, '*')
  }

  /**
   * Sends the frame what has changed in the page. With `sendsTexts`, the texts are sent even if the frame's document
   * has them already.
   */
  function followPage(sendsTexts = false): void {
    if (!isReady) return
    const page = host.getPage()
    if (state.isNewToFrame(page.state)) send('state', page.state)
    if (texts.isNewToFrame(page.texts) || sendsTexts) send('texts', page.texts)
    const textEditing = page.textEditing && page.onTextsChange !== undefined
    if (textEditing !== sentTextEditing) send('textEditing', textEditing)
    sentTextEditing = textEditing
  }

  /** Returns whether the frame is where it was: one that is moved in the page gets a new window. */
  function staysInPlace(): boolean {
    const current = host.getFrame()?.contentWindow
    frameWindow ??= current
    if (frameWindow !== current) host.onMoved()
    return isAlive
  }

  function receive(event: MessageEvent<ModuleFrameMessage<FrameMessageType> | null>): void {
    if (!moduleDocument || !event.source || event.source !== host.getFrame()?.contentWindow) return
    if (!spend(COSTS.message) || event.data?.channel !== MODULE_CHANNEL || event.data.token !== token) return
    if (!staysInPlace()) return
    const { type, value } = event.data
    const page = host.getPage()
    if (type === 'alive') bridgeSecret ??= value
    if (type === 'ready') becomeReady()
    else if (type === 'alive') host.onAlive()
    else if (type === 'state' && spend(COSTS.pageChange) && isModuleState(value)) state.fromFrame(value)
    else if (type === 'texts' && spend(COSTS.pageChange) && isModuleTexts(value)) texts.fromFrame(value)
    else if (type === 'finishTextEditing' && page.textEditing) page.onFinishTextEditing?.()
    else if (type === 'height' && Number.isFinite(value)) host.onHeight(clampHeight(value as number))
    else if (type === 'error') host.onError(errorText(value))
    else if (type === 'pointerDown' && value === bridgeSecret) focus.noteClick()
    else if (type === 'focus') focus.noteFocus()
  }

  function becomeReady(): void {
    if (isReady) return
    isReady = true
    clearTimeout(startTimer)
    clearTimeout(readyTimer)
    followPage(true)
    host.onReady()
  }

  window.addEventListener('message', receive)
  build().catch((cause: unknown) => isAlive && host.onFailure(cause))

  return {
    followPage: () => followPage(),
    noteLoaded() {
      if (!moduleDocument || !staysInPlace()) return
      // A second document, or one without the bridge: the module has left the one that it was given.
      if (hasLoaded) host.onFailure()
      else if (!isReady) readyTimer = setTimeout(host.onFailure, READY_AFTER_LOAD_MS)
      hasLoaded = true
    },
    ping: () => send('ping'),
    end() {
      isAlive = false
      isReady = false
      clearTimeout(startTimer)
      clearTimeout(readyTimer)
      window.removeEventListener('message', receive)
      for (const part of [state, texts, focus]) part.stop()
      moduleDocument?.dispose()
    },
  }
}

/** Returns a function that takes a cost from the allowance, and says whether there was enough. */
function allowance(onSpent: () => void): (cost: number) => boolean {
  let left = ALLOWANCE.atOnce
  let lastMs = performance.now()
  return (cost) => {
    const nowMs = performance.now()
    const earned = ((nowMs - lastMs) / 1000) * ALLOWANCE.perSecond
    left = Math.min(left + earned, ALLOWANCE.atOnce) - cost
    lastMs = nowMs
    if (left < 0) onSpent()
    return left >= 0
  }
}

const clampHeight = (height: number): number =>
  Math.min(Math.max(Math.ceil(height), MODULE_FRAME_MIN_HEIGHT), MODULE_FRAME_MAX_HEIGHT)

function errorText(value: unknown): string {
  // An array can be made so that its text form takes hours, and an object so that it has none.
  const isObject = typeof value === 'object' && value !== null && !(value instanceof Error)
  return (isObject ? Object.prototype.toString.call(value) : String(value)).slice(0, MODULE_ERROR_TEXT_MAX)
}
