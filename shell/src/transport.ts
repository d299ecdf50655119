// What the shell hands to `expose`, the application's own function in the page.

export interface EndingHandler {
  /** Finishes what the page is writing. The shell waits for it, but not for ever. */
  finish(): Promise<void>
  /** Called after `finish` when the user closes the window. False keeps the window open. */
  mayClose(): Promise<boolean>
}

export interface PageTransport {
  /** The system's name as Node reports it. */
  readonly platform: string
  request(channel: string, ...args: unknown[]): Promise<unknown>
  post(channel: string, ...args: unknown[]): void
  /** Returns the function that stops listening. */
  listen(channel: string, listener: (...args: never[]) => void): () => void
  /** Returns the local path of a dropped file; empty for any other. */
  pathForFile(file: unknown): string
  /** Sets the handler, in place of an earlier one. */
  onEnding(handler: EndingHandler): void
}
