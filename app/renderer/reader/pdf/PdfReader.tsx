// A PDF as one column of pages that scrolls. Only the pages around the view are drawn.

import { type CSSProperties, useEffect, useEffectEvent, useImperativeHandle, useMemo, useRef, useState } from 'react'
import { useTranslation } from '../../i18n/index.ts'
import { pagePosition, parseReaderPosition } from '../../library/position.ts'
import { ErrorState, Notice } from '../../ui/index.ts'
import type { FormatReaderProps } from '../types.ts'
import { useScrollFocus } from '../useScrollFocus.ts'
import { useDocumentWords } from './documentWords.ts'
import { createDrawingQueue } from './drawingQueue.ts'
import { PdfPageView } from './PdfPageView.tsx'
import type { PdfBook } from './pdfBook.ts'
import './pdfPages.css'
import { selectionHandlers, useSelectedPages } from './pdfSelection.ts'
import { usePdfBook } from './usePdfBook.ts'
import { useScrolledPages } from './useScrolledPages.ts'
import { useScrollKeys } from './useScrollKeys.ts'

/**
 * Chooses between the error, the pages and the waiting message. PdfPages is mounted only once the
 * book is there, so its hooks can read the page count from their first call and need no case for a
 * missing book.
 */
export function PdfReader(props: FormatReaderProps) {
  const { t } = useTranslation('reader')
  const { pdf, error } = usePdfBook(props.book)
  if (error !== undefined) return <ErrorState className="h-full pb-24" title={t('loadFailed', { error })} />
  if (pdf) return <PdfPages {...props} pdf={pdf} />
  // The message stays invisible for 200 ms before it fades in, so a book that opens quickly does
  // not make it flash.
  return (
    <p className="grid h-full place-items-center pb-24 text-ink-3 transition-opacity delay-200 starting:opacity-0">
      {t('pdf.loading')}
    </p>
  )
}

/**
 * The scroll position drives everything here: the current page sets the order of drawing and the
 * reported progress, and the set of drawn pages decides which views are given a sharpness above 0.
 */
function PdfPages({ ref, pdf, book, onProgress, onSelect }: FormatReaderProps & { pdf: PdfBook }) {
  const { t } = useTranslation('reader')
  const { pageCount, firstPage } = pdf
  const scroller = useRef<HTMLDivElement>(null)
  const pages = useScrolledPages(scroller, pageCount, startPage(book.progress?.cfiPosition, pageCount))
  const isSelected = useSelectedPages(scroller)
  // The words are read only when a drawn page is selected, so a book that is merely read never
  // loads its whole text for them.
  const hasWord = useDocumentWords(book.id, [...pages.drawn].some(isSelected))
  // All pages must share one queue for the whole life of the component. A new one on each render
  // would forget what is waiting and draw several pages at once.
  const queue = useMemo(createDrawingQueue, [])
  const { current, scrollToPage } = pages
  const [isScanned, setIsScanned] = useState(false)
  useEffect(() => {
    void pdf.isScanned.then(setIsScanned)
  }, [pdf])

  // The effect below calls the latest onProgress without depending on it, so a parent that passes
  // a new function on each render causes no extra reports.
  const report = useEffectEvent(onProgress)
  useEffect(() => {
    queue.lookAt(current)
    // Page 3 of 8 gives 37.5, reported as 38, and the last page gives 100. The first report comes
    // on mount, before anyone scrolls.
    report(pagePosition(current), Math.round((current / pageCount) * 100))
  }, [queue, current, pageCount])

  useImperativeHandle(
    ref,
    () => ({
      async jumpTo(position) {
        const target = parseReaderPosition(position)
        // A position of another kind, such as one that names no page, resolves to false without
        // scrolling.
        return target.type === 'page' && scrollToPage(target.page)
      },
    }),
    [scrollToPage],
  )

  // Control+A selects one page: only pages near the view have their text, so a selection of all would have hidden gaps.
  useScrollFocus(scroller, () => scroller.current?.querySelector(`#pdf-page-${current} .pdf-text`))

  useScrollKeys(scroller)

  return (
    <div
      ref={scroller}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys have to scroll it
      tabIndex={0}
      onScroll={pages.onScroll}
      {...selectionHandlers(book.id, hasWord, onSelect)}
      className="relative h-full overflow-y-scroll bg-muted px-4 outline-none"
      style={
        {
          '--first-page-width': firstPage.width,
          '--page-width': firstPage.width,
          '--page-height': firstPage.height,
        } as CSSProperties
      }
    >
      {isScanned && <Notice className="mx-auto my-2 w-fit">{t('pdf.scanned')}</Notice>}
      {pdf.hasMorePages && (
        <Notice className="mx-auto my-2 w-fit">{t('pdf.tooManyPages', { pages: pageCount })}</Notice>
      )}
      {Array.from({ length: pageCount }, (_, index) => (
        <PdfPageView
          // biome-ignore lint/suspicious/noArrayIndexKey: pages have no other name
          key={index}
          pageNum={index + 1}
          pdf={pdf}
          queue={queue}
          sharpFor={pages.drawn.has(index + 1) ? pages.sharpFor : 0}
          isSelected={isSelected(index + 1)}
        />
      ))}
    </div>
  )
}

/** Returns the page that was read last. The file may have fewer pages since. */
function startPage(position: string | undefined, pageCount: number): number {
  const saved = parseReaderPosition(position ?? '')
  // A saved page 120 in a file that now has 80 pages opens page 80. A position that is no page
  // opens page 1.
  return saved.type === 'page' ? Math.max(1, Math.min(saved.page, pageCount)) : 1
}
