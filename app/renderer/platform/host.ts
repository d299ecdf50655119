// Where the interface is running.

import type { WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'

declare global {
  interface Window {
    /** Present only in the desktop shell. */
    readonly velto?: WindowBridge
  }
}

export function isDesktop(): boolean {
  return typeof window !== 'undefined' && 'velto' in window
}

/** The assistant runs beside the main process, so it is there exactly when the desktop shell is. */
export const isAgentAvailable = isDesktop

export const IS_MAC = /Mac|iPhone|iPad/.test(navigator.platform || navigator.userAgent)
