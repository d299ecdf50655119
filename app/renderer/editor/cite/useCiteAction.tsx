// "Reference" on a page's selection: the passage goes to the page that waits for one, or the cite menu asks where to.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor, EditorEvents } from '@tiptap/core'
import { type ReactNode, useEffect, useState } from 'react'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import { citingTopicRel } from '../editorLibrary.ts'
import type { WikiEditorProps } from '../editorProps.ts'
import { CITE_MENU_WIDTH, CiteMenu } from './CiteMenu.tsx'
import { buildSelectionExcerpt, catchUpWithFile } from './citeSelection.ts'
import { insertIntoCiteSession } from './citeSession.ts'

const GAP = 8

interface OpenMenu {
  excerpt: EditorNode
  top: number
  left: number
}

interface CiteAction {
  /** Cites the selection; absent where the page is not citable. */
  cite?(): void
  /** The cite menu, to be placed in the content column; null while it is closed. */
  menu: ReactNode
}

export function useCiteAction(editor: Editor, column: HTMLElement, page: WikiEditorProps): CiteAction {
  const [open, setOpen] = useState<OpenMenu | null>(null)

  useEffect(() => {
    if (!page.readOnly && !editor.isDestroyed) catchUpWithFile(editor.view, page.rel)
  }, [editor, page.readOnly, page.rel])

  useEffect(() => {
    if (!open) return
    const close = () => setOpen(null)
    function onKeyDown(event: KeyboardEvent): void {
      if (event.key !== 'Escape') return
      // The same key would close the tab too.
      event.stopPropagation()
      close()
    }
    // The menu stays open after a change that is made elsewhere, which moves the selection with its text.
    const onSelection = ({ transaction }: EditorEvents['selectionUpdate']) =>
      transaction.getMeta('preventUpdate') || close()
    const listeners = new AbortController()
    const options = { capture: true, signal: listeners.signal }
    window.addEventListener('keydown', onKeyDown, options)
    window.addEventListener('mousedown', ({ target }) => isInMenu(target) || close(), options)
    editor.on('selectionUpdate', onSelection)
    return () => {
      listeners.abort()
      editor.off('selectionUpdate', onSelection)
    }
  }, [editor, open])

  function cite(): void {
    const excerpt = buildSelectionExcerpt(editor.view, page.rel, useWikiStore.getState().root)
    const { to } = editor.state.selection
    if (!excerpt) toast(i18n.t('editor:editor.nothingToCite'))
    else if (insertIntoCiteSession(excerpt, page.rel)) {
      editor.commands.setTextSelection(to)
      document.getSelection()?.removeAllRanges()
    } else {
      const [caret, box] = [editor.view.coordsAtPos(to), column.getBoundingClientRect()]
      const left = Math.max(0, Math.min(caret.left - box.left - CITE_MENU_WIDTH / 2, box.width - CITE_MENU_WIDTH))
      setOpen({ excerpt, top: caret.bottom - box.top + GAP, left })
    }
  }

  return {
    cite: page.citable === false ? undefined : cite,
    menu: open && (
      <div ref={bringIntoView} className="absolute z-bar scroll-mb-3" style={{ top: open.top, left: open.left }}>
        <CiteMenu
          node={open.excerpt}
          topicRel={citingTopicRel(page)}
          excludeRel={page.rel}
          onDone={() => setOpen(null)}
        />
      </div>
    ),
  }
}

function bringIntoView(menu: HTMLElement | null): void {
  menu?.scrollIntoView({ block: 'nearest' })
}

function isInMenu(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[role="menu"]') !== null
}
