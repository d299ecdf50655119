// Transcribes a media file or a podcast episode into the sentences of a book, and reports the progress.

import { join } from 'node:path'
import type { TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import { emit } from '../ipc.ts'
import { tr } from '../language.ts'
import { awaitedSource, findTask, forgetTask, keepTask } from './awaitedTasks.ts'
import { fingerprint, fingerprintOfFile, keepTranscript, readTranscript, workDir } from './cache.ts'
import {
  fetchTranscription,
  pollTask,
  type ServiceAnswer,
  submitTask,
  TaskFailedError,
  uploadToDashscope,
} from './dashscope.ts'
import {
  deleteExtractedAudio,
  downloadAudio,
  downloadExtension,
  extractAudio,
  hasContent,
  SYSTEM_CONVERTER,
  validateMediaPath,
} from './media.ts'
import { writeSegments } from './segments.ts'

/**
 * One transcription on its way through the steps below. The key is already trimmed. `source`
 * stands for the in-flight entry, the work folder and the record of a submitted task, so all three
 * must get the same value.
 */
interface Job {
  bookId: string
  key: string
  /** The fingerprint of the recording. */
  source: string
  pollIntervalMs: number | undefined
}

type Input = Pick<Job, 'bookId' | 'key'>

/** The sources that are being transcribed now. */
const inflight = new Set<string>()

/**
 * Extracts the sound first and only then looks for a cached transcript, so the `extract` phase is
 * reported even on a cache hit.
 */
export async function transcribeMedia(
  input: Input & { mediaPath: string },
  { converter = SYSTEM_CONVERTER, pollIntervalMs }: { converter?: string | null; pollIntervalMs?: number } = {},
): Promise<TranscriptSegment[]> {
  const { bookId } = input
  const key = requireKey(input.key)
  const mediaPath = await validateMediaPath(input.mediaPath)
  const source = await fingerprintOfFile(mediaPath)
  const busy = tr(
    '该文件正在转写中，请等当前任务完成后再试',
    'This file is already being transcribed. Try again when the current task finishes.',
  )
  return withInflight(source, busy, async () => {
    const folder = await workDir(source)
    emit('transcribe-progress', { phase: 'extract', bookId })
    const audio = await extractAudio(mediaPath, folder, converter)
    // Passed on as a function, so the upload and its progress event happen only if a new task has
    // to be submitted.
    const upload = () => {
      emit('transcribe-progress', { phase: 'upload', bookId })
      return uploadToDashscope(key, audio)
    }
    try {
      return await runAsyncTranscription({ bookId, key, source, pollIntervalMs }, folder, upload)
    } catch (error) {
      await deleteExtractedAudio(folder) // the next attempt extracts the sound again
      throw error
    }
  })
}

/** The service downloads the episode itself. Our copy is for playing it in the reader. */
export async function transcribeRemote(
  input: Input & { audioUrl: string },
  { pollIntervalMs }: { pollIntervalMs?: number } = {},
): Promise<{ segments: TranscriptSegment[]; mediaPath: string }> {
  const { bookId, audioUrl } = input
  const key = requireKey(input.key)
  // A source already recorded for the book wins over the fingerprint of the address, so a changed
  // address still leads to the same folder and task.
  const source = (await awaitedSource(bookId)) ?? fingerprint(audioUrl)
  const busy = tr(
    '该播客正在转写中，请等当前任务完成后再试',
    'This podcast is already being transcribed. Try again when the current task finishes.',
  )
  return withInflight(source, busy, async () => {
    const folder = await workDir(source)
    const mediaPath = join(folder, `audio.${downloadExtension(audioUrl)}`)
    emit('transcribe-progress', { phase: 'download', bookId })
    // A copy from an earlier attempt spares the download, and the address to submit is then the
    // episode's own; otherwise it is the one that `downloadAudio` returns.
    const address = (await hasContent(mediaPath)) ? audioUrl : await downloadAudio(audioUrl, mediaPath)
    const segments = await runAsyncTranscription({ bookId, key, source, pollIntervalMs }, folder, async () => address)
    return { segments, mediaPath }
  })
}

function requireKey(key: string): string {
  const trimmed = key.trim()
  if (trimmed) return trimmed
  throw new Error(
    tr('未配置阿里云百炼 API Key，请在设置中填写', "Alibaba Cloud Bailian API key isn't set. Add it in Settings."),
  )
}

/**
 * Refuses a second run for the same source instead of queueing it. No `await` stands between the
 * look-up and the insertion, so two calls in this process cannot both get through.
 */
async function withInflight<T>(source: string, busy: string, work: () => Promise<T>): Promise<T> {
  if (inflight.has(source)) throw new Error(busy)
  inflight.add(source)
  try {
    return await work()
  } finally {
    inflight.delete(source)
  }
}

/**
 * Returns the cached transcript if there is one, or else the result of a task that was submitted before. Calls
 * `audioAddress`, which may upload the sound, only if there is neither.
 */
async function runAsyncTranscription(
  job: Job,
  folder: string,
  audioAddress: () => Promise<string>,
): Promise<TranscriptSegment[]> {
  const { bookId, source } = job
  const known = await readTranscript(folder)
  if (known) emit('transcribe-progress', { phase: 'cache_hit', bookId, sentences: known.length })
  const segments = known ?? (await recognise(job, audioAddress))
  if (!known) {
    // Kept before the book is written, so if `writeSegments` fails, the next attempt finds the
    // transcript in the folder.
    await keepTranscript(folder, segments)
    emit('transcribe-progress', { phase: 'writing', bookId, sentences: segments.length })
  }
  await writeSegments(bookId, segments)
  // This comes last, and on a cache hit too, so a record left by an interrupted run goes away once
  // the book has its sentences.
  await forgetTask(source)
  emit('transcribe-progress', { phase: 'done', bookId, sentences: segments.length, cached: known !== null })
  return segments
}

async function recognise(job: Job, audioAddress: () => Promise<string>): Promise<TranscriptSegment[]> {
  const { bookId, key, source, pollIntervalMs } = job
  const earlier = await findTask(source)
  // With an earlier task the address is never read, because `submitTask` is not called then.
  const address = earlier ? '' : await audioAddress()
  emit('transcribe-progress', { phase: 'asr', bookId })
  const taskId = earlier?.id ?? (await submitTask(key, address))
  // Recorded before polling starts, so an attempt that is cut off can resume this task instead of
  // submitting another.
  if (!earlier) await keepTask(source, taskId, bookId)
  try {
    return await resultOf(await pollTask(key, taskId, bookId, pollIntervalMs), pollIntervalMs)
  } catch (error) {
    // A task that failed is of no more use, so its record goes. After a different error the record
    // stays and the next attempt polls the same task, unless it was already old when found.
    if (error instanceof TaskFailedError || earlier?.isOld) await forgetTask(source)
    throw error
  }
}

/**
 * Both errors thrown here are `TaskFailedError`, which makes `recognise` forget the task, so the
 * next attempt submits a new one.
 */
async function resultOf({ output }: ServiceAnswer, pollIntervalMs?: number): Promise<TranscriptSegment[]> {
  const url = output?.results?.[0]?.transcription_url
  if (typeof url !== 'string') {
    throw new TaskFailedError(
      tr(
        '转写结果缺少 transcription_url（该单集可能无法识别）',
        'Transcription result is missing transcription_url (this episode may not be recognizable)',
      ),
    )
  }
  const segments = await fetchTranscription(url, pollIntervalMs)
  if (segments.length > 0) return segments
  throw new TaskFailedError(
    tr(
      '转写返回 0 句，请确认音频里有语音内容',
      'Transcription returned no sentences. Check that the audio contains speech.',
    ),
  )
}
