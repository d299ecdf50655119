// What the shell hands to the application's function in the page.

export interface EndingHandler {
  /** Finishes what the page is writing. The shell waits for it, but not for ever. */
  finish(): Promise<void>
  /** Asked afterwards, when it was the user who closed the window. False keeps it open. */
  mayClose(): Promise<boolean>
}

export interface PageTransport {
  /** The system's name as Node reports it. */
  readonly platform: string
  request(channel: string, ...args: unknown[]): Promise<unknown>
  post(channel: string, ...args: unknown[]): void
  /** Returns the way to stop listening. */
  listen(channel: string, listener: (...args: never[]) => void): () => void
  /** The local path of a dropped file; empty for any other. */
  pathForFile(file: unknown): string
  /** Replaces the handler before it. */
  onEnding(handler: EndingHandler): void
}
