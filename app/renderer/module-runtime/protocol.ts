// What a module's frame and the page that holds it say to each other, and what module code sees of it.
// The page trusts nothing that comes from the frame: module code can send any message that the bridge can.
import type { ModuleState, ModuleTexts } from '@quillmere/core/wikiModuleSpec.ts'

export const MODULE_CHANNEL = 'quillmere-module-v1'

/** Content that is taller scrolls inside its frame. */
export const MODULE_FRAME_MAX_HEIGHT = 1200

/** The element into which a React module is rendered. */
export const MODULE_ROOT_ID = 'quillmere-module-root'

export type HostMessageType = 'state' | 'texts' | 'textEditing' | 'ping'

/**
 * `alive` shows that the frame's process is not stuck. It answers `ping`, and is sent once before any module code runs,
 * then with a secret of the bridge. `pointerDown` repeats that secret: the user has really clicked into the frame.
 * `focus` says that the frame has got the focus, by whatever means.
 */
export type FrameMessageType =
  'ready' | 'state' | 'texts' | 'finishTextEditing' | 'height' | 'error' | 'pointerDown' | 'focus' | 'alive'

export interface ModuleFrameMessage<Type extends HostMessageType | FrameMessageType> {
  channel: typeof MODULE_CHANNEL
  /** Made anew for each load of the frame. */
  token: string
  type: Type
  value?: unknown
}

/** Fired on the frame's window, without a payload. */
export const STATE_EVENT = 'quillmere:state'
export const TEXTS_EVENT = 'quillmere:texts'
export const TEXT_EDITING_EVENT = 'quillmere:text-editing'

/** The global `quillmereModule` of the frame. */
export interface ModuleApi {
  getState(): ModuleState
  /** Replaces the whole state. Throws for anything but a JSON object of at most 64 KB. */
  setState(next: unknown): void
  getText(id: string, fallback: ModuleTexts[string]): string
  /** Does nothing outside text-editing mode. Throws for an empty id, and when the texts grow beyond 64 KB. */
  setText(id: string, value: string): void
  isTextEditing(): boolean
}
