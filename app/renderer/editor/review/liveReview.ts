// Reviews the assistant's changes inside the page editor while the user goes on typing.

import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import {
  type Blocks,
  type LiveReviewChange,
  liveReviewChanges,
  pendingLiveChanges,
} from '../../wiki/review/assistantChanges.ts'
import { docToJson } from '../docToJson.ts'
import { inlineReviewDecorations, removedBlockWidget } from './reviewDecorations.ts'

export interface LiveReviewConfig {
  /** The page as it is stored. */
  base: Blocks
  snapshot: Blocks
}

/** What a page view tells its editor while there are changes to review. */
export interface LiveReview extends LiveReviewConfig {
  /** A stored operation of the review is running. */
  busy: boolean
  /** Stores `blocks` as the new snapshot; `done` when nothing is left to review. */
  onAccept(blocks: Blocks, done: boolean): void
  /** Saves what the user has typed. */
  save(): Promise<unknown>
  onAcceptAll?: (() => void) | undefined
  /** Hides the notes. */
  onCollapse?: (() => void) | undefined
}

export interface LiveReviewState {
  config: LiveReviewConfig | null
  /** The id of the highlighted change. */
  active: string | null
  /** The changes that the stored page has. */
  stored: readonly LiveReviewChange[]
  /** Those of them that the user's edits have left to review, in their present places. */
  changes: readonly LiveReviewChange[]
  deco: DecorationSet
}

type Update = Partial<Pick<LiveReviewState, 'config' | 'active'>>

const IDLE: LiveReviewState = {
  config: null,
  active: null,
  stored: [],
  changes: [],
  deco: DecorationSet.empty,
}

const liveReviewKey = new PluginKey<LiveReviewState>('reviewLive')

export const reviewLive = Extension.create({
  name: 'reviewLive',
  addProseMirrorPlugins: () => [
    new Plugin({
      key: liveReviewKey,
      state: { init: () => IDLE, apply: nextState },
      props: { decorations: (state) => getLiveReview(state).deco },
    }),
  ],
})

export function getLiveReview(state: EditorState): LiveReviewState {
  return liveReviewKey.getState(state) ?? IDLE
}

export function setLiveReviewConfig(editor: Editor, config: LiveReviewConfig | null): void {
  if (config || getLiveReview(editor.state).config) update(editor, { config })
}

export function setActiveReviewChange(editor: Editor, active: string | null): void {
  update(editor, { active })
}

/** Returns where each top-level block starts, and last the end of the document. */
export function blockStarts(doc: Node): number[] {
  let start = 0
  return [0, ...doc.children.map(({ nodeSize }) => (start += nodeSize))]
}

function update(editor: Editor, changed: Update): void {
  if (editor.isDestroyed) return
  editor.view.dispatch(editor.state.tr.setMeta(liveReviewKey, changed).setMeta('addToHistory', false))
}

function nextState(tr: Transaction, previous: LiveReviewState): LiveReviewState {
  const changed: Update | undefined = tr.getMeta(liveReviewKey)
  if (!changed && !tr.docChanged) return previous
  const { config, active } = { ...previous, ...changed }
  if (!config) return IDLE

  const stored = config === previous.config ? previous.stored : liveReviewChanges(config.snapshot, config.base)
  const changes = pendingLiveChanges(stored, config.base, docToJson(tr.doc).content ?? [])
  let hasLostMark = false
  const mapped = previous.deco.map(tr.mapping, tr.doc, { onRemove: () => (hasLostMark = true) })
  const isUpToDate = !hasLostMark && active === previous.active && areSameChanges(changes, previous.changes)
  return { config, active, stored, changes, deco: isUpToDate ? mapped : decorate(tr.doc, changes, active) }
}

/** Most keys leave the changes the same. Then the words of each change need not be compared again. */
function areSameChanges(a: readonly LiveReviewChange[], b: readonly LiveReviewChange[]): boolean {
  const isSame = ({ id, curIndex, newNode }: LiveReviewChange, index: number) =>
    id === b[index]?.id && curIndex === b[index].curIndex && newNode === b[index].newNode
  return a.length === b.length && a.every(isSame)
}

function decorate(doc: Node, changes: readonly LiveReviewChange[], active: string | null): DecorationSet {
  const { schema } = doc.type
  const starts = blockStarts(doc)
  const decorations = changes.flatMap(({ id, kind, curIndex, oldNode }) => {
    const suffix = id === active ? ' review-active' : ''
    const pos = starts[curIndex] ?? doc.content.size
    if (kind === 'removed' && oldNode) return [removedBlockWidget(pos, oldNode, schema, id, suffix)]
    const node = doc.child(curIndex)
    const attrs = { 'data-review-id': id, ...(kind === 'added' && { class: `review-ins-block${suffix}` }) }
    return [
      Decoration.node(pos, pos + node.nodeSize, attrs),
      ...inlineReviewDecorations(node, pos, schema, oldNode ?? null, id, suffix),
    ]
  })
  return DecorationSet.create(doc, decorations)
}
