// Answers on Zhihu. The site shows them only to a real browser page, which the main process opens out of sight; what
// that page finds comes back as events.

import type { CaptureProgress } from '@quillmere/core/bridge/zhihu.ts'
import { serialQueue } from '@quillmere/core/serialQueue.ts'
import { invoke, isDesktop, listen } from '../../../platform/index.ts'
import { toStoredHtml } from '../../articles/contentRaw.ts'
import type { BookParser } from '../source.ts'
import { countCapturedText } from './articleParser.ts'
import { isOnSite, pathOf } from './webSites.ts'

export const ZHIHU_FETCH_TIMEOUT_MS = 45_000

const WALL_CODES = {
  'login-wall': 'ZHIHU_LOGIN_REQUIRED',
  'risk-wall': 'ZHIHU_RISK_WALL',
  'zse-ck-challenge': 'ZHIHU_CHALLENGE_FAILED',
}

type Answer = Extract<CaptureProgress, { stage: 'content' }>

/** One page is captured at a time: a second capture would end the first. */
const inTurn = serialQueue()

export const zhihuParser: BookParser = {
  supportedExtensions: [],
  supportsPage: ({ type, path }) => type === 'path' && isZhihuAnswerUrl(path),
  async quickParse({ path }) {
    const { title, author, contentHtml } = await fetchZhihuAnswer(path)
    return {
      title: title.trim() || '知乎回答',
      author,
      language: 'zh',
      coverData: null,
      toc: [],
      format: 'article',
      rawText: toStoredHtml(contentHtml),
    }
  },
  deepParse: countCapturedText,
}

export function isZhihuAnswerUrl(link: string): boolean {
  return isOnSite(link, 'zhihu') && /\/answer\/\d/.test(pathOf(link))
}

function fetchZhihuAnswer(link: string): Promise<Answer> {
  if (!isDesktop()) return Promise.reject(new Error('ZHIHU_DESKTOP_ONLY'))
  return inTurn(() => capture(link.trim()))
}

async function capture(answerUrl: string): Promise<Answer> {
  const { promise: answer, resolve, reject } = Promise.withResolvers<Answer>()
  const fail = (code: string) => (error?: unknown) => reject(new Error(code, { cause: error }))
  const listening = listen('zhihu-fetch-progress', ({ payload }) => {
    const progress = decodeProgress(payload)
    // The page of an earlier capture may still send events.
    if (progress?.answerUrl !== answerUrl) return
    if (progress.stage === 'content' && progress.contentHtml) resolve(progress)
    if (progress.stage === 'timeout') fail((progress.wall && WALL_CODES[progress.wall]) || 'ZHIHU_TIMEOUT')()
  })
  listening.catch(fail('ZHIHU_LISTEN_FAILED'))
  const timer = setTimeout(fail('ZHIHU_TIMEOUT'), ZHIHU_FETCH_TIMEOUT_MS)
  invoke('zhihu_fetch_run', { answerUrl, visible: false }).catch((error) =>
    fail(`ZHIHU_LAUNCH_FAILED: ${error}`)(error),
  )
  try {
    return await answer
  } finally {
    clearTimeout(timer)
    listening.then((stop) => stop()).catch(() => {}) // there is nothing to stop
    invoke('zhihu_fetch_close', {}).catch(() => {}) // it closes by itself in the end
  }
}

function decodeProgress(payload: string): CaptureProgress | null {
  try {
    return JSON.parse(decodeURIComponent(payload))
  } catch {
    return null
  }
}
