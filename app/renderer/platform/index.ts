// The only way from the interface to its host. Each function looks up the current adapter when it is called.

import type { PlatformAdapter } from './adapter.ts'
import { browserPlatform } from './browser.ts'
import { createDesktopPlatform } from './desktop.ts'

export type { PlatformAdapter, UpdateInfo } from './adapter.ts'
export { askBeforeClosing, finishBeforeEnding } from './ending.ts'
export { IS_MAC, isAgentAvailable, isDesktop } from './host.ts'

/**
 * An adapter set here wins over detection, even when a desktop bridge is present.
 */
let injected: PlatformAdapter | null = null
let desktop: PlatformAdapter | null = null

/**
 * Chooses in a fixed order: the injected adapter, then the browser one when there is no bridge,
 * then the desktop one. Nothing is decided at import time.
 */
export function currentPlatform(): PlatformAdapter {
  if (injected) return injected
  // The `typeof` test comes first because reading `window.velto` throws where no `window` exists,
  // as in plain Node.
  if (typeof window === 'undefined' || !window.velto) return browserPlatform
  // Built once and kept, since each desktop adapter registers its own HTTP handlers on the bridge
  // and tracks its own running requests. It stays bound to the bridge it was built with.
  desktop ??= createDesktopPlatform(window.velto)
  return desktop
}

/** Uses this adapter for all later calls instead of detecting the host. */
export function setPlatform(adapter: PlatformAdapter): void {
  // Functions that were imported earlier follow the change too, but subscriptions already made
  // stay with the adapter that made them.
  injected = adapter
}

export const invoke: PlatformAdapter['invoke'] = (command, args) => currentPlatform().invoke(command, args)
export const listen: PlatformAdapter['listen'] = (name, handler) => currentPlatform().listen(name, handler)
export const convertFileSrc: PlatformAdapter['convertFileSrc'] = (path) => currentPlatform().convertFileSrc(path)
export const openDatabase: PlatformAdapter['openDatabase'] = (url) => currentPlatform().openDatabase(url)
/**
 * On the desktop the main process sends the request; in a browser page the page's own `fetch`
 * does, with the browser's limits on origins and headers.
 */
export const platformFetch: PlatformAdapter['fetch'] = (input, init) => currentPlatform().fetch(input, init)
export const openUrl: PlatformAdapter['openUrl'] = (url) => currentPlatform().openUrl(url)
export const readFile: PlatformAdapter['readFile'] = (path, part) => currentPlatform().readFile(path, part)
export const fileSize: PlatformAdapter['fileSize'] = (path) => currentPlatform().fileSize(path)
export const writeTextFile: PlatformAdapter['writeTextFile'] = (path, text) =>
  currentPlatform().writeTextFile(path, text)
export const appendAppDataFile: PlatformAdapter['appendAppDataFile'] = (relativePath, text) =>
  currentPlatform().appendAppDataFile(relativePath, text)
/**
 * In a browser page this resolves to null, which a caller cannot tell from a cancelled dialog.
 */
export const openDialog: PlatformAdapter['openDialog'] = (options) => currentPlatform().openDialog(options)
export const saveDialog: PlatformAdapter['saveDialog'] = (options) => currentPlatform().saveDialog(options)
export const confirmDialog: PlatformAdapter['confirmDialog'] = (message, options) =>
  currentPlatform().confirmDialog(message, options)
/**
 * The version is an empty string in a browser page.
 */
export const getAppVersion: PlatformAdapter['getAppVersion'] = () => currentPlatform().getAppVersion()
export const checkUpdate: PlatformAdapter['checkUpdate'] = () => currentPlatform().checkUpdate()
/**
 * A browser page is reloaded instead.
 */
export const relaunch: PlatformAdapter['relaunch'] = () => currentPlatform().relaunch()
export const onWindowResized: PlatformAdapter['onWindowResized'] = (callback) =>
  currentPlatform().onWindowResized(callback)
