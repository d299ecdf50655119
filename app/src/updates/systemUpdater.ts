// The interface that the updater of each operating system implements.

import type { UpdateOffer } from '@quillmere/core/bridge/windowBridge.ts'
import type { Progress } from './download.ts'

export interface Updater {
  check(): Promise<UpdateOffer | null>
  download(onProgress: Progress): Promise<void>
  /** Ends the application and returns true, or returns false if there is nothing to install. */
  install(): Promise<boolean>
}

export interface UpdaterOptions {
  /** The folder that holds the update server's files, with a slash at its end. */
  feedUrl: string
  /** Closes the application normally, so that it saves its data. */
  quit(): void
}
