/*
 * Runs transcriptions from the request to the stored rows, against a speech service on loopback
 * and a database in a temporary folder. The database lasts for all the tests, while the window,
 * the working folder and the service are new for each one. Tests steer a run by replacing single
 * answers of the service, then look at the result, the progress events, the files left on the disk
 * and the requests that were made. Messages are expected in Chinese unless a test switches the
 * language.
 */
import { mkdtemp, readdir, readFile, realpath, rm, symlink, truncate, utimes, writeFile } from 'node:fs/promises'
import type { ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { migrate } from '@quillmere/core/db/migrate.ts'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import '../commands/index.ts'
import { runCommand } from '../commands/registry.ts'
import { closeDb, dbExecute, dbSelect, openDb } from '../db/index.ts'
import { setUiLanguage } from '../language.ts'
import { assetAllowed } from '../protocol.ts'
import { openTestWindow, type TestWindow } from '../testing/testWindow.ts'
import { uploadToDashscope } from './dashscope.ts'
import { writeSegments } from './segments.ts'
import { EPISODE, KEY, type SpeechService, startSpeechService } from './testing/testSpeechService.ts'
import { transcribeMedia, transcribeRemote } from './transcribe.ts'

/**
 * What the service's three sentences must become: the blank one is dropped without leaving a gap
 * in `idx`, text is trimmed, missing times turn into 0 and a missing speaker into null.
 */
const SEGMENTS = [
  { idx: 0, beginMs: 120, endMs: 900, text: 'Light bends.', speakerId: 0 },
  { idx: 1, beginMs: 0, endMs: 0, text: '为什么？', speakerId: null },
]
/**
 * Keeps the waits between polls short, so that tests which poll many times end soon.
 */
const POLLING = { pollIntervalMs: 1 }

let dataDir: string
let folder: string
let service: SpeechService
let window: TestWindow

// The book row is made once and outlives each test, because the cleanup before a test empties
// other tables only.
beforeAll(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'quillmere-transcripts-'))
  await migrate(openDb(dataDir))
  await dbExecute("INSERT INTO books (id, file_path, title, created_at) VALUES ('b1', 'x', 'Light', 0)")
})
afterAll(async () => {
  closeDb()
  await rm(dataDir, { recursive: true })
})
beforeEach(async () => {
  window = openTestWindow()
  // The temporary folder can itself lie behind a link, as on macOS, and some tests compare paths
  // with the resolved ones in error messages.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'quillmere-transcribe-')))
  service = await startSpeechService()
  // Sends the cache into the test's own folder on each platform. Downloads can then be found by
  // listing `folder`, and no test meets the cache of another.
  for (const variable of ['HOME', 'LOCALAPPDATA', 'XDG_CACHE_HOME']) vi.stubEnv(variable, folder)
  vi.stubEnv('QUILLMERE_DASHSCOPE_URL', service.origin)
  // The database is shared, so rows from the test before would otherwise show up in `stored`.
  for (const table of ['transcript_segments', 'settings']) await dbExecute(`DELETE FROM ${table}`)
})
afterEach(async () => {
  // One test switches to English, and the others compare Chinese messages.
  setUiLanguage('zh')
  service.close()
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

/** Returns the progress events since the last call. */
function progress() {
  // Opening another window is what forgets the events: the next call reads from that one. A test
  // that calls this twice therefore sees each run apart.
  const heard = window.received('transcribe-progress')
  window = openTestWindow()
  return heard
}
const phases = () => progress().map(({ phase }) => phase)
/**
 * Returns each row as a plain list in the order of the selected columns: idx, text, cleaned text,
 * paragraph.
 */
const stored = async () =>
  (await dbSelect('SELECT idx, text, clean_text, paragraph FROM transcript_segments ORDER BY idx')).map(Object.values)
/**
 * The usual address leads through a redirect and carries a query, so a plain call also covers
 * both.
 */
const podcast = (audioUrl = `${service.origin}/moved/episode.mp3?from=feed`, key = KEY) =>
  transcribeRemote({ bookId: 'b1', audioUrl, key }, POLLING)

test('an episode is downloaded and transcribed only once', async () => {
  const { segments, mediaPath } = await podcast()
  expect(segments).toEqual(SEGMENTS)
  expect([mediaPath.endsWith('audio.mp3'), await readFile(mediaPath, 'utf8')]).toEqual([true, EPISODE])
  // The service is given the address after the redirect, not the one that was asked for.
  expect(service.sound()).toBe(`${service.origin}/episode`)
  expect(progress()).toEqual([
    { phase: 'download', bookId: 'b1' },
    { phase: 'asr', bookId: 'b1' },
    { phase: 'asr_polling', bookId: 'b1' },
    { phase: 'writing', bookId: 'b1', sentences: 2 },
    { phase: 'done', bookId: 'b1', sentences: 2, cached: false },
  ])
  // Removing the rows shows that a cached run writes them to the database again.
  await dbExecute('DELETE FROM transcript_segments')
  service.requests.length = 0
  // The empty list proves that the second run asks the network for nothing, neither the episode
  // nor the transcript.
  expect([await podcast(), service.requests]).toEqual([{ segments, mediaPath }, []])
  expect(progress()).toEqual([
    { phase: 'download', bookId: 'b1' },
    { phase: 'cache_hit', bookId: 'b1', sentences: 2 },
    { phase: 'done', bookId: 'b1', sentences: 2, cached: true },
  ])
  expect(await stored()).toEqual([
    [0, 'Light bends.', null, null],
    [1, '为什么？', null, null],
  ])
  expect(await readFile(join(dirname(mediaPath), 'transcript.json'), 'utf8')).toBe(
    JSON.stringify({ version: 1, model: 'paraformer-v2', segments }),
  )
})

test('a download that breaks off, or brings a web page, is never taken for the whole episode', async () => {
  const audioFiles = async () =>
    (await readdir(folder, { recursive: true })).map((name) => basename(name)).filter((name) => /^audio/.test(name))
  // Resolves with the open response once its first bytes are written. The response is not ended,
  // so the download hangs until the test breaks it off.
  const slow = new Promise<ServerResponse>((resolve) => {
    service.replaced.set('GET /episode', (response) => response.write('sound', () => resolve(response)))
  })
  // The expectation is attached before the connection breaks, so that the rejection already has a
  // handler when it comes.
  const outcome = expect(podcast()).rejects.toThrow(/^下载音频失败: /)
  const response = await slow
  // Bytes sent by the service need a moment to reach the disk, so the draft is awaited before the
  // folder is inspected.
  await vi.waitFor(async () =>
    expect(await readdir(folder, { recursive: true })).toContainEqual(expect.stringContaining('partial-audio.mp3')),
  )
  expect(await audioFiles()).toEqual([]) // if the process were killed now, nothing left on the disk would look complete
  response.destroy()
  await outcome
  service.replaced.set('GET /episode', [503, ''])
  await expect(podcast()).rejects.toThrow('下载音频失败：HTTP 503')
  // The status is 200 here, so only the content type gives the page away.
  service.replaced.set('GET /episode', (response) =>
    response.setHeader('Content-Type', 'text/html; charset=utf-8').end('Log in to the Wi-Fi'),
  )
  await expect(podcast()).rejects.toThrow('下载音频失败: 收到的是网页，不是音频')
  service.replaced.clear()
  const { mediaPath } = await podcast()
  expect(await readFile(mediaPath, 'utf8')).toBe(EPISODE)
  // Also shows that the drafts of the failed attempts are gone.
  expect((await readdir(dirname(mediaPath))).sort()).toEqual(['audio.mp3', 'transcript.json'])
})

test('an episode can be played even if its address shows no sound format', async () => {
  const { mediaPath } = await podcast(`${service.origin}/episode`)
  // `/episode` has no extension, so the download gets `audio` as its extension. That word is on
  // the list of media formats, which is why the command below accepts the file.
  expect(mediaPath.endsWith('audio.audio')).toBe(true)
  await runCommand('allow_media_file', { path: mediaPath })
  expect(await assetAllowed(mediaPath)).toBe(true)
})

/** Creates a stand-in for the system's converter, which writes its arguments and the media file's text. */
async function standInConverter(): Promise<string> {
  const program = join(folder, 'converter')
  const script = `#!/bin/sh
    printf '%s ' "$1" "$2" "$3" "$4" "$5" "$6" >"$8"
    if grep -q "not as $2" "$7"; then echo " no track " >&2; exit 1; fi
    cat "$7" >>"$8"`
  await writeFile(program, script, { mode: 0o755 })
  return program
}

/**
 * Writing again under the same name replaces the content. The capitals in the usual name check
 * that extensions are compared without regard to case.
 */
async function media(content: string, name = 'talk.MP4'): Promise<string> {
  await writeFile(join(folder, name), content)
  return join(folder, name)
}

test.skipIf(process.platform === 'win32')('the sound of a media file is sent to the service only once', async () => {
  const options = { ...POLLING, converter: await standInConverter() }
  // The blank and the line break around the key must be removed, or the service would refuse it.
  const input = { bookId: 'b1', mediaPath: await media('talk'), key: ` ${KEY}\n` }
  const running = transcribeMedia(input, options)
  // The first event shows that the first run is under way. Only then is the second call certain to
  // meet it.
  await vi.waitFor(() => expect(window.received('transcribe-progress')).not.toEqual([]))
  await expect(transcribeMedia(input, options)).rejects.toThrow('该文件正在转写中，请等当前任务完成后再试')
  expect(await running).toEqual(SEGMENTS)
  // The text begins with the converter's arguments, which proves that the compressed file was sent
  // and not the WAVE one.
  expect(service.sound()).toBe('-f m4af -d aac -c 1 talk')
  expect(phases()).toEqual(['extract', 'upload', 'asr', 'asr_polling', 'writing', 'done'])
  service.requests.length = 0
  await transcribeMedia(input, options)
  expect([phases(), service.requests]).toEqual([['extract', 'cache_hit', 'done'], []])
  // The content stays the same and only the modification time changes, yet the file counts as a
  // new one and is uploaded again.
  await utimes(input.mediaPath, 0, 0)
  await transcribeMedia(input, options)
  expect(phases()).toContain('upload')
})

test.skipIf(process.platform === 'win32')('a failed conversion leaves no sound file behind', async () => {
  const options = { ...POLLING, converter: await standInConverter() }
  const mediaPath = await media('not as WAVE')
  // An Error object makes `toThrow` compare the whole message, where a string would match a part
  // of it. This shows that the converter's output was trimmed.
  await expect(transcribeMedia({ bookId: 'b1', mediaPath, key: KEY }, options)).rejects.toThrow(
    new Error('afconvert 抽音频失败（该文件可能无音轨）: no track'),
  )
  const leftFiles = async () =>
    (await readdir(folder, { recursive: true })).filter((name) => /audio|transcript\.json/.test(name))
  expect(await leftFiles()).toEqual([])

  // Now WAVE succeeds and only the compression fails, so the run goes on with the larger file
  // instead of ending.
  await media('not as m4af')
  await transcribeMedia({ bookId: 'b1', mediaPath, key: KEY }, options)
  expect(service.sound()).toBe('-f WAVE -d LEI16@16000 -c 1 not as m4af')

  await media('another talk')
  service.replaced.set('POST /storage', [403, ' <Code>Expired</Code>\n'])
  // Listed after the successful run, whose files may stay. The failed upload must add nothing to
  // them and take nothing away.
  const kept = await leftFiles()
  await expect(transcribeMedia({ bookId: 'b1', mediaPath, key: KEY }, options)).rejects.toThrow(
    new Error('上传音频失败：HTTP 403 <Code>Expired</Code>'),
  )
  expect(await leftFiles()).toEqual(kept)
})

const TASK = 'GET /api/v1/tasks/t1'
const SUBMIT = 'POST /api/v1/services/audio/asr/transcription'
// Each row holds a name, the route to replace, the status and body of its answer, and the full
// message for the user. A body given as a string is sent as it is, which allows broken JSON, while
// other bodies are turned into JSON.
test.each<[string, string, number, unknown, string]>([
  [
    'a refused task',
    SUBMIT,
    403,
    '',
    '[AUTH] 百炼 API Key 无效或未授权（HTTP 403）。请在「API 设置」核对填的是百炼/DashScope 的 Key 且已开通服务。',
  ],
  ['no task', SUBMIT, 200, 'busy', '提交转写任务失败：无 task_id'],
  [
    'a message that quotes the key',
    SUBMIT,
    429,
    { message: `${KEY} is too fast` },
    '提交转写任务失败：*** is too fast',
  ],
  [
    'a key that is refused meanwhile',
    TASK,
    401,
    '',
    '[AUTH] 百炼 API Key 无效或未授权（HTTP 401）。请在「API 设置」核对填的是百炼/DashScope 的 Key 且已开通服务。',
  ],
  ['a failing task', TASK, 200, { output: { task_status: 'FAILED', message: 'no speech' } }, '转写任务失败: no speech'],
  ['a task that never ends', TASK, 500, 'oops', '转写超时：任务长时间未完成，请稍后重试'],
  [
    'a task without result',
    TASK,
    200,
    { output: { task_status: 'SUCCEEDED', results: [{}] } },
    '转写结果缺少 transcription_url（该单集可能无法识别）',
  ],
  ['a damaged result', 'GET /result', 200, '{"transcripts":', '转写结果非法 JSON'],
  ['silence', 'GET /result', 200, { transcripts: [{}, { sentences: [] }] }, '转写返回 0 句，请确认音频里有语音内容'],
])(
  'the user is told about %s, and the next attempt starts again',
  async (_name, route, status, body, message) => {
    service.replaced.set(route, [status, body])
    // The whole message is compared, so a key quoted by the service cannot slip through unnoticed
    // next to the expected words.
    await expect(podcast()).rejects.toThrow(new Error(message))
    service.replaced.clear()
    // A failure must leave nothing in the cache that spoils the next attempt with the same
    // address.
    expect((await podcast()).segments).toEqual(SEGMENTS)
  },
  20_000,
)

/** Fails so many times, by default with a dropped connection, then answers as usual. */
function failing(route: string, times: number, fail = (response: ServerResponse) => void response.destroy()): void {
  // The replacement is removed before the last failure is sent. With `times` 3, `left` goes 2, 1,
  // 0, the third request still fails, and the fourth gets the usual answer.
  let left = times
  service.replaced.set(route, (response) => {
    if (--left === 0) service.replaced.delete(route)
    fail(response)
  })
}
/**
 * Counts since the service started, that is, over all attempts within one test.
 */
const submissions = () => service.requests.filter((request) => request === SUBMIT).length

test('a dropped connection ends no transcription, and no second one is submitted', async () => {
  // Dropped polls do not reach the service's own counter, so after three failures it still answers
  // RUNNING once before the task succeeds.
  failing(TASK, 3)
  failing('GET /result', 2)
  expect((await podcast()).segments).toEqual(SEGMENTS)
  expect(submissions()).toBe(1)
})

test('a storage that cannot hand out the result yet is asked again, and no second transcription is paid for', async () => {
  // Unlike a dropped connection, this is a proper answer with an error status, and it must be
  // retried just the same.
  failing('GET /result', 2, (response) => void response.writeHead(503).end('{"code":"ServiceUnavailable"}'))
  expect((await podcast()).segments).toEqual(SEGMENTS)
  expect(submissions()).toBe(1)
})

test('a task that was given up is awaited again, also when the episode has moved; one that the service has lost is not', async () => {
  // No limit on the failures this time, so polling gives up in the end with the task still open.
  service.replaced.set(TASK, (response) => response.destroy())
  await expect(podcast()).rejects.toThrow(/^查询转写任务失败: /)
  service.replaced.clear()
  // The address differs from the first attempt's, yet the count below stays at 1: the open task
  // was picked up again.
  expect((await podcast(`${service.origin}/episode?moved`)).segments).toEqual(SEGMENTS)
  expect(submissions()).toBe(1)

  service.replaced.set(TASK, [200, { output: { task_status: 'UNKNOWN' } }])
  // Another query makes this an episode without a cached transcript, so a second task is
  // submitted, which the service then claims not to know.
  await expect(podcast(`${service.origin}/episode?next`)).rejects.toThrow('转写服务已找不到这个任务')
  service.replaced.clear()
  expect((await podcast(`${service.origin}/episode?next`)).segments).toEqual(SEGMENTS)
  // One for the task that was resumed, one for the lost task, and one for the attempt that
  // replaced it.
  expect(submissions()).toBe(3)
}, 20_000)

test('a refused upload says why', async () => {
  const file = await media('sound', 'audio.m4a')
  const upload = (key = KEY) => uploadToDashscope(key, file)
  await expect(upload('wrong')).rejects.toThrow('[AUTH] 百炼 API Key 无效或未授权（HTTP 401）')
  // A zero character is not allowed in a header, so the request fails before it is sent, with an
  // error that quotes the header. The key in it must be masked.
  await expect(upload('wrong\0key')).rejects.toThrow(/^取上传凭证失败: .*"Bearer \*\*\*"/)
  service.replaced.set('GET /api/v1/uploads', [200, '<html>'])
  await expect(upload()).rejects.toThrow('上传凭证返回非法 JSON')
  // The signature is left out, and the message must name that field and pass on the service's own
  // explanation.
  const data = { upload_dir: 'd', oss_access_key_id: 'id', policy: 'p' }
  service.replaced.set('GET /api/v1/uploads', [200, { data, message: 'quota' }])
  await expect(upload()).rejects.toThrow('上传凭证缺少字段 signature：quota')
  setUiLanguage('en')
  // With the service gone, `fetch` itself fails. The final dot in the pattern demands a reason
  // after its general message.
  service.close()
  await expect(upload()).rejects.toThrow(/^Failed to get upload credentials: fetch failed: ./)
})

test('a long recording is sent without being held in memory', async () => {
  const file = await media('', 'audio_16k_mono.wav')
  // Extends the empty file to 120 million bytes without building them in memory first.
  await truncate(file, 120_000_000)
  const before = process.memoryUsage().arrayBuffers
  let held = 0
  // The usual answer would collect the upload in this same process and spoil the measurement. This
  // one reads the bytes and drops them.
  service.replaced.set('POST /storage', (response) => {
    response.req.resume().on('end', () => {
      // Taken when the whole body has arrived. Buffers count as `arrayBuffers`, so a form that
      // held the file would add at least 120 million bytes, well over the limit below.
      held = process.memoryUsage().arrayBuffers - before
      response.end()
    })
  })
  expect(await uploadToDashscope(KEY, file)).toBe('oss://instant/7/audio_16k_mono.wav')
  expect(held).toBeLessThan(100_000_000)
}, 20_000)

test('a missing key, an unsuitable file and an unsupported system are refused with a reason', async () => {
  const ask = (mediaPath: string, key = KEY) =>
    runCommand('transcribe_media', { input: { bookId: 'b1', mediaPath, key } })
  const video = await media('talk')
  // A key of blanks counts as missing.
  await expect(ask(video, ' ')).rejects.toThrow('未配置阿里云百炼 API Key，请在设置中填写')
  await expect(ask(await media('text', 'notes.txt'))).rejects.toThrow('不支持的媒体格式: .txt')
  await expect(ask(folder)).rejects.toThrow(`路径不是常规文件: ${folder}`)
  await expect(ask(join(folder, 'none.mp3'))).rejects.toThrow(`无法规范化路径 '${join(folder, 'none.mp3')}': ENOENT`)
  // All four refusals come before the first progress event, so the window hears nothing of them.
  expect(phases()).toEqual([])
  // Passing null as the converter gives the same outcome on each platform. This refusal comes
  // later than the others, once extraction has been announced.
  const elsewhere = transcribeMedia({ bookId: 'b1', mediaPath: video, key: KEY }, { converter: null })
  await expect(elsewhere).rejects.toThrow('本地视频/音频转写目前只支持 macOS')
  expect(phases()).toEqual(['extract'])
})

test('a transcript is replaced completely or not at all, and cleaned up sentence by sentence', async () => {
  await writeSegments('b1', SEGMENTS)
  const updates = [
    { idx: 1, cleanText: '为什么？！', paragraph: 0 },
    { idx: 7, cleanText: 'nowhere', paragraph: 3 },
  ]
  await runCommand('write_transcript_cleanup', { bookId: 'b1', updates })
  // Leaving out `updates` is accepted and changes nothing.
  await runCommand('write_transcript_cleanup', { bookId: 'b1' })
  const cleaned = [
    [0, 'Light bends.', null, null],
    [1, '为什么？', '为什么？！', 0],
  ]
  expect(await stored()).toEqual(cleaned)
  // The old rows are deleted and two new ones written before the third, again with `idx` 0, fails.
  // The check below shows that the rollback also restores the cleaned text.
  await expect(writeSegments('b1', [...SEGMENTS, ...SEGMENTS])).rejects.toThrow('UNIQUE constraint failed')
  expect(await stored()).toEqual(cleaned)
  // A successful replacement drops sentence 1 and the cleanup that belonged to it.
  await writeSegments('b1', SEGMENTS.slice(0, 1))
  expect(await stored()).toEqual([[0, 'Light bends.', null, null]])
})

test.skipIf(process.platform === 'win32')(
  'a media file may be played under its own path and through a link',
  async () => {
    const file = await media('talk')
    const link = join(folder, 'shelf.mp4')
    await symlink(file, link)
    // Being a media file is not enough: until a path is allowed, it cannot be played.
    expect([await assetAllowed(file), await assetAllowed(link)]).toEqual([false, false])
    // Allowing the link opens both paths, the link and the file it points to.
    await runCommand('allow_media_file', { path: link })
    expect([await assetAllowed(file), await assetAllowed(link)]).toEqual([true, true])
    const text = await media('secret', 'notes.txt')
    await expect(runCommand('allow_media_file', { path: text })).rejects.toThrow('不支持的媒体格式: .txt')
    // A refused file must not stay allowed as a side effect of the attempt.
    expect(await assetAllowed(text)).toBe(false)
  },
)
