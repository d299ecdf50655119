// The words by which the archive shows a briefing.

import { digestPlainText } from '@quillmere/core/tools/briefing/digestOutline.ts'

const NO_PARAGRAPH = /^(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|>|---)/
const MARKDOWN_LINK = /\[([^[\]]*)\]\([^)]*\)/g
/** With the blanks before them, which would be left standing before the full stop. */
const CLOSING_CITATIONS = /(?: ?\[\[(?:feed|book):[^\]]*\]\])+(?=[.,;:!?。，；：！？])/gi

/** The first paragraph as plain text; empty when there are only headings, lists and quotations. */
export function digestLead(body: string): string {
  const blocks = body.split(/\n\s*\n/).map((block) => block.trim())
  const paragraph = blocks.find((block) => block !== '' && !NO_PARAGRAPH.test(block)) ?? ''
  return digestPlainText(paragraph.replace(CLOSING_CITATIONS, '').replace(MARKDOWN_LINK, '$1'))
}
