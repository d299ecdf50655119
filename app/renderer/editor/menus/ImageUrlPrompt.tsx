// Asks at the caret for the path or address of a picture, and inserts it.

import { type Editor, posToDOMRect } from '@tiptap/core'
import { ReactRenderer } from '@tiptap/react'
import { type KeyboardEvent, useRef } from 'react'
import { i18n } from '../../i18n/index.ts'
import { Input } from '../../ui/index.ts'
import { isComposing } from '../../widgets/keyEvents.ts'
import { allowSiteOf } from '../../wiki/pictureSites.ts'
import { type CaretAnchor, CaretPopup } from './CaretPopup.tsx'

/**
 * Measures the caret's rectangle once, on opening, and mounts the prompt outside the document's
 * content, so nothing in the page changes until a source is confirmed.
 */
export function openImageUrlPrompt(editor: Editor): void {
  const { from } = editor.state.selection
  const rect = posToDOMRect(editor.view, from, from)
  const anchor = { getBoundingClientRect: () => rect, contextElement: editor.view.dom }
  const prompt = new ReactRenderer(ImageUrlPrompt, { editor, props: { anchor, onDone } })

  function onDone(src: string, focusGoesElsewhere = false): void {
    // Closing can be reported twice, since removing the focused field may blur it after Enter.
    // Only the first report counts.
    if (prompt.destroyed) return
    prompt.destroy()
    if (editor.isDestroyed) return
    if (src) {
      allowSiteOf(src)
      // Goes to the selection as it is now, and replaces it if it is not empty.
      editor.commands.insertContent({ type: 'image', attrs: { src, alt: '' } })
    }
    // When a blur handed the focus to another element, taking it back would pull the user away
    // from what they just chose.
    if (!focusGoesElsewhere) editor.view.focus()
  }
}

interface ImageUrlPromptProps {
  anchor: CaretAnchor
  /** Receives the source, which is empty when the prompt was cancelled. */
  onDone(src: string, focusGoesElsewhere?: boolean): void
}

/**
 * Ends through `onDone`, by key or by blur. A blur within a focused window cancels, and a
 * `relatedTarget` tells that another element received the focus.
 */
function ImageUrlPrompt({ anchor, onDone }: ImageUrlPromptProps) {
  const field = useRef<HTMLInputElement>(null)
  const label = i18n.t('editor:slash.imagePrompt')

  // Enter that confirms a composed word must not submit. Blanks around the source are dropped, so
  // Enter on a field with only blanks cancels, as Escape does.
  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (isComposing(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return
    event.preventDefault()
    event.stopPropagation()
    onDone(event.key === 'Enter' ? event.currentTarget.value.trim() : '')
  }

  return (
    <CaretPopup anchor={anchor} aria-label={label} initialFocus={field} className="w-auto p-1.5">
      <Input
        ref={field}
        aria-label={label}
        placeholder={label}
        spellCheck={false}
        className="w-65 text-small"
        onKeyDown={onKeyDown}
        // The prompt waits while the user fetches the address from another window.
        onBlur={(event) => document.hasFocus() && onDone('', event.relatedTarget !== null)}
      />
    </CaretPopup>
  )
}
