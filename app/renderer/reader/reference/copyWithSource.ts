// Copies text out of a reader together with its source and position. Other programs see only the text.

import { toast } from 'sonner'
import {
  type BookClipboardRef,
  type BookRefBlock,
  bookRefBlocks,
  CLIPBOARD_REF_ATTR,
  CLIPBOARD_REF_MIME,
  type ClipboardRef,
  serializeClipboardRef,
} from '../../editor/cite/clipboardRef.ts'
import { i18n } from '../../i18n/index.ts'
import { escapeHtml } from '../../library/articles/plainText.ts'
import type { ReaderPosition } from '../../library/position.ts'
import { CONFIRMATION_MS } from '../../widgets/noticeTimes.ts'
import { quotedText } from '../selection/quotedText.ts'
import type { ReaderSelection } from '../types.ts'

const NOTICE = { duration: CONFIRMATION_MS }

/**
 * Copies a selection for the copy action, and tells the user the outcome. Resolves with whether the source was copied,
 * too. Never rejects.
 */
export async function copyWithSource(
  {
    selectedText,
    paragraphs,
    cfiRange,
  }: Pick<ReaderSelection, 'selectedText' | 'cfiRange'> & { paragraphs?: string | undefined },
  bookId: string | undefined,
): Promise<boolean> {
  if (!selectedText.trim()) return false
  if (bookId) {
    const html = clipboardRefHtml(bookRef(bookId, quotedText({ selectedText, paragraphs }), cfiRange || null))
    try {
      await navigator.clipboard.write([new ClipboardItem({ 'text/html': html, 'text/plain': selectedText })])
      toast.success(i18n.t('reader:copy.copiedWithSource'), NOTICE)
      return true
    } catch {
      // The clipboard takes no source: the text alone is copied below.
    }
  }
  try {
    await navigator.clipboard.writeText(selectedText)
    toast.success(i18n.t('reader:copy.copiedWithoutSource'), NOTICE)
  } catch {
    toast.error(i18n.t('reader:copy.failed'))
  }
  return false
}

/**
 * Copies a selection in a copy event. Returns whether it has filled the clipboard: the event's default must then be
 * prevented. `quoted` is the text with one line for each paragraph, when the selection has other lines.
 */
export function writeSelectionRef(
  clipboard: DataTransfer | null,
  selection: Selection | null,
  bookId: string | undefined,
  position: ReaderPosition | null,
  quoted?: string,
): boolean {
  if (!clipboard || !bookId || !selection || selection.rangeCount === 0 || selection.isCollapsed) return false
  const text = selection.toString()
  if (!text.trim()) return false
  const ref = bookRef(bookId, quoted || text, position)
  writeRefToClipboard(clipboard, ref, paragraphsHtml(ref.blocks), text)
  return true
}

/** Replaces the contents of the clipboard data. */
export function writeRefToClipboard(clipboard: DataTransfer, ref: ClipboardRef, html: string, text: string): void {
  const json = serializeClipboardRef(ref)
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  let carrier = body.firstElementChild
  if (!carrier || body.childElementCount > 1) {
    carrier = body.ownerDocument.createElement('div')
    carrier.append(...body.childNodes)
    body.append(carrier)
  }
  carrier.setAttribute(CLIPBOARD_REF_ATTR, json)
  clipboard.clearData()
  clipboard.setData('text/html', body.innerHTML)
  clipboard.setData('text/plain', text)
  clipboard.setData(CLIPBOARD_REF_MIME, json)
}

export function clipboardRefHtml(ref: BookClipboardRef): string {
  return `<div ${CLIPBOARD_REF_ATTR}="${escapeHtml(serializeClipboardRef(ref))}">${paragraphsHtml(ref.blocks)}</div>`
}

function bookRef(bookId: string, text: string, position: ReaderPosition | null): BookClipboardRef {
  return { v: 1, kind: 'book', bookId, blocks: bookRefBlocks(text, position) }
}

function paragraphsHtml(blocks: readonly BookRefBlock[]): string {
  return blocks.map(({ text }) => `<p>${escapeHtml(text)}</p>`).join('')
}
