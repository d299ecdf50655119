// How the transcript arranges a chat's blocks, and what it says of a tool call.

import type { PageChange } from '@quillmere/core/agent/protocol.ts'
import { type BlockOf, type ChatBlock, pageChangesOf } from '../chatBlocks.ts'

export interface Turn {
  /** A chat that was compacted may begin without one. */
  user?: BlockOf<'user'>
  blocks: ChatBlock[]
}

const TARGET_ARGUMENTS = ['title', 'path', 'pattern', 'query', 'command', 'topic']
const TARGET_MAX = 60
const IN_ATTACHMENT_FOLDER = /(?:^|[\\/])agent[\\/]attachments[\\/][^\\/]+[\\/](.+)$/

export function groupByTurn(blocks: readonly ChatBlock[]): Turn[] {
  const turns: Turn[] = []
  for (const block of blocks) {
    if (block.kind === 'user') turns.push({ user: block, blocks: [] })
    else if (turns.length === 0) turns.push({ blocks: [block] })
    else turns.at(-1)?.blocks.push(block)
  }
  return turns
}

/** One for each page: its last change, in the place of its first. */
export function changedPages(blocks: readonly ChatBlock[]): PageChange[] {
  return [...new Map(pageChangesOf(blocks).map((change) => [change.path, change])).values()]
}

export function thoughtsOf(blocks: readonly ChatBlock[]): string {
  return blocks.flatMap((block) => (block.kind === 'thinking' && block.text.trim()) || []).join('\n\n')
}

/** What a call is about, or nothing. */
export function toolTarget(args: Record<string, unknown>): string {
  const values = TARGET_ARGUMENTS.map((name) => args[name])
  const target = values.map((value) => (typeof value === 'string' ? value.trim() : '')).find(Boolean) ?? ''
  // The model reads the text that was taken out of a PDF or an EPUB; the user knows the file that was attached.
  const attached = IN_ATTACHMENT_FOLDER.exec(target)?.[1]
  if (attached) return attached.replace(/(\.(?:pdf|epub))\.txt$/i, '$1')
  const [firstLine = ''] = target.split(/\r?\n/)
  return [...firstLine].slice(0, TARGET_MAX).join('')
}
