// The desktop shell as host: everything goes over the window bridge.

import type { UpdateOffer, WindowBridge } from '@quillmere/core/bridge/windowBridge.ts'
import type { PlatformAdapter, UpdateInfo } from './adapter.ts'
import { createIpcFetch } from './ipcFetch.ts'

export function createDesktopPlatform(bridge: WindowBridge): PlatformAdapter {
  return {
    shell: 'desktop',
    invoke: (command, args) => bridge.invoke(command, args),
    // The bridge passes the bare payload, while listeners of the adapter expect an object that
    // holds it.
    listen: async (name, handler) => bridge.onEvent(name, (payload) => handler({ payload })),
    // The whole path becomes one segment, since slashes are escaped too: `/a b.png` ends in
    // `/~asset/%2Fa%20b.png`. A `?` or `#` in a file name would otherwise cut the path short.
    convertFileSrc: (path) => `${location.origin}/~asset/${encodeURIComponent(path)}`,
    async openDatabase(url) {
      // Queries wait for this, and a failed load rejects before anyone gets a connection.
      await bridge.db.load(url)
      return {
        execute: (sql, params) => bridge.db.execute(sql, params),
        select: (sql, params) => bridge.db.select(sql, params),
        // The connection is the main process's own and outlives the page.
        close: async () => true,
      }
    },
    fetch: createIpcFetch(bridge),
    openUrl: (url) => bridge.openUrl(url),
    readFile: (path, part) => bridge.fs.readFile(path, part),
    fileSize: (path) => bridge.fs.fileSize(path),
    writeTextFile: (path, text) => bridge.fs.writeTextFile(path, text),
    appendAppDataFile: (relativePath, text) => bridge.fs.appendAppData(relativePath, text),
    openDialog: (options) => bridge.dialog.open(options),
    saveDialog: (options) => bridge.dialog.save(options),
    confirmDialog: (message, options) => bridge.dialog.confirm(message, options),
    getAppVersion: () => bridge.app.version(),
    async checkUpdate() {
      const offer = await bridge.app.checkUpdate()
      // Without an offer, the falsy value goes back as it is.
      return offer && toUpdateInfo(bridge, offer)
    },
    relaunch: () => bridge.app.relaunch(),
    async onWindowResized(callback) {
      // A fresh function for each call keeps registrations apart: the same callback registered
      // twice is called twice, and each unsubscribe removes only its own.
      const listener = () => callback()
      window.addEventListener('resize', listener)
      return () => window.removeEventListener('resize', listener)
    },
  }
}

function toUpdateInfo(bridge: WindowBridge, { version, notes, manualDownloadUrl }: UpdateOffer): UpdateInfo {
  return {
    version,
    body: notes,
    manualDownloadUrl,
    async downloadAndInstall(onProgress) {
      // Listening starts before the download, so that the first progress event is not missed.
      const stopListening = bridge.onEvent('update-progress', ({ downloaded, total }) => onProgress(downloaded, total))
      try {
        await bridge.app.downloadUpdate()
      } finally {
        // Also runs when the download fails; otherwise a second attempt would still report to the
        // first attempt's callback.
        stopListening()
      }
    },
  }
}
