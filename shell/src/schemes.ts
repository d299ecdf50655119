// What the window loads from disk goes through two schemes of its own, `app` for the interface and `asset` for
// local files. The browser knows neither: the server translates its requests into these terms and back.

export interface SchemeRequest {
  /** For example `app://bundle/index.html` or `asset://localhost/%2Fhome%2Fme%2Fpicture.png`. */
  url: string
  /** The Range header, where there is one. */
  range?: string | undefined
}

export interface SchemeAnswer {
  status: number
  headers: Record<string, string>
  /** Text, or bytes `start` to `end` (inclusive) of a file, streamed. */
  body: string | { file: string; start: number; end: number }
}

export type SchemeHandler = (request: SchemeRequest) => Promise<SchemeAnswer>
