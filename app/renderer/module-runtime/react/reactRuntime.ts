// The script that the frame of a React module loads before the module's compiled code, which calls these two functions.
import { messageOf } from '@quillmere/core/messageOf.ts'
import { type ComponentType, createElement, isValidElement } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { MODULE_ROOT_ID } from '../protocol.ts'
import { missingComponent, requireModule } from './moduleRegistry.ts'
import { runtimeTexts } from './runtimeTexts.ts'

/** React's words for an element whose type is undefined, which name neither the element nor the cause. */
const INVALID_ELEMENT = /React error #130\b|Element type is invalid/

Object.assign(window, { QuillmereReactRuntime: { requireModule, renderModule } })

function renderModule(exports: Record<string, unknown>): void {
  const candidates = Object.entries(exports).filter(
    ([name, value]) => /^[A-Z]/.test(name) && typeof value === 'function',
  )
  const shown = exports.default ?? exports.Pattern ?? (candidates.length === 1 ? candidates[0]?.[1] : undefined)
  if (shown === undefined) throw new Error(runtimeTexts().noExport)
  const root = createRoot(document.getElementById(MODULE_ROOT_ID) as HTMLElement, { onUncaughtError: reportToBridge })
  // The module is drawn before the bridge says "ready", so that the first height is right and an endless render is a
  // failed start.
  flushSync(() => root.render(isValidElement(shown) ? shown : createElement(shown as ComponentType)))
}

function reportToBridge(error: unknown): void {
  const missing = INVALID_ELEMENT.test(messageOf(error)) && missingComponent()
  const message = missing ? runtimeTexts().missingModule(missing) : messageOf(error)
  window.dispatchEvent(new ErrorEvent('error', { message }))
}
