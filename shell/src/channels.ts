// Named channels between the main process and the pages of its window. What arrives is untyped on purpose:
// each handler checks its own arguments.

/** One loaded page. A reload makes a new one; messages to a page that is gone are dropped. */
export interface Page {
  readonly alive: boolean
  send(channel: string, ...args: unknown[]): void
}

// biome-ignore lint/suspicious/noExplicitAny: a handler declares the arguments that it then checks
export type Handler = (page: Page, ...args: any[]) => unknown

export class Channels {
  readonly #requests = new Map<string, Handler>()
  readonly #messages = new Map<string, Handler>()
  readonly #pages = new Set<Page>()
  readonly #onPageGone = new Set<() => void>()

  /** Answers requests on a channel: with what the handler returns, or with its error. */
  handle(channel: string, handler: Handler): void {
    this.#requests.set(channel, handler)
  }

  /** Takes messages that want no answer. */
  on(channel: string, handler: Handler): void {
    this.#messages.set(channel, handler)
  }

  /** Sends to every page that is alive, and returns whether there was one. */
  broadcast(channel: string, ...args: unknown[]): boolean {
    const alive = [...this.#pages].filter((page) => page.alive)
    for (const page of alive) page.send(channel, ...args)
    return alive.length > 0
  }

  addPage(page: Page): void {
    this.#pages.add(page)
  }

  removePage(page: Page): void {
    this.#pages.delete(page)
    for (const listener of this.#onPageGone) listener()
  }

  onPageGone(listener: () => void): void {
    this.#onPageGone.add(listener)
  }

  async request(page: Page, channel: string, args: readonly unknown[]): Promise<unknown> {
    const handler = this.#requests.get(channel)
    if (!handler) throw new Error(`No handler for channel ${channel}`)
    return handler(page, ...args)
  }

  message(page: Page, channel: string, args: readonly unknown[]): void {
    this.#messages.get(channel)?.(page, ...args)
  }
}
