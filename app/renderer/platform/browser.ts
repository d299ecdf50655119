// The host when the interface runs in a plain browser page. Functions that need the desktop shell throw or do nothing.

import type { PlatformAdapter } from './adapter.ts'

export const browserPlatform: PlatformAdapter = {
  shell: 'browser',
  invoke: (command) => desktopOnly(`command ${command}`),
  listen: async () => () => {},
  convertFileSrc: (path) => path,
  openDatabase: () => desktopOnly('database'),
  fetch: (input, init) => fetch(input, init),
  async openUrl(url) {
    window.open(url, '_blank', 'noopener')
  },
  readFile: () => desktopOnly('readFile'),
  fileSize: () => desktopOnly('fileSize'),
  writeTextFile: () => desktopOnly('writeTextFile'),
  appendAppDataFile: () => desktopOnly('appendAppDataFile'),
  openDialog: async () => null,
  saveDialog: async () => null,
  confirmDialog: async (message) => window.confirm(message),
  getAppVersion: async () => '',
  checkUpdate: async () => null,
  relaunch: async () => location.reload(),
  onWindowResized: async () => () => {},
}

async function desktopOnly(operation: string): Promise<never> {
  throw new Error(`${operation} is only available in the desktop app`)
}
