// Client of the speech-to-text service, which turns a sound file or a web address into sentences.

import { basename } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { TranscriptSegment } from '@quillmere/core/bridge/transcription.ts'
import type { BothLanguages } from '@quillmere/core/language.ts'
import { serviceAddresses } from '@quillmere/core/services.ts'
import { messageWithReason } from '../http.ts'
import { emit } from '../ipc.ts'
import { tr } from '../language.ts'
import { fileForm } from './fileForm.ts'

export const REMOTE_MODEL = 'paraformer-v2'
export const USER_AGENT = 'velto/0.1'
const POLL_INTERVAL_MS = 3_000
const POLL_MAX_TRIES = 400
const RESULT_MAX_TRIES = 10
/** A new task may be unknown for a moment. After so many answers in a row, the service has lost it. */
const UNKNOWN_MAX_TRIES = 10
const AUTH_FAIL_TAG = '[AUTH]'

const POLICY_FAILED = { zh: '取上传凭证失败', en: 'Failed to get upload credentials' }
const UPLOAD_FAILED = { zh: '上传音频到临时存储失败', en: 'Failed to upload audio to temporary storage' }
const SUBMIT_FAILED = { zh: '提交转写任务失败', en: 'Failed to submit transcription task' }
const POLL_FAILED = { zh: '查询转写任务失败', en: 'Failed to query transcription task' }
const RESULT_FAILED = { zh: '下载转写结果失败', en: 'Failed to download transcription result' }

/** The fields of the service's answers that we use. Any may be missing or of another type. */
export interface ServiceAnswer {
  message?: unknown
  data?: Record<string, unknown>
  output?: {
    task_id?: unknown
    task_status?: unknown
    message?: unknown
    results?: Array<{ transcription_url?: unknown }>
  }
}

interface Recognition {
  transcripts?: Array<{
    sentences?: Array<{ text?: unknown; begin_time?: unknown; end_time?: unknown; speaker_id?: unknown }>
  }>
}

/** The task has ended without a text, and asking for it again is of no use. */
export class TaskFailedError extends Error {}

/** Uploads a file to the service's temporary storage and returns its address there. */
export async function uploadToDashscope(key: string, filePath: string): Promise<string> {
  const query = new URLSearchParams({ action: 'getPolicy', model: REMOTE_MODEL })
  const { status, body } = await ask(serviceUrl(`/api/v1/uploads?${query}`), POLICY_FAILED, { key })
  if (isRefused(status)) throw authError(status)
  const answer = parse<ServiceAnswer>(body)
  if (!answer) throw new Error(tr('上传凭证返回非法 JSON', 'Upload credentials returned invalid JSON'))

  const credential = (member: string): string => {
    const value = answer.data?.[member]
    if (typeof value === 'string') return value
    const reason = withoutKey(key, answer.message)
    throw new Error(
      tr(`上传凭证缺少字段 ${member}：${reason}`, `Upload credentials missing field ${member}: ${reason}`),
    )
  }
  const objectKey = `${credential('upload_dir')}/${basename(filePath)}`
  const fields = {
    OSSAccessKeyId: credential('oss_access_key_id'),
    policy: credential('policy'),
    Signature: credential('signature'),
    'x-oss-object-acl': credential('x_oss_object_acl'),
    'x-oss-forbid-overwrite': credential('x_oss_forbid_overwrite'),
    key: objectKey,
    success_action_status: '200',
  }
  const stored = await ask(credential('upload_host'), UPLOAD_FAILED, await fileForm(fields, filePath))
  if (stored.status < 200 || stored.status > 299) {
    const reason = `HTTP ${stored.status} ${stored.body.trim()}`
    throw new Error(tr(`上传音频失败：${reason}`, `Failed to upload audio: ${reason}`))
  }
  return `oss://${objectKey}`
}

/** Starts a transcription and returns the id of its task. */
export async function submitTask(key: string, audioUrl: string): Promise<string> {
  const { status, body } = await ask(serviceUrl('/api/v1/services/audio/asr/transcription'), SUBMIT_FAILED, {
    key,
    method: 'POST',
    headers: {
      'X-DashScope-Async': 'enable',
      'Content-Type': 'application/json',
      ...(audioUrl.startsWith('oss://') && { 'X-DashScope-OssResourceResolve': 'enable' }),
    },
    body: JSON.stringify({
      model: REMOTE_MODEL,
      input: { file_urls: [audioUrl] },
      parameters: {
        channel_id: [0],
        diarization_enabled: true,
        timestamp_alignment_enabled: true,
        language_hints: ['zh', 'en'],
      },
    }),
  })
  if (isRefused(status)) throw authError(status)
  const answer = parse<ServiceAnswer>(body)
  const taskId = answer?.output?.task_id
  if (typeof taskId === 'string') return taskId
  const reason = withoutKey(key, answer?.message) || tr('无 task_id', 'no task_id')
  throw new Error(tr(`${SUBMIT_FAILED.zh}：${reason}`, `${SUBMIT_FAILED.en}: ${reason}`))
}

