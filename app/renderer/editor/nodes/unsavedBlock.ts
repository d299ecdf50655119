// A paragraph can be cited before it is saved: until then it is only in the editors that show its page.

import type { Node } from '@tiptap/pm/model'
import { openEditorsOf } from '../cite/openEditors.ts'
import { findBlock } from '../locateBlock.ts'
import { forgetCachedPageText } from './pageTextCache.ts'

/**
 * Finds the block in the page's open editors. Call this when the page's cached text lacks it: that text is then read
 * again the next time.
 */
export function findUnsavedBlock(rel: string, blockId: string): Node | null {
  for (const { state } of openEditorsOf(rel)) {
    const position = findBlock(state.doc, blockId)
    if (position === null) continue
    forgetCachedPageText(rel)
    return state.doc.nodeAt(position)
  }
  return null
}
