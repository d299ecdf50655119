// One page of a PDF: a picture with text over it that can be selected, or an empty sheet of the same size.

import { memo, useEffect, useRef } from 'react'
import type { DrawingQueue } from './drawingQueue.ts'
import type { PageSize, PdfBook } from './pdfBook.ts'

interface PageProps {
  pageNum: number
  pdf: PdfBook
  queue: DrawingQueue
}

export interface PdfPageViewProps extends PageProps {
  /** The column's width in device pixels: another width draws the page anew, and 0 leaves the sheet empty. */
  sharpFor: number
  /**
   * True if the selection reaches this page. An empty sheet then keeps its text, which would otherwise drop out of the
   * selection.
   */
  isSelected: boolean
}

export const PdfPageView = memo(function PdfPageView({ sharpFor, isSelected, ...page }: PdfPageViewProps) {
  return (
    <div id={`pdf-page-${page.pageNum}`} className="pdf-page mx-auto my-2 bg-paper shadow-menu">
      {sharpFor > 0 && <PagePicture {...page} sharpFor={sharpFor} />}
      {(sharpFor > 0 || isSelected) && <PageText {...page} />}
    </div>
  )
})

function PagePicture({ pageNum, pdf, queue, sharpFor }: PageProps & { sharpFor: number }) {
  const picture = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another width needs another picture
  useEffect(() => {
    const holder = picture.current as HTMLElement
    return queue.add(pageNum, async (signal) => {
      const page = holder.parentElement as HTMLElement
      takeSize(page, await pdf.sizeOf(pageNum))
      const width = Math.round(page.getBoundingClientRect().width * devicePixelRatio)
      const canvas = await pdf.draw(pageNum, width, signal)
      // The old picture was shown until now, scaled to the new size.
      freePicture(holder)
      holder.replaceChildren(canvas)
    })
  }, [pdf, pageNum, queue, sharpFor])
  useEffect(() => {
    const holder = picture.current as HTMLElement
    return () => freePicture(holder)
  }, [])

  // The element has no box of its own: with one, a selection across two pages would seem as large as the second page.
  return <div ref={picture} className="contents" />
}

function PageText({ pageNum, pdf, queue }: PageProps) {
  const text = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const layer = text.current as HTMLElement
    return queue.add(pageNum, async (signal) => {
      try {
        takeSize(layer.parentElement as HTMLElement, await pdf.sizeOf(pageNum))
        await pdf.layText(pageNum, layer, signal)
      } finally {
        layer.removeAttribute('aria-busy')
      }
    })
  }, [pdf, pageNum, queue])
  return <div ref={text} aria-busy className="pdf-text" />
}

/** Sets the page's own size. Before that, a page is as large as the first one. */
function takeSize(page: HTMLElement, { width, height }: PageSize): void {
  page.style.setProperty('--page-width', `${width}`)
  page.style.setProperty('--page-height', `${height}`)
}

/** Frees the canvas at once. Its memory, megabytes a page, would otherwise wait for the next garbage collection. */
function freePicture(holder: HTMLElement): void {
  for (const canvas of holder.querySelectorAll('canvas')) canvas.width = 0
}
