// The frame in which a section of a book is shown, and from which nothing gets out: no script runs in it, it can load
// nothing and open nothing.

import { lendBookFace } from '../readingFace.ts'
import type { PageSize } from './pageLayout.ts'
import type { BookPage } from './preparePage.ts'

/** The page's policy besides the sandbox: whatever the page asks for, nothing runs and nothing is fetched. */
const PAGE_POLICY = [
  "default-src 'none'",
  "style-src 'unsafe-inline'",
  'img-src blob: data:',
  'media-src blob: data:',
  'font-src data:',
].join('; ')

/** Content that would scroll or be cut off has to continue on the next page. */
const PAGE_STYLES = `
  [data-far] { display: none !important }
  img, svg, video { max-width: 100% !important; max-height: 95vh !important; object-fit: contain; break-inside: avoid }
  body :not(svg, svg *) { overflow: visible !important }
  body * { min-width: 0 !important }
  pre { white-space: pre-wrap !important }
  body { overflow-wrap: break-word }
  ::selection { background-color: rgb(207 222 249) }
  ::highlight(hl) { background-color: rgb(254 240 138 / 0.5) }
`

/** The room above the first line. */
const PAGE_TOP_PX = 20

export function pageSizeIn(host: HTMLElement): PageSize {
  // A host that is not shown yet has no size; the text then flows anew as soon as it has one.
  return { width: host.offsetWidth || 600, height: (host.offsetHeight || 800) - PAGE_TOP_PX }
}

/** The frame is invisible at first, so that the user does not see the page take shape. */
export async function openPageFrame(host: HTMLElement, { document: page }: BookPage): Promise<HTMLIFrameElement> {
  const frame = document.createElement('iframe')
  frame.sandbox.add('allow-same-origin')
  frame.srcdoc = `<!DOCTYPE html><meta http-equiv="Content-Security-Policy" content="${PAGE_POLICY}">`
  frame.style.cssText = `position: absolute; top: ${PAGE_TOP_PX}px; border: 0; visibility: hidden`
  const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }))
  host.append(frame)
  await loaded

  frame.ariaLabel = page.title

  const styles = page.createElement('style')
  styles.textContent = PAGE_STYLES
  page.head.append(styles)
  const inner = frame.contentDocument as Document
  inner.replaceChild(inner.adoptNode(page.documentElement), inner.documentElement)
  await lendBookFace(inner)
  return frame
}
