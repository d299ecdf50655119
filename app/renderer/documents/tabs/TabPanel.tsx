// The place of one tab's content. It stays mounted while another tab is shown, and gives the keyboard back to
// whatever had it, caret included, when its tab returns.

import type { TiptapEditorHTMLElement } from '@tiptap/core'
import { type FocusEvent, type ReactNode, useLayoutEffect, useRef } from 'react'
import { cn } from '../../ui/index.ts'

interface TabPanelProps {
  tabId: string
  /** The column of the tab's pane, counted from 1. Null while the pane is hidden. */
  column: number | null
  isActive: boolean
  /** True for the active tab of the focused pane. */
  isFocused: boolean
  /**
   * True for a reader, which measures its pages also while it is hidden. Everything else is not laid out then, which
   * makes a switch quick.
   */
  keepsLayout: boolean
  onFocusIn(): void
  children: ReactNode
}

/** The element that had the keyboard last in each panel. */
const lastFocus = new WeakMap<Element, { element: HTMLElement; caret: Range | null }>()

export function TabPanel({ tabId, column, isActive, isFocused, keepsLayout, onFocusIn, children }: TabPanelProps) {
  const panel = useRef<HTMLDivElement>(null)
  const isShown = isActive && column !== null

  useLayoutEffect(() => {
    if (!isShown) leave(panel.current)
  }, [isShown])
  useLayoutEffect(() => {
    // The panel takes the focus only if nothing has it, or something in a hidden tab: never from where the user is
    // typing.
    const holder = document.activeElement
    if (isFocused && (holder === document.body || holder?.closest('[data-hidden-panel]'))) focusTabPanel(panel.current)
  }, [isFocused])

  return (
    <div
      ref={panel}
      role="tabpanel"
      data-tab-panel={tabId}
      data-keys-elsewhere={isFocused ? undefined : ''}
      data-hidden-panel={isShown ? undefined : ''}
      aria-hidden={!isShown || undefined}
      inert={!isShown && keepsLayout}
      onMouseDownCapture={onFocusIn}
      onFocusCapture={isShown ? onFocusIn : undefined}
      onBlurCapture={remember}
      style={column === null ? undefined : { gridArea: `2 / ${column}` }}
      className={cn(
        'isolate flex min-h-0 min-w-0 flex-col bg-paper',
        // A hidden panel keeps the size that it will have again, so that a book in it is not laid out anew.
        column === null && 'absolute top-9 bottom-0 w-[calc(50%-0.5px)]',
        !isShown && ['-z-1', keepsLayout ? 'invisible' : '[content-visibility:hidden]'],
      )}
    >
      {children}
    </div>
  )
}

function remember({ currentTarget, target }: FocusEvent<HTMLElement>): void {
  // A menu's events arrive here too, though its elements lie elsewhere.
  if (!currentTarget.contains(target)) return
  const selection = getSelection()
  const hasCaret = target.isContentEditable && selection?.rangeCount && target.contains(selection.anchorNode)
  lastFocus.set(currentTarget, { element: target, caret: hasCaret ? selection.getRangeAt(0).cloneRange() : null })
}

function leave(panel: Element | null): void {
  const holder = document.activeElement
  if (holder instanceof HTMLElement && panel?.contains(holder)) holder.blur()
  // The selection is removed: before every frame, the browser would search a hidden page from end to end for a visible
  // place for its caret.
  const selection = getSelection()
  if (selection && panel?.contains(selection.anchorNode)) selection.removeAllRanges()
}

/**
 * Moves the focus to what had it last in this panel. If nothing had, it goes to a source that scrolls, or to nothing.
 */
export function focusTabPanel(panel: Element | null | undefined): void {
  if (!panel || panel.contains(document.activeElement)) return
  leave(document.body)
  const last = lastFocus.get(panel)
  if (!last?.element.isConnected || last.element.matches('button, a')) {
    panel.querySelector<HTMLElement>('[data-page-keys]')?.focus({ preventScroll: true })
    return
  }
  const { editor } = last.element as TiptapEditorHTMLElement
  if (editor) {
    // The editor knows its own caret. The stored range is no use: it may lie inside a citation that came in meanwhile.
    editor.view.focus()
    return
  }
  last.element.focus({ preventScroll: true })
  if (last.caret) {
    const { startContainer, startOffset, endContainer, endOffset } = last.caret
    getSelection()?.setBaseAndExtent(startContainer, startOffset, endContainer, endOffset)
  }
}