/**
 * Waits for the end of the task and returns the service's last answer. A dropped connection does not end the waiting:
 * the task runs on, and is charged for.
 */
export async function pollTask(
  key: string,
  taskId: string,
  bookId: string,
  intervalMs = POLL_INTERVAL_MS,
): Promise<ServiceAnswer> {
  let dropped: unknown
  let unknownTries = 0
  for (let tries = 0; tries < POLL_MAX_TRIES; tries++) {
    dropped = undefined
    const response = await ask(serviceUrl(`/api/v1/tasks/${encodeURIComponent(taskId)}`), POLL_FAILED, { key }).catch(
      (error) => {
        dropped = error
      },
    )
    if (response && isRefused(response.status)) throw authError(response.status)
    const answer = parse<ServiceAnswer>(response?.body ?? '') ?? {}
    const status = answer.output?.task_status
    if (status === 'SUCCEEDED') return answer
    if (status === 'FAILED') {
      const reason = withoutKey(key, answer.output?.message) || status
      throw new TaskFailedError(tr(`转写任务失败: ${reason}`, `Transcription task failed: ${reason}`))
    }
    unknownTries = status === 'UNKNOWN' || response?.status === 404 ? unknownTries + 1 : 0
    if (unknownTries === UNKNOWN_MAX_TRIES) {
      throw new TaskFailedError(
        tr(
          '转写服务已找不到这个任务。重试会重新提交并计费。',
          'The service no longer has this transcription task. Retry submits and pays for a new one.',
        ),
      )
    }
    emit('transcribe-progress', { phase: 'asr_polling', bookId })
    await wait(intervalMs)
  }
  if (dropped) throw dropped
  throw new Error(
    tr('转写超时：任务长时间未完成，请稍后重试', 'Transcription timed out: the task took too long. Try again later.'),
  )
}

export async function fetchTranscription(url: string, intervalMs = POLL_INTERVAL_MS): Promise<TranscriptSegment[]> {
  const body = await downloadResult(url, intervalMs)
  const recognition = parse<Recognition>(body)
  if (!recognition) throw new Error(tr('转写结果非法 JSON', 'Transcription result is invalid JSON'))
  const segments: TranscriptSegment[] = []
  for (const { sentences } of listOf(recognition.transcripts)) {
    for (const sentence of listOf(sentences)) {
      const text = String(sentence.text ?? '').trim()
      if (!text) continue
      segments.push({
        idx: segments.length,
        beginMs: Number(sentence.begin_time) || 0,
        endMs: Number(sentence.end_time) || 0,
        text,
        speakerId: typeof sentence.speaker_id === 'number' ? sentence.speaker_id : null,
      })
    }
  }
  return segments
}

async function downloadResult(url: string, intervalMs: number): Promise<string> {
  for (let tries = 1; ; tries++) {
    try {
      const { status, body } = await ask(url, RESULT_FAILED)
      // A refusal may be JSON, too, and would pass for a recording without speech: the paid task would be forgotten.
      if (status >= 400)
        throw new Error(tr(`${RESULT_FAILED.zh}: HTTP ${status}`, `${RESULT_FAILED.en}: HTTP ${status}`))
      return body
    } catch (error) {
      if (tries === RESULT_MAX_TRIES) throw error
      await wait(intervalMs)
    }
  }
}

function authError(status: number): Error {
  return new Error(
    `${AUTH_FAIL_TAG} ${tr(
      `百炼 API Key 无效或未授权（HTTP ${status}）。请在「API 设置」核对填的是百炼/DashScope 的 Key 且已开通服务。`,
      `Bailian API key is invalid or unauthorized (HTTP ${status}). In API settings, check that it's a Bailian/DashScope key with the service enabled.`,
    )}`,
  )
}

function isRefused(status: number): boolean {
  return status === 401 || status === 403
}

/** Sends a request. `key` is only given for the service itself, not for its storage. */
async function ask(
  url: string,
  failure: BothLanguages,
  { key = '', ...init }: RequestInit & { key?: string } = {},
): Promise<{ status: number; body: string }> {
  const headers = { ...init.headers, 'User-Agent': USER_AGENT, ...(key && { Authorization: `Bearer ${key}` }) }
  try {
    const response = await fetch(url, { ...init, headers })
    return { status: response.status, body: await response.text() }
  } catch (error) {
    throw new Error(`${tr(failure.zh, failure.en)}: ${withoutKey(key, messageWithReason(error))}`)
  }
}

/** Removes the key from an error message: the service or the web client may have quoted it. */
function withoutKey(key: string, message: unknown): string {
  const text = String(message ?? '')
  return key ? text.replaceAll(key, '***') : text
}

function serviceUrl(path: string): string {
  return serviceAddresses(process.env).dashscope + path
}

function parse<T extends object>(json: string): T | null {
  try {
    return Object(JSON.parse(json))
  } catch {
    return null
  }
}

function listOf<T>(value: T[] | undefined): T[] {
  return Array.isArray(value) ? value : []
}
