/*
 * Runs transcriptions through the real books store while the platform's `invoke` and `listen` are
 * replaced. A `transcribe_media` call is recorded in `jobs` as a promise that the test settles by
 * hand, and `tell` sends a progress event to the listener registered last. A test therefore
 * imports the recording, waits for its job, sends events, settles the job, and reads the outcome
 * through `status`. The jobs, the key and the library are set anew before each test, whereas the
 * replaced platform stays for all of them.
 */
import type { TranscribeProgress } from '@quillmere/core/bridge/transcription.ts'
import { toast } from 'sonner'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { currentPlatform, setPlatform } from '../../platform/index.ts'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import { useBookStore } from '../useBookStore.ts'
import { resumeTranscriptions } from './resumeTranscriptions.ts'

const RECORDING = { type: 'path', path: '/talks/lakes.mp3' } as const

/** The stand-in for the main process: what it was asked to transcribe, and how it sends progress. */
let jobs: Array<{ bookId: string } & PromiseWithResolvers<never[]>>
/**
 * Set when a run begins to listen, so it can be called only after that. Once the run stops
 * listening it does nothing.
 */
let tell: (progress: TranscribeProgress) => void
let key: string

/**
 * Called again for each look, because a state taken earlier does not show later changes.
 */
const library = useBookStore.getState
const recording = () => library().books[0]
/**
 * After a run the progress entry is gone, so `percent` and `label` are undefined. `toEqual`
 * ignores undefined fields: `{ isRunning: false }` thus also demands that there is no error.
 */
const status = () => {
  const { transcribingIds, transcribeProgress, transcribeErrors } = library()
  const id = recording()?.id ?? ''
  const { percent, label } = transcribeProgress.get(id) ?? {}
  return { isRunning: transcribingIds.has(id), percent, label, error: transcribeErrors.get(id) }
}

