// Before any ending the page may finish its writes, and it may keep the user from closing the window over text that
// could not be saved. A page that hangs does neither for long.

import type { Channels } from './channels.ts'

const FINISH_PATIENCE_MS = 3000

export interface PageEnding {
  /** Resolves when the page has finished, is gone, or has had its time. */
  finish(): Promise<void>
  /** Lets the page finish, then asks it. The page may take its time here, since it asks the user in turn. */
  agreesToClose(): Promise<boolean>
}

export function pageEnding(channels: Channels): PageEnding {
  const waiting = new Map<unknown, (answer: unknown) => void>()
  let lastId = 0
  let hasHadItsTime = false
  let question: Promise<unknown> | undefined
  channels.on('shell:answer', (_page, id: unknown, answer: unknown) => waiting.get(id)?.(answer))
  channels.onPageGone(() => {
    for (const answer of waiting.values()) answer(null)
  })

  /** Resolves with the page's answer, or with null when there is no page. */
  async function ask(channel: string): Promise<unknown> {
    const id = ++lastId
    const { promise, resolve } = Promise.withResolvers()
    waiting.set(id, resolve)
    if (!channels.broadcast(channel, id)) resolve(null)
    return promise.finally(() => waiting.delete(id))
  }

  async function finish(): Promise<void> {
    if (hasHadItsTime) return
    const late = Promise.withResolvers<void>()
    const timer = setTimeout(() => {
      hasHadItsTime = true
      late.resolve()
    }, FINISH_PATIENCE_MS)
    await Promise.race([ask('shell:finish'), late.promise])
    clearTimeout(timer)
  }

  return {
    finish,
    async agreesToClose() {
      await finish()
      if (hasHadItsTime) return true
      // A second press on the close button joins the question that is open.
      question ??= ask('shell:mayClose').finally(() => {
        question = undefined
      })
      return (await question) !== false
    },
  }
}
