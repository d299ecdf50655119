// Text that is copied from a page remembers its blocks, and pasted text gets the citations of where it came from.
// Each handler returns false to leave the event to the editor's ordinary copy or paste.

import { Fragment, Slice } from '@tiptap/pm/model'
import type { EditorProps, EditorView } from '@tiptap/pm/view'
import { toast } from 'sonner'
import { i18n } from '../../i18n/index.ts'
import { CONFIRMATION_MS } from '../../widgets/noticeTimes.ts'
import { useWikiStore } from '../../wiki/useWikiStore.ts'
import type { LatestProps } from '../editorProps.ts'
import { assignSelectionBlockIds, pageRefOf, selectedSlice } from './citeSelection.ts'
import {
  CLIPBOARD_REF_ATTR,
  CLIPBOARD_REF_MIME,
  isBookClipboardRef,
  readClipboardRef,
  serializeClipboardRef,
} from './clipboardRef.ts'
import { attachBookCitations, attachPageCitations, isCitable } from './pasteCitations.ts'

export function citationHandlers(latest: LatestProps): EditorProps {
  return {
    handleDOMEvents: {
      copy(view, event) {
        const { rel, citable = true } = latest.current
        return copyWithCitation(view, event, rel, useWikiStore.getState().root, citable)
      },
    },
    handlePaste: (view, event, slice) => pasteWithCitation(view, event, slice, latest.current.rel),
  }
}

export function copyWithCitation(
  view: EditorView,
  event: ClipboardEvent,
  rel: string,
  root: string | null,
  citable: boolean,
): boolean {
  const { clipboardData } = event
  if (!citable || !clipboardData || view.state.selection.empty) return false
  const positions = assignSelectionBlockIds(view, rel, root)
  if (positions.length === 0) return false

  const slice = selectedSlice(view.state)
  // Text that cites a block already says where it comes from.
  const payload = serializeClipboardRef(pageRefOf(view.state, rel, hasBlockCitation(slice) ? [] : positions))
  const { dom, text } = view.serializeForClipboard(slice)
  dom.firstElementChild?.setAttribute(CLIPBOARD_REF_ATTR, payload)
  clipboardData.clearData()
  clipboardData.setData('text/html', dom.innerHTML)
  clipboardData.setData('text/plain', text)
  clipboardData.setData(CLIPBOARD_REF_MIME, payload)
  event.preventDefault()
  return true
}

export function pasteWithCitation(view: EditorView, event: ClipboardEvent, slice: Slice, rel: string): boolean {
  const { schema, selection, tr } = view.state
  const ref = readClipboardRef(event.clipboardData)
  if (!ref || ref.blocks.length === 0 || slice.content.size === 0) return false
  // Code has no place for a citation.
  if (selection.$from.parent.type.spec.code) return false
  const isFromBook = isBookClipboardRef(ref)
  if (!isFromBook && ref.rel === rel) return false

  const pasted = slice.content.toJSON()
  // Rows are left to the editor, which joins them to the table at the caret.
  if (!isCitable(pasted)) return false
  const cited = isFromBook ? attachBookCitations(pasted, ref) : attachPageCitations(pasted, ref)
  tr.replaceSelection(new Slice(Fragment.fromJSON(schema, cited), slice.openStart, slice.openEnd))
  view.dispatch(tr.scrollIntoView())
  const notice = i18n.t(isFromBook ? 'editor:editor.pastedWithBookCitation' : 'editor:editor.pastedWithCitation')
  toast.success(notice, { duration: CONFIRMATION_MS })
  return true
}

function hasBlockCitation({ content }: Slice): boolean {
  let isFound = false
  content.descendants(({ type, attrs }) => {
    isFound ||= type.name === 'wikiLink' && Boolean(attrs.blockId)
  })
  return isFound
}
