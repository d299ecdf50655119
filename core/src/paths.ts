// The paths of the application's own data. Nothing here touches the disk: whoever writes a file must create the folders
// above it.

import { homedir } from 'node:os'
import { join } from 'node:path'

export const APP_IDENTIFIER = 'com.tauri-app.tarnel-qox'

export function getAppDataDir(): string {
  return process.env.QUILLMERE_DATA_DIR?.trim() || join(userConfigDir(), APP_IDENTIFIER)
}

/** Returns the folder in which the system wants applications to keep a user's settings and data. */
export function userConfigDir(): string {
  switch (process.platform) {
    case 'darwin':
      return join(homedir(), 'Library', 'Application Support')
    case 'win32':
      return process.env.APPDATA || join(homedir(), 'AppData', 'Roaming')
    default:
      return process.env.XDG_CONFIG_HOME || join(homedir(), '.config')
  }
}

export const dbPath = (dataDir = getAppDataDir()): string => join(dataDir, 'tarnel-qox.db')
export const extensionTokenPath = (dataDir = getAppDataDir()): string => join(dataDir, 'extension_token.txt')
export const articleImagesDir = (dataDir = getAppDataDir()): string => join(dataDir, 'article_images')
export const agentHome = (dataDir = getAppDataDir()): string => join(dataDir, 'agent')
export const piAgentDir = (dataDir = getAppDataDir()): string => join(agentHome(dataDir), 'pi')
export const sessionsDir = (dataDir = getAppDataDir()): string => join(agentHome(dataDir), 'sessions')
export const attachmentsDir = (dataDir = getAppDataDir()): string => join(agentHome(dataDir), 'attachments')
