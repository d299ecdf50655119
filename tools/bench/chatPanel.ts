// How long the user waits for the assistant's panel, for many stored chats and a long one, and how evenly it streams.

import { copyFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { startWithAssistant } from '../../test/assistantWindow.ts'
import type { Measurement } from './measurement.ts'
import { median } from './median.ts'
import { timeUntil } from './timeUntil.ts'

const RUNS = 5
const CHATS = 500
const TURNS = 200
const STREAMED_CHARACTERS = 20_000
/**
 * The pause after every eight characters of an answer, which makes the stream several times as fast as the real
 * service's.
 */
const PIECE_PAUSE_MS = 4
const PANEL = '[data-assistant-panel]'
const ANSWER = [
  '## Why the lake stays green',
  'The mud holds **decades** of phosphorus. 到了夏天，底层水缺氧，它就重新回到水里。See [the survey](https://lakes.example).',
  '1. Shallow lakes need *ten to fifteen* years.\n2. Dredging helps within `4` years.',
  '| Lake | Years |\n|---|---|\n| Tai | 15 |\n| Erie | 10 |\n\n',
].join('\n\n')

export async function chatPanelSpeed(): Promise<Measurement[]> {
  const chat = await startWithAssistant()
  const { page } = chat.app
  const button = (name: string) => chat.panel.getByRole('button', { name, exact: true })
  const long = `${ANSWER.repeat(Math.ceil(STREAMED_CHARACTERS / ANSWER.length))}The end.`
  await chat.beginChat(...Array<string>(TURNS + 1).fill(ANSWER), { content: long, pauseMs: PIECE_PAUSE_MS })
  const short = await storeChat(page, 'A short chat', 1)
  for (let copy = 2; copy < CHATS; copy++) copyFileSync(short, short.replace(/\.jsonl$/, `-${copy}.jsonl`))
  await storeChat(page, 'The long chat', TURNS)

  const lastRow = `${PANEL} li:nth-child(${CHATS})`
  const listed = await timeUntil(page, () => button('Chat history').click(), [lastRow])
  const [shown, reopened]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    if (run > 0) await button('Chat history').click()
    shown.push(await timeUntil(page, () => button('The long chat').click(), [`${PANEL} table`]))
    await chat.disc.click()
    reopened.push(await timeUntil(page, () => chat.disc.click(), [`${PANEL} table`]))
  }

  await chat.composer.fill('More')
  const frames = await page.evaluateHandle(watchFrames)
  await page.keyboard.press('Enter')
  // The driver looks rarely, since each of its searches of the long page is itself a pause.
  await page.waitForFunction(
    () => document.querySelector('[role=log][aria-busy=false]')?.textContent.endsWith('The end.'),
    null,
    { polling: 500 },
  )
  const longestPause = await frames.evaluate(({ longest }) => longest)
  await chat.stop()

  return [
    { name: `${CHATS} chats in the panel's list`, milliseconds: listed, limit: 1000 },
    { name: `a chat of ${TURNS} turns shown`, milliseconds: median(shown), limit: 500 },
    { name: '  the panel opened on it', milliseconds: median(reopened) },
    { name: '  20,000 characters streamed into it: the longest frame', milliseconds: longestPause, limit: 50 },
  ]
}

/** Stores a chat through the assistant's process, without the panel. Returns the path of the chat's file. */
function storeChat(page: Page, text: string, turns: number): Promise<string> {
  return page.evaluate(
    async ({ text, turns }) => {
      const { sessionPath } = await window.velto.invoke('agent_start', {})
      let turn = Promise.withResolvers<void>()
      const unsubscribe = window.velto.onEvent('agent-event', ({ type }) => type === 'done' && turn.resolve())
      for (let count = 0; count < turns; count++) {
        turn = Promise.withResolvers()
        await window.velto.invoke('agent_send', { text })
        await turn.promise
      }
      unsubscribe()
      return sessionPath ?? ''
    },
    { text, turns },
  )
}

function watchFrames(): { longest: number } {
  const frames = { longest: 0 }
  let last = performance.now()
  requestAnimationFrame(function count() {
    frames.longest = Math.max(frames.longest, performance.now() - last)
    last = performance.now()
    requestAnimationFrame(count)
  })
  return frames
}
