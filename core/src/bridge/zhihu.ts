// What the page that captures an answer reports on its way, as JSON text in URI encoding.

/** What stands between the page and its answer, as far as the page shows it. */
export type ZhihuWall = 'zse-ck-challenge' | 'risk-wall' | 'login-wall'

export type CaptureProgress = {
  /** The address that was asked for. Whoever waits for another one must not take this answer for theirs. */
  answerUrl: string
  /** The page's clock, in milliseconds since the epoch. */
  t: number
} & (
  | { stage: 'init'; hostname: string }
  | {
      stage: 'content'
      /** The data that the page was made from, or the page itself. */
      source: 'initialData' | 'dom'
      title: string
      author: string
      voteup?: number
      charCount: number
      /** As the site has it: sanitise it before use. */
      contentHtml: string
    }
  | { stage: 'waiting'; try: number; wall: ZhihuWall | null }
  | { stage: 'timeout'; wall: ZhihuWall | null; title: string }
)
