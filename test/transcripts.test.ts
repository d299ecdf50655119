// A podcast episode becomes a text that is read along while it plays.

import { type ChatService, startChatService } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { KEY, type SpeechService, startSpeechService } from '../app/src/transcribe/testing/testSpeechService.ts'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Runs the real application against two local servers, one standing for speech recognition and the
 * feeds, the other for the chat model, and imports podcast episodes through the dialog. The tests
 * share one application and must run in order: the first stores the API keys and the transcript of
 * one episode, and the second needs both. Answers of the speech server are swapped through its
 * `replaced` map, and its `requests` list shows what the application asked for.
 */
const SENTENCES = ['a lake is deep', 'why is it green', 'because of phosphorus'].map((text, index) => ({
  text,
  begin_time: index * 20_000,
  end_time: index * 20_000 + 5000,
  speaker_id: 0,
}))
/**
 * The numbers in `paragraphs` are sentence indexes, so the second paragraph holds sentences 1 and
 * 2. Sentence 1 begins at 1 * 20,000 ms, which is why a position of 20 seconds or more counts as
 * the second paragraph below.
 */
const CLEANED = {
  sentences: ['A lake is deep.', 'Why is it green?', 'Because of phosphorus.'].map((text, idx) => ({ idx, text })),
  paragraphs: [[0], [1, 2]],
}

const EPISODES = { green: 'Why lakes turn green', ice: 'Why lakes freeze' }

let speech: SpeechService
let chat: ChatService
let app: RunningApplication

beforeAll(async () => {
  speech = await startSpeechService()
  chat = await startChatService()
  for (const [name, title] of Object.entries(EPISODES)) {
    speech.replaced.set(`GET /${name}/feed`, [
      200,
      `<rss><channel><title>Lakes</title><item><title>${title}</title>
        <enclosure url="${speech.origin}/${name}.wav"/></item></channel></rss>`,
    ])
    // Sixty seconds reach past the end of the last sentence, which is at 2 * 20,000 + 5000 ms, or
    // 45 seconds.
    speech.replaced.set(`GET /${name}.wav`, (response) => response.end(silence(60)))
  }
  speech.replaced.set('GET /result', [200, { transcripts: [{ sentences: SENTENCES }] }])
  app = await start()
})
afterAll(async () => {
  // The optional calls let the cleanup finish when the setup failed before all three were running.
  await app?.stop()
  speech?.close()
  chat?.close()
})

function start(home?: string): Promise<RunningApplication> {
  const env = { QUILLMERE_DASHSCOPE_URL: speech.origin, QUILLMERE_DEEPSEEK_URL: chat.url }
  return startApplication({ env, ...(home && { home }) })
}

/** Returns a silent sound file, with 8,000 bytes for each second. */
function silence(seconds: number): Buffer {
  const rate = 8000
  // A WAV header of 44 bytes for one channel of 8-bit samples, with the sizes and rates still
  // zero.
  const head = Buffer.from(
    'RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\0\0\0\0\0\0\0\0\x01\0\x08\0data\0\0\0\0',
    'latin1',
  )
  // This size counts everything after its own field: 36 more bytes of header and the sound. For 60
  // seconds that is 480,036.
  head.writeUInt32LE(36 + seconds * rate, 4)
  head.writeUInt32LE(rate, 24)
  // With one byte per sample, the bytes per second equal the samples per second.
  head.writeUInt32LE(rate, 28)
  head.writeUInt32LE(seconds * rate, 40)
  // Samples of 8 bits are unsigned, so silence is the middle value 0x80 and not zero.
  return Buffer.concat([head, Buffer.alloc(seconds * rate, 0x80)])
}

const press = (name: string) => app.page.getByRole('button', { name, exact: true }).click()

async function importEpisode(name: keyof typeof EPISODES): Promise<void> {
  await press('Import')
  await app.page.getByRole('tab', { name: 'Paste link' }).click()
  await app.page.getByRole('textbox', { name: 'Paste link' }).fill(`${speech.origin}/${name}/feed`)
  await press('Import article')
}

test('after a failed transcription an episode can be imported again, read along and resumed', async () => {
  const { page } = app
  await press('Later')
  await press('Sources')
  await importEpisode('green')
  await page.getByText('No Alibaba Cloud Model Studio API key.').waitFor()
  await page.getByRole('row').getByText('Transcription failed').waitFor()

  const { apiKey } = chat.openAccount(JSON.stringify(CLEANED))
  // The keys are stored only after the first import has failed for want of one, so the same
  // episode can then be imported a second time with success.
  for (const [provider, key] of Object.entries({ dashscope: KEY, deepseek: apiKey })) {
    await page.evaluate((entry) => window.velto.invoke('set_api_key', entry), { provider, key })
  }
  await importEpisode('green')
  await page.getByRole('row').getByText('Recognizing in the cloud…').waitFor()
  await page.getByRole('row').getByText('127.0.0.1').waitFor()

  const open = () => press(EPISODES.green)
  const spoken = page.locator('[data-start][aria-current]')
  const sound = () =>
    page.locator('audio').evaluate(({ paused, currentTime }: HTMLAudioElement) => ({
      paused,
      isInSecondParagraph: currentTime >= 20,
    }))
  await open()
  // A double click only selects, and Escape only closes what then stands beside the word.
  await page.getByText('Why is it green? Because of phosphorus.').dblclick()
  await page.getByRole('toolbar', { name: 'Selection' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('toolbar', { name: 'Selection' }).waitFor({ state: 'detached' })
  expect(await sound()).toEqual({ paused: true, isInSecondParagraph: false })
  // A click without a position would hit the middle of the paragraph. Near the top left corner it
  // hits the first sentence, which begins at 20 seconds.
  await page.getByText('Why is it green? Because of phosphorus.').click({ position: { x: 10, y: 10 } })
  await expect.poll(sound).toEqual({ paused: false, isInSecondParagraph: true })
  await spoken.getByText('Why is it green?').waitFor()

  // Leaving the episode and opening it again must bring back the position, but paused.
  await press('Sources')
  await open()
  await spoken.getByText('Why is it green?').waitFor()
  await expect.poll(sound).toEqual({ paused: true, isInSecondParagraph: true })
})

test('the next start waits for a transcription that the end of the last one cut off, and pays for no other', async () => {
  const task = 'GET /api/v1/tasks/t1'
  // Drops the requests of the test before, so that the count of POST requests at the end covers
  // this episode alone.
  speech.requests.length = 0
  // A task that stays RUNNING cannot finish before the application is closed.
  speech.replaced.set(task, [200, { output: { task_status: 'RUNNING' } }])
  await press('Sources')
  await importEpisode('ice')
  await expect.poll(() => speech.requests).toContain(task)
  await app.close()

  // This must go before the restart, or the task would still be reported as RUNNING.
  speech.replaced.delete(task)
  app = await start(app.home)
  await press('Sources')
  await expect
    .poll(() => app.page.evaluate(() => window.velto.db.select('SELECT DISTINCT book_id FROM transcript_segments')))
    .toHaveLength(2)
  // The one POST request came before the close. A second would mean that the new start had
  // submitted the work again.
  expect(speech.requests.filter((request) => request.startsWith('POST'))).toHaveLength(1)
})
