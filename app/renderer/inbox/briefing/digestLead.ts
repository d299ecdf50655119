// The first words of a briefing, which the archive shows.

import { digestPlainText } from '@quillmere/core/tools/briefing/digestOutline.ts'

const NO_PARAGRAPH = /^(?:#{1,6}\s|[-*+]\s|\d+[.)]\s|>|---)/
const MARKDOWN_LINK = /\[([^[\]]*)\]\([^)]*\)/g
/** Citations before a punctuation mark, with the blank before them, which would otherwise stay before the mark. */
const CLOSING_CITATIONS = /(?: ?\[\[(?:feed|book):[^\]]*\]\])+(?=[.,;:!?。，；：！？])/gi

/** Returns the first paragraph as plain text; empty when there are only headings, lists and quotations. */
export function digestLead(body: string): string {
  const blocks = body.split(/\n\s*\n/).map((block) => block.trim())
  const paragraph = blocks.find((block) => block !== '' && !NO_PARAGRAPH.test(block)) ?? ''
  return digestPlainText(paragraph.replace(CLOSING_CITATIONS, '').replace(MARKDOWN_LINK, '$1'))
}
