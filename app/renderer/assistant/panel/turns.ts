// Arranges a chat's blocks in turns for the transcript.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { type BlockOf, type ChatBlock, pageChangesOf } from '../chatBlocks.ts'

export interface Turn {
  /** The message that began the turn. It is missing in the first turn of a chat whose beginning was summarised. */
  user?: BlockOf<'user'>
  blocks: ChatBlock[]
}

export function groupByTurn(blocks: readonly ChatBlock[]): Turn[] {
  const turns: Turn[] = []
  for (const block of blocks) {
    if (block.kind === 'user') turns.push({ user: block, blocks: [] })
    else if (turns.length === 0) turns.push({ blocks: [block] })
    else turns.at(-1)?.blocks.push(block)
  }
  return turns
}

/** Returns the last change of each page, in the order in which the pages were first changed. */
export function changedPages(blocks: readonly ChatBlock[]): PageChange[] {
  return [...new Map(pageChangesOf(blocks).map((change) => [change.path, change])).values()]
}

export function thoughtsOf(blocks: readonly ChatBlock[]): string {
  return blocks.flatMap((block) => (block.kind === 'thinking' && block.text.trim()) || []).join('\n\n')
}
