// The text of an article in the user's font. Its links open in the system's browser.

import { type MouseEvent, type RefObject, useEffect, useLayoutEffect, useMemo } from 'react'
import type { ReaderSettings } from '../../library/readerSettings.ts'
import { isDesktop, openUrl } from '../../platform/index.ts'
import { familiesInWindow } from '../readingFace.ts'
import './articleText.css'
import { findDirections } from './directions.ts'
import { renderArticleMath } from './formulas.ts'
import { loadGuardedPictures } from './guardedPictures.ts'
import { divideIntoParts } from './parts.ts'

export interface ArticleTextProps {
  ref: RefObject<HTMLDivElement | null>
  /** The HTML of the text, which must be sanitised. */
  html: string
  sourceUrl: string | undefined
  settings: ReaderSettings
}

export function ArticleText({ ref, html, sourceUrl, settings: { fontFamily, fontSize } }: ArticleTextProps) {
  const language = useMemo(() => languageOf(html), [html])

  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other parts and directions
  useLayoutEffect(() => {
    const article = ref.current as HTMLElement
    findDirections(article)
    divideIntoParts(article)
  }, [ref, html])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other formulas and pictures
  useEffect(() => {
    const article = ref.current as HTMLElement
    void renderArticleMath(article)
    return loadGuardedPictures(article)
  }, [ref, html])

  function openLink(event: MouseEvent): void {
    const link = (event.target as Element).closest('a')
    if (!link) return
    event.preventDefault()
    const href = link.getAttribute('href')?.trim()
    const address = href && URL.parse(href, sourceUrl)
    if (address && isDesktop()) openUrl(address.href).catch(() => {}) // not every kind of link can be opened
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the links inside take keys
    <div
      ref={ref}
      lang={language}
      onClick={openLink}
      className="article-text"
      style={{ fontFamily: familiesInWindow(fontFamily), fontSize }}
      // biome-ignore lint/security/noDangerouslySetInnerHtml: the HTML is sanitised
      dangerouslySetInnerHTML={{ __html: html }}
    />
  )
}

/**
 * Returns the language of the text itself. Pages often name the wrong one, which draws quotes and dashes too wide or
 * too narrow.
 */
function languageOf(html: string): 'zh-CN' | 'en' {
  const text = html.replace(/<[^>]*>/g, '').slice(0, 5000)
  const chinese = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return chinese > text.length / 10 ? 'zh-CN' : 'en'
}
