// The one object through which the interface reaches the rest of the machine: `velto` on the window.

import type { ExecuteResult, Row } from '../db/connection.ts'
import type { ServiceAddresses } from '../services.ts'
import type { CommandName, Commands } from './commands.ts'
import type { EventName, Events } from './events.ts'

export type Unsubscribe = () => void

export interface FileFilter {
  name: string
  /** File extensions without the dot. */
  extensions: string[]
}

export interface SaveDialogOptions {
  filters?: FileFilter[]
  title?: string
  defaultPath?: string
}

export interface OpenDialogOptions extends SaveDialogOptions {
  directory?: boolean
  multiple?: boolean
}

export interface ConfirmDialogOptions {
  title?: string
  okLabel?: string
  cancelLabel?: string
}

export type HeaderPairs = Array<[name: string, value: string]>

export interface HttpRequest {
  url: string
  method: string
  headers: HeaderPairs
  body: Uint8Array | null
}

export interface HttpResponseHead {
  status: number
  statusText: string
  headers: HeaderPairs
  /** The address after all redirects. */
  url: string
}

export interface UpdateOffer {
  version: string
  notes?: string
  manualDownloadUrl?: string
}

/** A part of a file, in bytes. A negative start counts from the end of the file; a part beyond the end is shorter. */
export interface FilePart {
  start: number
  length: number
}

export interface WindowBridge {
  /** The system's name as Node reports it: "darwin", "win32", "linux". */
  readonly platform: string
  readonly services: ServiceAddresses
  invoke<K extends CommandName>(command: K, args?: Commands[K]['args']): Promise<Commands[K]['result']>
  /** A captured page or a tool call that arrived early is passed to the first listener. */
  onEvent<K extends EventName>(name: K, handler: (payload: Events[K]) => void): Unsubscribe
  db: {
    load(url: string): Promise<true>
    execute(sql: string, params?: readonly unknown[]): Promise<ExecuteResult>
    select<R = Row>(sql: string, params?: readonly unknown[]): Promise<R[]>
  }
  http: {
    start(id: string, request: HttpRequest): Promise<HttpResponseHead>
    abort(id: string): void
    onChunk(handler: (id: string, bytes: Uint8Array) => void): Unsubscribe
    onEnd(handler: (id: string) => void): Unsubscribe
    onError(handler: (id: string, message: string) => void): Unsubscribe
  }
  openUrl(url: string): Promise<void>
  /** Returns the local path of a dropped file, or an empty text for one without a path, such as a pasted picture. */
  pathForFile(file: unknown): string
  dialog: {
    open(options?: OpenDialogOptions): Promise<string | string[] | null>
    save(options?: SaveDialogOptions): Promise<string | null>
    confirm(message: string, options?: ConfirmDialogOptions): Promise<boolean>
  }
  fs: {
    /** Reads the whole file, or only `part`. */
    readFile(path: string, part?: FilePart): Promise<Uint8Array>
    /** Returns the size in bytes. */
    fileSize(path: string): Promise<number>
    writeTextFile(path: string, text: string): Promise<void>
    appendAppData(relativePath: string, text: string): Promise<string>
  }
  app: {
    version(): Promise<string>
    relaunch(): Promise<void>
    checkUpdate(): Promise<UpdateOffer | null>
    downloadUpdate(): Promise<void>
    /** Every ending waits up to 3 s for `finish`. If the user closes the window, `mayClose` is called after it. */
    onEnding(handler: { finish(): Promise<void>; mayClose(): Promise<boolean> }): void
  }
}
