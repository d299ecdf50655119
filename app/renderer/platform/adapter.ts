// The functions that the interface needs from its host: the desktop shell, or a plain browser page.

import type { EventName, Events } from '@quillmere/core/bridge/events.ts'
import type {
  ConfirmDialogOptions,
  OpenDialogOptions,
  SaveDialogOptions,
  Unsubscribe,
  WindowBridge,
} from '@quillmere/core/bridge/windowBridge.ts'
import type { DbConnection } from '@quillmere/core/db/connection.ts'

export type Fetch = (input: RequestInfo | URL, init?: RequestInit) => Promise<Response>

export interface UpdateInfo {
  version: string
  /** The release notes. */
  body?: string | undefined
  /** Where to get the installer when the application cannot replace itself. */
  manualDownloadUrl?: string | undefined
  /** `downloaded` and `total` count bytes. */
  downloadAndInstall(onProgress: (downloaded: number, total: number) => void): Promise<void>
}

export interface PlatformAdapter {
  readonly shell: 'desktop' | 'browser'
  invoke: WindowBridge['invoke']
  listen<K extends EventName>(name: K, handler: (event: { payload: Events[K] }) => void): Promise<Unsubscribe>
  /** Returns the address under which the page may load a local file. */
  convertFileSrc(path: string): string
  openDatabase(url: string): Promise<DbConnection>
  fetch: Fetch
  openUrl(url: string): Promise<void>
  readFile: WindowBridge['fs']['readFile']
  fileSize: WindowBridge['fs']['fileSize']
  /** Writes only where the user chose to in a save dialog of this run. */
  writeTextFile(path: string, text: string): Promise<void>
  /** Returns the absolute path that was written. */
  appendAppDataFile(relativePath: string, text: string): Promise<string>
  /** Resolves to a list when `multiple` is set, and to null when the user cancels. */
  openDialog(options?: OpenDialogOptions): Promise<string | string[] | null>
  saveDialog(options?: SaveDialogOptions): Promise<string | null>
  confirmDialog(message: string, options?: ConfirmDialogOptions): Promise<boolean>
  getAppVersion(): Promise<string>
  checkUpdate(): Promise<UpdateInfo | null>
  relaunch(): Promise<void>
  onWindowResized(callback: () => void): Promise<Unsubscribe>
}
