// What the updater of each operating system provides.

import type { UpdateOffer } from '@quillmere/core/bridge/windowBridge.ts'
import type { Progress } from './download.ts'

export interface Updater {
  check(): Promise<UpdateOffer | null>
  download(onProgress: Progress): Promise<void>
  /** Ends the application and answers true, unless there is nothing to install. */
  install(): Promise<boolean>
}

export interface UpdaterOptions {
  /** The folder that holds the update server's files, with a slash at its end. */
  feedUrl: string
  /** Ends the application in order. */
  quit(): void
}
