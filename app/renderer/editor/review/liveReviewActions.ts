// Keeping and undoing during a live review. Keeping stores a new snapshot and leaves the document alone. Undoing is
// an edit like any other: the autosave writes it, and the user can take it back.

import type { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { type LiveReviewChange, liveReviewChanges } from '../../wiki/review/assistantChanges.ts'
import { citableBlocksIn, nodeWithCarriedIds } from '../../wiki/review/carryBlockIds.ts'
import { keepCaret, replaceNode } from '../replaceChanges.ts'
import { blockStarts, getLiveReview, type LiveReview, setActiveReviewChange } from './liveReview.ts'

export interface LiveReviewActions {
  accept(changeId: string): void
  revert(changeId: string): void
  /** The user's own edits stay. */
  revertAll(): void
  /** Highlights the change, or ends its highlight. */
  activate(changeId: string): void
}

/** Each action looks its change up afresh: a key may have moved the blocks since the card was drawn. */
export function liveReviewActions(editor: Editor, live: Pick<LiveReview, 'onAccept'>): LiveReviewActions {
  const state = () => getLiveReview(editor.state)
  return {
    accept(changeId) {
      const { config, stored } = state()
      const change = stored.find(({ id }) => id === changeId)
      if (!config || !change) return
      const { snapIndex, oldNode, newNode } = change
      const snapshot = config.snapshot.toSpliced(snapIndex, oldNode ? 1 : 0, ...(newNode ? [newNode] : []))
      live.onAccept(snapshot, liveReviewChanges(snapshot, config.base).length === 0)
    },
    revert: (changeId) => revertChanges(editor, ({ id }) => id === changeId),
    revertAll: () => revertChanges(editor, () => true),
    activate: (changeId) => setActiveReviewChange(editor, state().active === changeId ? null : changeId),
  }
}

/** Only the changed blocks are replaced, so the others keep their ids, the caret and their running modules. */
function revertChanges(editor: Editor, isChosen: (change: LiveReviewChange) => boolean): void {
  const { config, changes } = getLiveReview(editor.state)
  const { tr, doc, schema, selection } = editor.state
  const starts = blockStarts(doc)
  const knownIds = new Set(config?.snapshot.flatMap(citableBlocksIn).map(({ attrs }) => attrs?.blockId))
  for (const { oldNode, newNode, curIndex } of changes.filter(isChosen).toReversed()) {
    const restored = oldNode && newNode ? nodeWithCarriedIds(oldNode, newNode, (id) => knownIds.has(id)) : oldNode
    const from = starts[curIndex] ?? doc.content.size
    if (restored && newNode) replaceNode(tr, doc.child(curIndex), schema.nodeFromJSON(restored), from, null)
    else if (restored) tr.insert(from, schema.nodeFromJSON(restored))
    else tr.delete(from, from + doc.child(curIndex).nodeSize)
  }
  keepCaret(tr, selection)
  if (!tr.docChanged) return
  editor.view.dispatch(closeHistory(tr))
  // Otherwise, words typed right afterwards would be undone together with the rejection.
  editor.view.dispatch(closeHistory(editor.state.tr))
}
