// The bar of actions for selected text on a page that is only being read.

import type { Editor } from '@tiptap/core'
import { Copy, Quote } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { AskAiOrbIcon } from '../../assistant/AskAiOrbIcon.tsx'
import { useTranslation } from '../../i18n/index.ts'
import { Toolbar, ToolbarButton, ToolbarRule } from '../menus/Toolbar.tsx'

const GAP = 8

interface EditorSelectionBarProps {
  editor: Editor
  /** The editor's content column. */
  container: HTMLElement
  hidden: boolean
  onCite?(): void
  onAskAi?(): void
}

/** The middle of the selection's upper edge, within the column. */
interface Anchor {
  top: number
  left: number
}

export function EditorSelectionBar({ editor, container, hidden, onCite, onAskAi }: EditorSelectionBarProps) {
  const { t } = useTranslation('editor')
  const [anchor, setAnchor] = useSelectionAnchor(editor, container)
  const bar = useRef<HTMLDivElement>(null)
  const isShown = anchor !== null && !hidden

  // The bar stays within the column, beside whose edges a scrolling pane would cut it off.
  useLayoutEffect(() => {
    if (!isShown || !bar.current) return
    const half = bar.current.offsetWidth / 2
    bar.current.style.left = `${Math.max(half, Math.min(anchor.left, container.clientWidth - half))}px`
  }, [anchor, isShown, container])

  if (!isShown) return null
  function runAndHide(action: () => void): void {
    action()
    setAnchor(null)
  }

  return (
    <Toolbar
      ref={bar}
      label={t('selectionBar.label')}
      className="absolute z-bar w-max -translate-x-1/2 -translate-y-full font-sans"
      style={{ top: anchor.top }}
    >
      {onCite && (
        <>
          <ToolbarButton
            icon={<Quote />}
            label={t('selectionBar.cite')}
            className="font-semibold text-ink"
            onClick={onCite}
          />
          <ToolbarRule />
        </>
      )}
      <ToolbarButton
        icon={<Copy />}
        label={t('selectionBar.copy')}
        // Only this command raises the copy event, in which the citation is added.
        onClick={() => runAndHide(() => document.execCommand('copy'))}
      />
      {onAskAi && (
        <>
          <ToolbarRule />
          <ToolbarButton
            icon={<AskAiOrbIcon size={14} />}
            label={t('selectionBar.ask')}
            onClick={() => runAndHide(onAskAi)}
          />
        </>
      )}
    </Toolbar>
  )
}

function useSelectionAnchor(editor: Editor, container: HTMLElement) {
  const [anchor, setAnchor] = useState<Anchor | null>(null)

  useEffect(() => {
    if (editor.isDestroyed) return
    const text = editor.view.dom
    let timer: ReturnType<typeof setTimeout> | undefined
    function measureSoon(): void {
      clearTimeout(timer)
      // A click inside the selection collapses it only after the button is up.
      timer = setTimeout(() => setAnchor(anchorOfSelection(text, container)))
    }
    const listeners = new AbortController()
    const { signal } = listeners
    // A drag that began in the text often ends beside it.
    const awaitRelease = () => document.addEventListener('mouseup', measureSoon, { signal, once: true })
    text.addEventListener('mousedown', awaitRelease, { signal })
    for (const type of ['mouseup', 'keyup']) text.addEventListener(type, measureSoon, { signal })
    const hideWithoutSelection = () => document.getSelection()?.isCollapsed !== false && setAnchor(null)
    document.addEventListener('selectionchange', hideWithoutSelection, { signal })
    return () => {
      clearTimeout(timer)
      listeners.abort()
    }
  }, [editor, container])

  return [anchor, setAnchor] as const
}

function anchorOfSelection(text: Element, container: Element): Anchor | null {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed || selection.toString().trim() === '') return null
  const range = selection.getRangeAt(0)
  if (!text.contains(range.commonAncestorContainer)) return null
  const [selected, column] = [range.getBoundingClientRect(), container.getBoundingClientRect()]
  return { top: selected.top - column.top - GAP, left: selected.left - column.left + selected.width / 2 }
}
