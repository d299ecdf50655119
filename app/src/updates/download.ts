// Downloads files from the update feed. A package must have the digest that the feed announced, and a server that stops
// sending ends the attempt, since the dialog that waits for the download cannot be closed.

import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { messageWithReason } from '../http.ts'
import { tr } from '../language.ts'
import type { PackageFile } from './manifest.ts'

/** Receives the bytes so far and their total, which is 0 when the size is unknown. */
export type Progress = (downloaded: number, total: number) => void

const SILENCE_MS = 60_000
const PROGRESS_INTERVAL_MS = 100

export async function fetchText(url: string): Promise<string> {
  const chunks: Uint8Array[] = []
  for await (const { chunk } of receive(url)) chunks.push(chunk)
  return Buffer.concat(chunks).toString()
}

/** Downloads the package into a new file. If this fails, the caller removes what is left of it. */
export async function downloadPackage(
  { url, sha512, size = 0 }: PackageFile,
  file: string,
  onProgress: Progress,
): Promise<void> {
  const digest = createHash('sha512')
  let progress: Parameters<Progress> = [0, size]
  let reportedAt = 0
  async function* checked() {
    for await (const { chunk, length } of receive(url)) {
      digest.update(chunk)
      progress = [progress[0] + chunk.length, length || size]
      if (Date.now() - reportedAt > PROGRESS_INTERVAL_MS) {
        reportedAt = Date.now()
        onProgress(...progress)
      }
      yield chunk
    }
  }
  await writeFile(file, checked(), { flag: 'wx' })
  onProgress(...progress)
  if (digest.digest('base64') !== sha512.trim()) {
    throw new Error(
      tr('安装包校验失败（sha512 不一致），请重试', 'Package verification failed (sha512 mismatch). Please try again.'),
    )
  }
}

/** Yields the chunks of a successful response, each with the announced length of the whole body, or 0. */
async function* receive(url: string): AsyncGenerator<{ chunk: Uint8Array; length: number }> {
  const silence = new AbortController()
  const timer = setTimeout(() => {
    silence.abort(new Error(tr('一分钟没有收到数据，请重试', 'No data arrived for a minute. Please try again.')))
  }, SILENCE_MS)
  try {
    const headers = { 'Cache-Control': 'no-cache' }
    const response = await fetch(url, { cache: 'no-store', headers, signal: silence.signal })
    if (!response.ok || !response.body) throw new Error(`HTTP ${response.status}: ${url}`)
    const length = Number(response.headers.get('Content-Length')) || 0
    for await (const chunk of response.body) {
      timer.refresh()
      yield { chunk, length }
    }
  } catch (error) {
    throw new Error(messageWithReason(error), { cause: error })
  } finally {
    clearTimeout(timer)
    silence.abort() // this also cancels a response that was not read to its end
  }
}
