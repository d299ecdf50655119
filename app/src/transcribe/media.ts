// Checks media files on the disk, takes out their sound and downloads episodes.

import { execFile } from 'node:child_process'
import { createWriteStream } from 'node:fs'
import { open, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, extname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { messageWithReason } from '../http.ts'
import { tr } from '../language.ts'
import { realLocalFile } from '../localFile.ts'
import { USER_AGENT } from './dashscope.ts'

/** The extension of a download whose address does not show its format. */
const UNKNOWN_AUDIO = 'audio'
const AUDIO_EXTS = ['mp3', 'm4a', 'wav', 'aac', 'flac', 'ogg', 'opus', UNKNOWN_AUDIO]
const VIDEO_EXTS = ['mp4', 'mov', 'm4v', 'webm', 'mkv', 'avi']
const MEDIA_EXTS = new Set([...AUDIO_EXTS, ...VIDEO_EXTS])

/** The system's converter; null on systems other than macOS, which bring none. */
export const SYSTEM_CONVERTER = process.platform === 'darwin' ? '/usr/bin/afconvert' : null

const run = promisify(execFile)

/** Returns the real path of an audio or video file, and throws for any other path. */
export async function validateMediaPath(path: string): Promise<string> {
  const real = await realLocalFile(path).catch(({ message }: Error) => {
    throw new Error(tr(`无法规范化路径 '${path}': ${message}`, `Failed to resolve path '${path}': ${message}`))
  })
  if (!(await stat(real)).isFile()) {
    throw new Error(tr(`路径不是常规文件: ${real}`, `Path is not a regular file: ${real}`))
  }
  const extension = extname(real).slice(1).toLowerCase()
  if (!MEDIA_EXTS.has(extension)) {
    throw new Error(tr(`不支持的媒体格式: .${extension}`, `Unsupported media format: .${extension}`))
  }
  return real
}

/** Extracts the sound of a media file into `folder`. Returns the file to send, which is compressed if possible. */
export async function extractAudio(mediaPath: string, folder: string, converter: string | null): Promise<string> {
  if (!converter) {
    throw new Error(
      tr('本地视频/音频转写目前只支持 macOS', 'Local video/audio transcription is only supported on macOS for now'),
    )
  }
  const { wave, compressed } = extractedAudio(folder)
  const convert = async (format: readonly string[], target: string) => {
    if (await hasContent(target)) return
    await writeWhole(target, (draft) => run(converter, [...format, '-c', '1', mediaPath, draft]))
  }
  try {
    await convert(['-f', 'WAVE', '-d', 'LEI16@16000'], wave)
  } catch (error) {
    const { stderr, message } = error as Error & { stderr?: string }
    const reason = stderr?.trim() || message
    throw new Error(
      tr(
        `afconvert 抽音频失败（该文件可能无音轨）: ${reason}`,
        `afconvert failed to extract audio (the file may have no audio track): ${reason}`,
      ),
    )
  }
  try {
    await convert(['-f', 'm4af', '-d', 'aac'], compressed)
    return compressed
  } catch {
    return wave // a larger file, but just as usable
  }
}

export async function deleteExtractedAudio(folder: string): Promise<void> {
  await Promise.allSettled(Object.values(extractedAudio(folder)).map((file) => rm(file, { force: true })))
}

function extractedAudio(folder: string) {
  return { wave: join(folder, 'audio_16k_mono.wav'), compressed: join(folder, 'audio.m4a') }
}

/** Returns the extension under which a download can be played and transcribed later. */
export function downloadExtension(url: string): string {
  const extension = extname(URL.parse(url)?.pathname ?? '').slice(1)
  return MEDIA_EXTS.has(extension.toLowerCase()) ? extension : UNKNOWN_AUDIO
}

/** Downloads the episode. Returns its address after all redirects. */
export async function downloadAudio(url: string, file: string): Promise<string> {
  const fail = (error: unknown): never => {
    throw new Error(`${tr('下载音频失败', 'Failed to download audio')}: ${messageWithReason(error)}`)
  }
  const response = await fetch(url, { headers: { 'User-Agent': USER_AGENT } }).catch(fail)
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(tr(`下载音频失败：HTTP ${response.status}`, `Failed to download audio: HTTP ${response.status}`))
  }
  // A network that wants a login answers every address with its own page, which would stay in the episode's place.
  if (response.headers.get('Content-Type')?.startsWith('text/html')) {
    await response.body?.cancel()
    fail(new Error(tr('收到的是网页，不是音频', 'a web page arrived instead of the audio')))
  }
  await writeWhole(file, (draft) => pipeline(response.body ?? [], createWriteStream(draft))).catch(fail)
  return response.url || url
}

export async function hasContent(file: string): Promise<boolean> {
  const found = await stat(file).catch(() => null)
  return found !== null && found.size > 0
}

/**
 * Writes a file through a draft that is renamed at the end, so that an interrupted write is never taken for the
 * complete file.
 */
async function writeWhole(file: string, write: (draft: string) => Promise<unknown>): Promise<void> {
  const draft = join(dirname(file), `partial-${basename(file)}`)
  await rm(draft, { force: true })
  try {
    await write(draft)
    const written = await open(draft, 'r+')
    await written.sync().finally(() => written.close())
    await rename(draft, file)
  } catch (error) {
    await rm(draft, { force: true })
    throw error
  }
}
