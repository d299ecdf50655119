// The real application with its real assistant, talking to a model whose answers the test has prepared.

import {
  type ChatAccount,
  type ChatService,
  type PreparedAnswer,
  startChatService,
} from '@quillmere/core/testing/testChatService.ts'
import type { Locator } from 'playwright-core'
import { startWithWiki, type WikiOptions, type WikiWindow } from './wikiWindow.ts'

export interface AssistantWindow extends WikiWindow {
  readonly service: ChatService
  readonly disc: Locator
  readonly panel: Locator
  readonly composer: Locator
  readonly transcript: Locator
  /** Stores the chat model's key, or removes it when empty. The next session uses it. */
  setKey(key: string): Promise<void>
  /** Opens the panel on an empty chat, in which the model gives these answers in order. */
  beginChat(...answers: PreparedAnswer[]): Promise<ChatAccount>
  /** Types the message and sends it, without waiting for anything. */
  say(text: string): Promise<void>
  /** Sends the message and waits until the turn has ended. */
  ask(text: string): Promise<void>
  untilIdle(): Promise<void>
  stop(): Promise<void>
}

const PATIENCE_MS = 30_000

export async function startWithAssistant(options: WikiOptions = {}): Promise<AssistantWindow> {
  const service = await startChatService()
  // An empty address keeps traces from being sent.
  const env = { QUILLMERE_DEEPSEEK_URL: service.url, VELTO_PHOENIX_URL: '', ...options.env }
  const wiki = await startWithWiki({ ...options, env })
  const { page } = wiki.app
  page.setDefaultTimeout(PATIENCE_MS)
  const disc = page.locator('[data-assistant-disc]')
  const panel = page.locator('[data-assistant-panel]')
  const composer = panel.locator('textarea')
  const transcript = panel.getByRole('log')

  async function setKey(key: string): Promise<void> {
    await page.evaluate((key) => window.velto.invoke('set_api_key', { provider: 'deepseek', key }), key)
  }

  async function beginChat(...answers: PreparedAnswer[]): Promise<ChatAccount> {
    const account = service.openAccount(...answers)
    await setKey(account.apiKey)
    if ((await disc.getAttribute('aria-expanded')) === 'false') await disc.click()
    await panel.waitFor()
    const back = panel.getByRole('button', { name: /^(Back to chat|回到对话)$/ })
    if (await back.isVisible()) await back.click()
    await panel.getByRole('button', { name: /^(New chat|新对话)$/ }).click()
    await transcript.getByText(/^(I can help you|我可以帮你)$/).waitFor()
    return account
  }

  async function say(text: string): Promise<void> {
    await composer.fill(text)
    await composer.press('Enter')
  }

  const untilIdle = () => panel.locator('[role=log][aria-busy=false]').waitFor()

  async function ask(text: string): Promise<void> {
    const before = await transcript.textContent()
    await say(text)
    // The transcript shows the message a frame later, and counts as idle until then.
    await page.waitForFunction(
      (before) => document.querySelector('[data-assistant-panel] [role=log]')?.textContent !== before,
      before,
    )
    await untilIdle()
  }

  async function stop(): Promise<void> {
    await wiki.app.stop()
    service.close()
  }

  return { ...wiki, service, disc, panel, composer, transcript, setKey, beginChat, say, ask, untilIdle, stop }
}

/** Returns the messages of the latest request, without the system's, as one text to search in. */
export function lastRequestText({ requests }: ChatAccount): string {
  const messages = (requests.at(-1)?.messages ?? []) as Array<{ role: string }>
  return JSON.stringify(messages.filter(({ role }) => role !== 'system'))
}
