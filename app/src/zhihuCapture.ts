// Finds an answer in its page on Zhihu. Everything that depends on the structure of the site's pages is in this file.

import type { CaptureProgress, ZhihuWall } from '@quillmere/core/bridge/zhihu.ts'

interface Answer {
  source: 'initialData' | 'dom'
  title: string
  author: string
  voteup?: number
  html: string
}

/** Returns a script that searches the page after each interval until it finds the answer or gives up. */
export function zhihuFetchScript(answerUrl: string, intervalMs: number): string {
  return `(${captureAnswer})(${JSON.stringify(answerUrl)}, ${intervalMs})`
}

/** A script that returns the reports waiting in the page, and removes them there. */
export const TAKE_REPORTS = 'window.__ZHFETCH_QUEUE?.splice(0)'

/**
 * Searches the page for the answer. The function is sent there as its own source text, so it uses nothing outside
 * itself.
 */
function captureAnswer(answerUrl: string, intervalMs: number): void {
  type Findings<T> = T extends unknown ? Omit<T, 't' | 'answerUrl'> : never
  const page = window as { __ZHFETCH_STARTED?: boolean; __ZHFETCH_QUEUE?: string[] }
  if (page.__ZHFETCH_STARTED) return
  page.__ZHFETCH_STARTED = true
  page.__ZHFETCH_QUEUE = []
  const queue = page.__ZHFETCH_QUEUE

  function report(findings: Findings<CaptureProgress>): void {
    queue.push(encodeURIComponent(JSON.stringify({ ...findings, answerUrl, t: Date.now() })))
  }

  /** Returns the text as the user sees it, without scripts, styles and hidden parts. */
  function visibleText(selector: string): string {
    // biome-ignore lint/performance/useDomNodeTextContent: only what the reader sees tells a wall from an answer
    return document.querySelector<HTMLElement>(selector)?.innerText ?? ''
  }

  function answerInData(): Answer | null {
    try {
      const { initialState } = JSON.parse(document.getElementById('js-initialData')?.textContent ?? '')
      const answers = initialState.entities.answers
      const [, id = ''] = /\/answer\/(\d+)/.exec(location.pathname) ?? []
      const answer = answers[id] ?? Object.values(answers)[0]
      if (!answer.content) return null
      return {
        source: 'initialData',
        title: answer.question?.title ?? '',
        author: answer.author?.name ?? '',
        voteup: answer.voteupCount,
        html: answer.content,
      }
    } catch {
      return null // the data is missing or built differently: the drawn page is searched next
    }
  }

  function answerOnPage(): Answer | null {
    const places = '.AnswerCard .RichContent-inner, .QuestionAnswer-content .RichContent-inner, .RichContent-inner'
    const html = [...document.querySelectorAll(places)].map(({ innerHTML }) => innerHTML).find((text) => text.trim())
    if (!html) return null
    const pageTitle = document.querySelector<HTMLMetaElement>('meta[property="og:title"]')?.content
    return {
      source: 'dom',
      title: visibleText('.QuestionHeader-title') || pageTitle || '',
      author: visibleText('.AnswerCard .AuthorInfo-name, .AuthorInfo-name'),
      html,
    }
  }

  /** Until a picture is loaded, its address is in another attribute, and a copy of the picture in a "noscript". */
  function withRealPictures(html: string): HTMLElement {
    const { body } = new DOMParser().parseFromString(html, 'text/html')
    for (const copy of body.querySelectorAll('noscript')) copy.remove()
    for (const image of body.querySelectorAll('img')) {
      const places = ['data-actualsrc', 'data-original', 'data-src']
      const address = places.map((place) => image.getAttribute(place)).find(Boolean)
      if (address && /^(data:|$)/.test(image.getAttribute('src') ?? '')) image.setAttribute('src', address)
      for (const place of places) image.removeAttribute(place)
    }
    return body
  }

  function findWall(): ZhihuWall | null {
    if (document.getElementById('zh-zse-ck')) return 'zse-ck-challenge'
    if (/系统监测|安全验证|unhuman|异常流量/.test(visibleText('body').slice(0, 200))) return 'risk-wall'
    return document.querySelector('.signFlowModal, .Login-content') ? 'login-wall' : null
  }

  report({ stage: 'init', hostname: location.hostname })
  let attempts = 0
  const timer = setInterval(() => {
    attempts++
    const answer = answerInData() ?? answerOnPage()
    if (answer) {
      clearInterval(timer)
      const { source, title, author, voteup, html } = answer
      const content = withRealPictures(html)
      const charCount = content.textContent.trim().length
      const found = { source, title: title.slice(0, 200), author, charCount, contentHtml: content.innerHTML }
      report({ stage: 'content', ...found, ...(voteup !== undefined && { voteup }) })
    } else if (attempts > 60) {
      clearInterval(timer)
      report({ stage: 'timeout', wall: findWall(), title: document.title.slice(0, 80) })
    } else if (attempts % 6 === 0) {
      report({ stage: 'waiting', try: attempts, wall: findWall() })
    }
  }, intervalMs)
}
