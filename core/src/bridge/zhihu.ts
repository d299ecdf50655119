// The reports of the page from which an answer is captured. Each is sent as URI-encoded JSON.

/** The obstacle that the page shows in place of the answer. */
export type ZhihuWall = 'zse-ck-challenge' | 'risk-wall' | 'login-wall'

export type CaptureProgress = {
  /** The requested address, by which a listener ignores reports of another capture. */
  answerUrl: string
  /** The page's clock, in milliseconds since the epoch. */
  t: number
} & (
  | { stage: 'init'; hostname: string }
  | {
      stage: 'content'
      /** Where the answer was found: in the data embedded in the page, or in the drawn page. */
      source: 'initialData' | 'dom'
      title: string
      author: string
      voteup?: number
      charCount: number
      /** Unchanged from the site: sanitise it before use. */
      contentHtml: string
    }
  | { stage: 'waiting'; try: number; wall: ZhihuWall | null }
  | { stage: 'timeout'; wall: ZhihuWall | null; title: string }
)
