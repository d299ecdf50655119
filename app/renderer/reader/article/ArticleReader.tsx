// A web article as one column that scrolls. The feed reader shows its items the same way.

import { youtubeVideoId } from '@quillmere/core/youtube.ts'
import { type ClipboardEvent, type ReactNode, type Ref, useImperativeHandle, useRef } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { paraPosition, parseReaderPosition, passedShareOf } from '../../library/position.ts'
import { ScrollArea } from '../../ui/index.ts'
import { useDragInside } from '../keepDragInside.ts'
import { afterSelectingKey } from '../selection/selectingKeys.ts'
import type { FormatReaderProps, NonEpubReaderHandle } from '../types.ts'
import { useScrollFocus } from '../useScrollFocus.ts'
import { YoutubePlayer } from '../video/YoutubePlayer.tsx'
import { ArticleText } from './ArticleText.tsx'
import { copyParagraphs, selectedPassage } from './articleSelection.ts'
import { useArticleHtml } from './useArticleHtml.ts'
import { useArticlePlace } from './useArticlePlace.ts'

export interface ArticleReaderProps extends Omit<FormatReaderProps, 'ref'> {
  ref?: Ref<NonEpubReaderHandle>
  /** The text to show in place of the stored one. */
  html?: string | undefined
  /** A head that is shown above the text, and is not part of it. */
  header?: ReactNode
}

export function ArticleReader({ html, ...props }: ArticleReaderProps) {
  const { t } = useTranslation('reader')
  const shown = useArticleHtml(props.book, html)
  if (shown !== null) return <ShownArticle key={props.book.id} {...props} html={shown} />
  return (
    <p className="grid h-full place-items-center pb-24 text-ink-3 transition-opacity delay-200 starting:opacity-0">
      {t('article.loading')}
    </p>
  )
}

function ShownArticle(props: ArticleReaderProps & { html: string }) {
  const { ref, book, html, settings, header, onProgress, onSelect } = props
  const { t } = useTranslation('reader')
  const scroller = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLDivElement>(null)
  const savedPosition = book.progress?.cfiPosition ?? ''
  const saved = parseReaderPosition(savedPosition)
  const place = useArticlePlace({
    scroller,
    text,
    html,
    settings,
    start: { paragraph: saved.type === 'para' ? saved.para : 0, passed: passedShareOf(savedPosition) },
    onMove: ({ paragraph, passed }, percent) => onProgress(paraPosition(paragraph, passed), percent),
  })

  useImperativeHandle(
    ref,
    () => ({
      async jumpTo(position) {
        const target = parseReaderPosition(position)
        return target.type === 'para' && place.goTo({ paragraph: target.para, passed: passedShareOf(position) })
      },
    }),
    [place],
  )
  useScrollFocus(scroller, () => text.current)
  useDragInside(scroller)

  function select(): void {
    const passage = scroller.current && selectedPassage(scroller.current, place.current())
    if (passage) onSelect(passage)
  }
  // The browser updates the selection after the event, and a drag that has left the text ends at its edge.
  const finishSelection = () => requestAnimationFrame(select)
  function copy(event: ClipboardEvent<HTMLElement>): void {
    if (book.id.startsWith('feed:')) return // the item is not in the library yet, so nothing can cite it
    const article = scroller.current
    const hasCopied = article && copyParagraphs(event.clipboardData, article, book.id, place.current())
    if (hasCopied) event.preventDefault()
  }

  const videoId = youtubeVideoId(book.sourceUrl)
  return (
    <ScrollArea
      // The text can have the focus, so that the keys scroll it.
      viewport={{
        ref: scroller,
        tabIndex: 0,
        onMouseDown: () => window.addEventListener('mouseup', finishSelection, { once: true }),
        onKeyDown: ({ nativeEvent }) => afterSelectingKey(nativeEvent, finishSelection),
        className: 'outline-none',
      }}
      className="h-full bg-paper text-ink-read"
    >
      {videoId && <YoutubePlayer key={videoId} videoId={videoId} />}
      <div onCopy={copy} className="mx-auto max-w-180 px-8 pt-10 pb-24 contain-paint">
        {header && <div data-article-header="">{header}</div>}
        <ArticleText ref={text} html={html} sourceUrl={book.sourceUrl} settings={settings} />
        {!html && <p className="text-ink-3">{t('article.empty')}</p>}
      </div>
    </ScrollArea>
  )
}