beforeAll(async () => {
  await i18n.changeLanguage('en')
  const platform = currentPlatform()
  setPlatform({
    ...platform,
    async invoke(command, args) {
      if (command === 'get_api_key')
        return (args as { provider: string }).provider === 'dashscope' ? key : ('' as never)
      // Everything except the key and the transcription itself still goes to the platform that was
      // there before.
      if (command !== 'transcribe_media') return platform.invoke(command, args as never)
      const job = { bookId: recording()?.id ?? '', ...Promise.withResolvers<never[]>() }
      jobs.push(job)
      return job.promise as never
    },
    async listen(_name, handler) {
      tell = (payload) => handler({ payload } as never)
      return () => {
        tell = () => {}
      }
    },
  })
})
beforeEach(async () => {
  jobs = []
  key = 'sk-1'
  for (const method of ['log', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  await resetLibrary()
  // The store outlives a test, so it has to read the emptied library again.
  await library().loadBooks()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Gives the error code of a refused import, or else the id of the book.
 */
async function importRecording() {
  const [result] = await library().importBooks([RECORDING])
  return result?.error ?? result?.book?.id
}

async function startTranscribing(): Promise<string> {
  const id = await importRecording()
  // The run listens before it invokes the command, so `tell` is ready once the job is there. The
  // count of 1 requires that no earlier job is left in the list.
  await vi.waitFor(() => expect(jobs.length).toBe(1))
  return String(id)
}

test('a new recording is transcribed at once, and can be read as soon as its text is there', async () => {
  const bookId = await startTranscribing()
  expect(status()).toEqual({ isRunning: true, percent: 3, label: 'Preparing…', error: undefined })
  // An event of another source must not change this one's progress.
  tell({ phase: 'writing', bookId: 'another', sentences: 2 })
  tell({ phase: 'asr_polling', bookId })
  expect(status()).toMatchObject({ percent: 55, label: 'Recognizing in the cloud…' })
  expect(await importRecording()).toBe('DUPLICATE')
  tell({ phase: 'done', bookId, sentences: 2, cached: false })
  // The text counts as ready from the `done` event on, although the run goes on until the job is
  // resolved and the cleanup is over.
  expect([recording()?.transcriptReady, status().isRunning]).toEqual([true, true])
  jobs[0]?.resolve([])
  await vi.waitFor(() => expect(status()).toEqual({ isRunning: false }))
  // Refused again, now because the text exists; before, it was because the run was still going on.
  // `findUntranscribed` passes over both cases.
  expect(await importRecording()).toBe('DUPLICATE')
})

test('a failed transcription is reported, and importing the file again starts another', async () => {
  // Without a key the run fails before it invokes anything, so `jobs` stays empty for the second
  // attempt below.
  key = ''
  const bookId = await importRecording()
  const error = 'No Alibaba Cloud Model Studio API key. Add one in Settings.'
  await vi.waitFor(() => expect(status()).toEqual({ isRunning: false, error }))
  const [notice] = toast.getToasts() as Array<{ title?: unknown; description?: unknown }>
  expect(notice).toMatchObject({ title: "Couldn't transcribe “lakes”", description: error })

  key = 'sk-1'
  // The same id shows that the existing book is used again and no second one is added.
  expect(await startTranscribing()).toBe(bookId)
  expect([library().books.length, status()]).toEqual([1, { isRunning: true, percent: 3, label: 'Preparing…' }])
  jobs[0]?.reject(new Error('[AUTH] refused'))
  await vi.waitFor(() => expect(status().error).toBe('[AUTH] refused'))
  // The stored error keeps the code in brackets, while the notice leaves it out.
  expect(toast.getToasts()[0]).toMatchObject({ description: 'refused' })
})

test('a transcription without progress is given up, but a text that comes later can be read', async () => {
  // Only timeouts are faked. They also move on with real time, so that short waits in the code
  // under test still end.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const bookId = await startTranscribing()
  await vi.advanceTimersByTimeAsync(14 * 60_000)
  // This event restarts the limit of 15 minutes. After 28 minutes in all, only 14 have been
  // silent; two more make 16 and end the run.
  tell({ phase: 'asr_polling', bookId })
  await vi.advanceTimersByTimeAsync(14 * 60_000)
  expect(status().isRunning).toBe(true)
  await vi.advanceTimersByTimeAsync(2 * 60_000)
  expect(status()).toEqual({
    isRunning: false,
    percent: undefined,
    label: undefined,
    error: 'Transcription stopped making progress and was abandoned. Try again.',
  })
  // The abandoned job is still pending and its listener still registered, so the event arrives. It
  // marks the text as ready but must not bring the run back.
  tell({ phase: 'done', bookId, sentences: 2, cached: false })
  expect([recording()?.transcriptReady, status().isRunning]).toEqual([true, false])
})

test('a start waits again for the recordings whose task is still running, and forgets the old tasks of deleted ones', async () => {
  await resetLibrary(['lakes', 'ponds'].map((id) => ({ id, format: 'transcript', media_path: `/talks/${id}.mp3` })))
  const awaited = (bookId: string, days: number) => ({
    key: `awaited_transcription:${bookId} ${days}`,
    value: JSON.stringify({ id: 'task', bookId, submittedAt: Date.now() - days * 86_400_000 }),
  })
  // The old task of `lakes` stays because the book exists, and the one-day task of `deleted` stays
  // because it is recent. Only the three-day task of `deleted` meets both conditions for removal.
  // `ponds` has no task and must not be started.
  await database.insert('settings', [awaited('lakes', 3), awaited('deleted', 1), awaited('deleted', 3)])
  await resumeTranscriptions()
  const keys = (await database.rows('settings')).map(({ key }) => String(key).split(':')[1])
  expect(keys.filter(Boolean).toSorted()).toEqual(['deleted 1', 'lakes 3'])
  // Can be read at once: the run is not awaited, but it adds the id before its first wait.
  expect([...library().transcribingIds]).toEqual(['lakes'])
  await vi.waitFor(() => expect(jobs).toHaveLength(1))
  jobs[0]?.resolve([])
  await vi.waitFor(() => expect(library().transcribingIds.size).toBe(0))
})

test('a transcription is not given up while a long transcript is being cleaned', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
  const bookId = await startTranscribing()
  tell({ phase: 'done', bookId, sentences: 9000, cached: false })
  // Four times the limit passes, yet nothing is given up, because `done` has stopped the timer.
  // The job stays unresolved, which keeps the run open.
  await vi.advanceTimersByTimeAsync(60 * 60_000)
  expect(status()).toMatchObject({ isRunning: true, error: undefined })
})
