// Keeps the sound and the recognised sentences of each source, so that the user never pays twice for one.

import { createHash } from 'node:crypto'
import { mkdir, readFile, stat } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import { replaceFile } from '@quillmere/core/files/replaceFile.ts'
import { APP_IDENTIFIER } from '@quillmere/core/paths.ts'
import { REMOTE_MODEL } from './dashscope.ts'

function cacheRoot(): string {
  return join(userCacheDir(), APP_IDENTIFIER)
}

function userCacheDir(): string {
  switch (process.platform) {
    case 'darwin':
      return join(homedir(), 'Library', 'Caches')
    case 'win32':
      return process.env.LOCALAPPDATA || join(homedir(), 'AppData', 'Local')
    default:
      return process.env.XDG_CACHE_HOME || join(homedir(), '.cache')
  }
}

/** Returns the name of a source's folder in the cache. */
export function fingerprint(text: string): string {
  return createHash('sha1').update(text).digest('hex').slice(0, 16)
}

/** Returns the fingerprint of a file. A changed file gets another one, so it is transcribed again. */
export async function fingerprintOfFile(path: string): Promise<string> {
  const found = await stat(path).catch(() => null)
  return fingerprint(found ? `${path}|${found.size}|${Math.floor(found.mtimeMs / 1000)}` : path)
}

export async function workDir(source: string): Promise<string> {
  const folder = join(cacheRoot(), 'transcribe', source)
  await mkdir(folder, { recursive: true })
  return folder
}

export async function readTranscript(folder: string): Promise<TranscriptSegment[] | null> {
  try {
    const { segments } = JSON.parse(await readFile(transcriptFile(folder), 'utf8'))
    return Array.isArray(segments) && segments.length > 0 ? segments : null
  } catch {
    return null // the transcript is missing or unreadable: the service is asked again
  }
}

export async function keepTranscript(folder: string, segments: readonly TranscriptSegment[]): Promise<void> {
  const content = JSON.stringify({ version: 1, model: REMOTE_MODEL, segments })
  await replaceFile(transcriptFile(folder), content).catch(() => {}) // the caller still has the transcript
}

function transcriptFile(folder: string): string {
  return join(folder, 'transcript.json')
}
