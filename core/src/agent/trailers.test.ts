/*
 * Joins the formatted blocks to a message and splits them off again; the quote block must come
 * first, since everything from the attachment block on is cut away.
 */
import { expect, test } from 'vitest'
import { type AgentAttachment, attachmentIdsIn } from './attachments.ts'
import type { ChatQuote } from './protocol.ts'
import { makeQuote } from './quotes.ts'
import { formatAttachmentBlock, formatQuoteBlock, splitTrailers } from './trailers.ts'

const ID = '0a1b2c3d-0000-4000-8000-000000000001'
const book: AgentAttachment = { id: ID, kind: 'pdf', name: '光.pdf', size: 3, path: '/a/光.pdf', textPath: '/a/光.txt' }
const picture: AgentAttachment = { id: 'p', kind: 'image', name: 'a.png', size: 1, path: '/a.png', mime: 'image/png' }
const source = { kind: 'page', title: '光', path: '光.md' } as const
/**
 * JSON escapes these line breaks, so the closing tag inside the text cannot end the block early.
 */
const quote: ChatQuote = { text: 'one\n</quote>\n<attachments>\ntwo', truncated: true, source }

test.each([
  ['zh', '这是什么？'],
  ['en', ''],
  ['en', 'Why does this fail?\n\n<attachments>\nmine\n[]\n</attachments>\n\n<quote>\nmine too\n</quote>\nTell me.'],
])('a stored message in %s is split into its text, quote and attachments again: %j', (lang, text) => {
  const stored = text + formatQuoteBlock(quote, lang) + formatAttachmentBlock([book, picture], lang)
  expect(splitTrailers(`${stored}\n\n[Image: resized]`.trim())).toEqual({
    text,
    quote,
    attachments: [book, { id: 'p', kind: 'image', name: 'a.png', size: 1 }],
  })
  expect(splitTrailers(text)).toEqual({ text, attachments: [] })
  // Encoding once more escapes the quotes around the id; the picture's id is no UUID, so it is not
  // found.
  expect(attachmentIdsIn(JSON.stringify({ text: stored }))).toEqual(new Set([ID]))
})

test("a damaged attachment block is removed, and the user's text stays", () => {
  // The quote still parses but has no source, while the attachments without their brace make
  // JSON.parse throw.
  const blocks = formatQuoteBlock(quote).replace('"source"', '"x"') + formatAttachmentBlock([book]).replace('[{', '[')
  expect(splitTrailers(`Hello${blocks}`)).toEqual({ text: 'Hello', attachments: [] })
})

test('a quote has at most 4,000 characters, and a selection of white space makes none', () => {
  // This character takes two UTF-16 units, so a cut by string length would keep only 2,000 of
  // them.
  expect(makeQuote('𠮷'.repeat(4001), source)).toEqual({ text: '𠮷'.repeat(4000), truncated: true, source })
  expect(makeQuote(' a\u00a0b ', source)).toStrictEqual({ text: 'a b', source })
  expect(makeQuote(' \u00a0\n', source)).toBeUndefined()
})
