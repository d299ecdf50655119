// The number on a citation's chip: its place among the page's citations of the same series. The chips are counted
// only when one comes or goes, so that a typed key costs nothing.

import type { Editor } from '@tiptap/core'
import { useLayoutEffect } from 'react'

const waiting = new WeakSet<Editor>()

export function CitationNumber({ editor, series }: { editor: Editor; series: 'block' | 'feed' }) {
  useLayoutEffect(() => {
    renumberSoon(editor)
    return () => renumberSoon(editor)
  }, [editor])
  return <span data-citation-series={series} />
}

function renumberSoon(editor: Editor): void {
  if (waiting.has(editor)) return
  waiting.add(editor)
  queueMicrotask(() => {
    waiting.delete(editor)
    if (editor.isDestroyed) return
    const counts = new Map<string | undefined, number>()
    for (const element of editor.view.dom.querySelectorAll<HTMLElement>('[data-citation-series]')) {
      const number = (counts.get(element.dataset.citationSeries) ?? 0) + 1
      counts.set(element.dataset.citationSeries, number)
      if (element.textContent !== String(number)) element.textContent = String(number)
    }
  })
}
