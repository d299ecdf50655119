// A message's quote and attachments reach the model as blocks of text after the user's words, and are cut off again
// when a stored chat is shown. A block is four lines: the tag, a note for the model, JSON, the closing tag. Only a
// block that opens with our note is ours; any other was typed by the user, and stays.

import { type BothLanguages, normalizeUiLanguage } from '../language.ts'
import type { AgentAttachment } from './attachments.ts'
import type { ChatQuote } from './protocol.ts'

/** A picture reaches the model as a picture, so its row has no path. */
export type AttachmentRow = Omit<AgentAttachment, 'path' | 'mime'> & { path?: string }

// The blocks of stored chats are found by these two texts. If you change them, keep finding the old ones too.
const ATTACHMENTS_NOTE: BothLanguages = {
  zh: '用户这条消息附了这些文件（只在这次对话里用，不在 wiki 里）。图片已经直接给你看了；其他的用 read 读（PDF / EPUB 读 textPath，是转好的文字），长的用 offset/limit 分段读。',
  en: 'The user attached these files to this message (they are not in the wiki). Images are shown to you directly; read the others with read (path, or textPath for PDF/EPUB converted to text), using offset/limit for long files.',
}
/** This note stands after the one above, which must not change, since stored chats hold it. */
const REWRITTEN_TEXT_NOTE: BothLanguages = {
  zh: '文本文件带 textPath 的，读 textPath，不读 path：编码和过长的行已经转好。',
  en: ' For a text file with a textPath, read that instead of path: its encoding and its overlong lines have been converted.',
}
const QUOTE_OPENING: BothLanguages = {
  zh: '用户选中了下面这段，这句话针对的就是它。出处：',
  en: 'The user selected this passage and is asking about it; their message above is about this text. Source: ',
}

const QUOTE_SOURCES: Record<ChatQuote['source']['kind'], BothLanguages> = {
  page: {
    zh: 'path 可填进 browse_topics 的 read（title）或 edit_page',
    en: 'path can go into browse_topics read (title) or edit_page',
  },
  book: {
    zh: 'short_id 可填进 browse_topics 的 read（title）',
    en: 'short_id can go into browse_topics read (title)',
  },
  feed_item: {
    zh: 'short_id 可填进 check_feeds 的 read（item）',
    en: 'short_id can go into check_feeds read (item)',
  },
}
const QUOTE_ADVICE: BothLanguages = {
  zh: '。需要上下文就去读出处；要在页面里改写这段，先读那一页、找到对应的 Markdown 原文再改（选中的是排版后的文字，加粗、链接等符号对不上）。',
  en: '. Read the source for more context when needed. To rewrite it in a page, read that page first and find the matching markdown (the selection is rendered text, formatting marks may differ).',
}
const QUOTE_TRUNCATED: BothLanguages = {
  zh: '选中的内容更长，这里只带了前面一部分。',
  en: ' The selection was longer; only the first part is included.',
}

export function formatAttachmentBlock(attachments: readonly AgentAttachment[], lang?: string): string {
  if (attachments.length === 0) return ''
  const rows = attachments.map(({ id, kind, name, size, path, textPath }): AttachmentRow => {
    return { id, kind, name, size, path: kind === 'image' ? undefined : path, textPath }
  })
  const isRewritten = attachments.some(({ kind, textPath }) => kind === 'text' && textPath)
  const notes = [ATTACHMENTS_NOTE, ...(isRewritten ? [REWRITTEN_TEXT_NOTE] : [])]
  return block('attachments', notes.map((note) => note[normalizeUiLanguage(lang)]).join(''), rows)
}

export function formatQuoteBlock(quote: ChatQuote | undefined, lang?: string): string {
  if (!quote) return ''
  const { text, truncated, source } = quote
  const where = QUOTE_SOURCES[source.kind] ?? QUOTE_SOURCES.feed_item
  const sentences = [QUOTE_OPENING, where, QUOTE_ADVICE, ...(truncated ? [QUOTE_TRUNCATED] : [])]
  const note = sentences.map((sentence) => sentence[normalizeUiLanguage(lang)]).join('')
  return block('quote', note, { text, truncated: truncated || undefined, source })
}

/**
 * Removes the attachment block and what follows it: the runtime adds remarks there about pictures that it has resized.
 */
export function splitAttachmentBlock(text: string): { text: string; attachments: AttachmentRow[] } {
  const found = findBlock(text, 'attachments', ATTACHMENTS_NOTE)
  if (!found) return { text, attachments: [] }
  return { text: found.before.trimEnd(), attachments: Array.isArray(found.value) ? found.value.filter(Boolean) : [] }
}

export function splitQuoteBlock(text: string): { text: string; quote?: ChatQuote } {
  const found = findBlock(text, 'quote', QUOTE_OPENING)
  if (!found) return { text }
  const rest = (found.before + found.after).trimEnd()
  return isQuote(found.value) ? { text: rest, quote: found.value } : { text: rest }
}

/** Splits a stored message into the parts that the user sent. */
export function splitTrailers(stored: string): { text: string; quote?: ChatQuote; attachments: AttachmentRow[] } {
  const { text, attachments } = splitAttachmentBlock(stored)
  return { ...splitQuoteBlock(text), attachments }
}

function block(tag: string, note: string, value: unknown): string {
  return `\n\n<${tag}>\n${note}\n${JSON.stringify(value)}\n</${tag}>`
}

/** Finds the last block with this tag, since ours stands after any text that the user has pasted. */
function findBlock(text: string, tag: string, { zh, en }: BothLanguages) {
  const start = Math.max(...[zh, en].map((opening) => text.lastIndexOf(`<${tag}>\n${opening}`)))
  const closing = `\n</${tag}>`
  const end = start < 0 ? -1 : text.indexOf(closing, start)
  if (end < 0) return null
  const lastLine = text.slice(text.lastIndexOf('\n', end - 1) + 1, end)
  return { before: text.slice(0, start).trimEnd(), value: parsed(lastLine), after: text.slice(end + closing.length) }
}

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    // A damaged block is removed as well: it is not the user's text.
    return null
  }
}

function isQuote(value: unknown): value is ChatQuote {
  const quote = value as Partial<ChatQuote> | null
  return typeof quote?.text === 'string' && Boolean(quote.source)
}
