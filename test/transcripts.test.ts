// A podcast episode becomes a text that is read along while it plays.

import { type ChatService, startChatService } from '@quillmere/core/testing/testChatService.ts'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { KEY, type SpeechService, startSpeechService } from '../app/src/transcribe/testing/testSpeechService.ts'
import { type RunningApplication, startApplication } from './application.ts'

const SENTENCES = ['a lake is deep', 'why is it green', 'because of phosphorus'].map((text, index) => ({
  text,
  begin_time: index * 20_000,
  end_time: index * 20_000 + 5000,
  speaker_id: 0,
}))
const CLEANED = {
  sentences: ['A lake is deep.', 'Why is it green?', 'Because of phosphorus.'].map((text, idx) => ({ idx, text })),
  paragraphs: [[0], [1, 2]],
}

let speech: SpeechService
let chat: ChatService
let app: RunningApplication

beforeAll(async () => {
  speech = await startSpeechService()
  chat = await startChatService()
  speech.replaced.set('GET /feed', [
    200,
    `<rss><channel><title>Lakes</title><item><title>Why lakes turn green</title>
      <enclosure url="${speech.origin}/green.wav"/></item></channel></rss>`,
  ])
  speech.replaced.set('GET /green.wav', (response) => response.end(silence(60)))
  speech.replaced.set('GET /result', [200, { transcripts: [{ sentences: SENTENCES }] }])
  app = await startApplication({ env: { QUILLMERE_DASHSCOPE_URL: speech.origin, QUILLMERE_DEEPSEEK_URL: chat.url } })
})
afterAll(async () => {
  await app?.stop()
  speech?.close()
  chat?.close()
})

/** A silent sound file, with 8,000 bytes for each second. */
function silence(seconds: number): Buffer {
  const rate = 8000
  const head = Buffer.from(
    'RIFF\0\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\0\0\0\0\0\0\0\0\x01\0\x08\0data\0\0\0\0',
    'latin1',
  )
  head.writeUInt32LE(36 + seconds * rate, 4)
  head.writeUInt32LE(rate, 24)
  head.writeUInt32LE(rate, 28)
  head.writeUInt32LE(seconds * rate, 40)
  return Buffer.concat([head, Buffer.alloc(seconds * rate, 0x80)])
}

test('after a failed transcription an episode can be imported again, read along and resumed', async () => {
  const { page } = app
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const importEpisode = async () => {
    await press('Import')
    await page.getByRole('tab', { name: 'Paste link' }).click()
    await page.getByRole('textbox', { name: 'Paste link' }).fill(`${speech.origin}/feed`)
    await press('Import article')
  }
  await press('Later')
  await press('Sources')
  await importEpisode()
  await page.getByText('No Alibaba Cloud Model Studio API key.').waitFor()
  await page.getByRole('row').getByText('Transcription failed').waitFor()

  const { apiKey } = chat.openAccount(JSON.stringify(CLEANED))
  for (const [provider, key] of Object.entries({ dashscope: KEY, deepseek: apiKey })) {
    await page.evaluate((entry) => window.velto.invoke('set_api_key', entry), { provider, key })
  }
  await importEpisode()
  await page.getByRole('row').getByText('Recognizing in the cloud…').waitFor()
  await page.getByRole('row').getByText('127.0.0.1').waitFor()

  const open = () => press('Why lakes turn green')
  const spoken = page.locator('[data-start][aria-current]')
  const sound = () =>
    page.locator('audio').evaluate(({ paused, currentTime }: HTMLAudioElement) => ({
      paused,
      isInSecondParagraph: currentTime >= 20,
    }))
  await open()
  await page.getByText('Why is it green? Because of phosphorus.').click()
  await expect.poll(sound).toEqual({ paused: false, isInSecondParagraph: true })
  await spoken.getByText('Why is it green?').waitFor()

  await press('Sources')
  await open()
  await spoken.getByText('Why is it green?').waitFor()
  await expect.poll(sound).toEqual({ paused: true, isInSecondParagraph: true })
})
