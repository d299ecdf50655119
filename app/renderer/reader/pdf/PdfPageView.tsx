// One page of a PDF: a picture with text over it that can be selected, or an empty sheet of the same size.

import { memo, useEffect, useRef } from 'react'
import type { DrawingQueue } from './drawingQueue.ts'
import type { PageSize, PdfBook } from './pdfBook.ts'

export interface PdfPageViewProps {
  pageNum: number
  pdf: PdfBook
  queue: DrawingQueue
  /** Draws the page anew whenever it changes. Zero leaves the sheet empty. */
  sharpFor: number
}

export const PdfPageView = memo(function PdfPageView(page: PdfPageViewProps) {
  return (
    <div id={`pdf-page-${page.pageNum}`} className="pdf-page mx-auto my-2 bg-paper shadow-menu">
      {page.sharpFor > 0 && <DrawnPage {...page} />}
    </div>
  )
})

function DrawnPage({ pageNum, pdf, queue, sharpFor }: PdfPageViewProps) {
  const picture = useRef<HTMLDivElement>(null)
  const text = useRef<HTMLDivElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another width needs another picture
  useEffect(() => {
    const holder = picture.current as HTMLElement
    return queue.add(pageNum, async (signal) => {
      const page = holder.parentElement as HTMLElement
      takeSize(page, await pdf.sizeOf(pageNum))
      const width = Math.round(page.getBoundingClientRect().width * devicePixelRatio)
      const canvas = await pdf.draw(pageNum, width, signal)
      // Until now the old picture stood here, larger or smaller than it was drawn.
      freePicture(holder)
      holder.replaceChildren(canvas)
    })
  }, [pdf, pageNum, queue, sharpFor])
  useEffect(() => {
    const layer = text.current as HTMLElement
    return queue.add(pageNum, (signal) => pdf.layText(pageNum, layer, signal))
  }, [pdf, pageNum, queue])
  useEffect(() => {
    const holder = picture.current as HTMLElement
    return () => freePicture(holder)
  }, [])

  return (
    <>
      {/* Without a box of its own, or a selection across two pages would seem to be as large as the second one. */}
      <div ref={picture} className="contents" />
      <div ref={text} className="pdf-text" />
    </>
  )
}

/** An undrawn page is taken to be as large as the first one. */
function takeSize(page: HTMLElement, { width, height }: PageSize): void {
  page.style.setProperty('--page-width', `${width}`)
  page.style.setProperty('--page-height', `${height}`)
}

/** Otherwise its memory, megabytes a page, would wait for the next garbage collection. */
function freePicture(holder: HTMLElement): void {
  for (const canvas of holder.querySelectorAll('canvas')) canvas.width = 0
}
