// Merges the two versions of a page that arise when somebody else writes it while the user types. The other's page
// stands, with what the user has typed: whole words, where they were typed. Where both changed words that touch, the
// user's stand. Nobody needs to be asked, since the history holds the other's version.

import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { Fragment } from '@tiptap/pm/model'
import { wikiEditorSchema } from '../format/extensions.ts'
import { pageHead } from '../format/frontmatter.ts'
import { checkTopicDocSchema, toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { blockPartners, type Partners, wordsOfNode } from './blockPartners.ts'
import { textOf } from './blockTexts.ts'
import { blocksToPageText, isNativePage, pageTextToBlocks } from './pageTextBlocks.ts'
import { DIFF_MAX_CELLS, diffRuns } from './sequenceDiff.ts'
import { wordTokens } from './wordTokens.ts'

type Nodes = readonly EditorNode[]

/**
 * The user made `typed` out of `base`, somebody else `rewritten`. Returns null when the user has to choose: both changed
 * the header, or a text cannot be read.
 */
export function mergeRewrittenText(base: string, typed: string, rewritten: string, rel: string): string | null {
  const headerOf = (text: string) =>
    isNativePage(text, rel) ? JSON.stringify({ ...toNativeTopicDoc(text), doc: null }) : pageHead(text)
  const blocksOf = (text: string) => pageTextToBlocks(text, rel)
  try {
    const [header, typedHeader, newHeader] = [headerOf(base), headerOf(typed), headerOf(rewritten)]
    if (header !== typedHeader && header !== newHeader) return null
    const content = mergeBlocks(blocksOf(base), blocksOf(typed), blocksOf(rewritten))
    checkTopicDocSchema({ type: 'doc', content })
    // With the user's text as the frame, a blank that was just typed stays in the source view.
    return blocksToPageText(content, header === newHeader ? typed : rewritten, rel)
  } catch {
    return null
  }
}

function mergeBlocks(base: Nodes, ours: Nodes, theirs: Nodes): EditorNode[] {
  const [places, newPlaces] = [partnersIn(base, ours), partnersIn(base, theirs)]
  // One slot for what stands above the other writer's blocks, and one for each of these with what stands below it.
  const slots = [[], ...theirs.map((block) => [block])]
  const undone = new Set<number>()
  for (const [index, newPlace] of newPlaces.entries()) {
    const [old, typed, rewritten] = [base[index], ours[places[index] ?? -1], theirs[newPlace ?? -1]]
    if (newPlace === undefined || !old || !rewritten) continue
    const merged = typed && mergeNode(old, typed, rewritten)
    if (merged) slots[newPlace + 1] = [merged]
    else if (isSame(old, rewritten)) slots[newPlace + 1] = []
    const isUndone = merged && isSame(merged, typed) && ![old, typed].some((block) => isSame(block, rewritten))
    if (isUndone) undone.add(index)
  }
  /** Returns the nearest blocks above and below that have a partner, or the ends of the page. */
  function neighbours(index: number): [number, number] {
    const isThere = (place: number | undefined) => place !== undefined
    const below = newPlaces.slice(index).findIndex(isThere)
    return [newPlaces.slice(0, index).findLastIndex(isThere), below < 0 ? base.length : index + below]
  }
  /** A block without a partner stands between the nearest that have one, in proportion: a translation keeps the order. */
  function placeOf(index: number): number {
    const [above, below] = neighbours(index)
    const [first, last] = [newPlaces[above] ?? -1, newPlaces[below] ?? theirs.length]
    return first + Math.floor(((index - above) * (last - first - 1)) / (below - above - 1))
  }
  const origins = new Map(places.map((place, index) => [place, index]))
  let slot = slots[0]
  for (const [place, block] of ours.entries()) {
    const index = origins.get(place) ?? -1
    const old = base[index]
    if (old) slot = slots[(newPlaces[index] ?? placeOf(index)) + 1]
    // A paragraph that the user's has replaced may have been joined from several, which then stay as well.
    const isPartOfUndone = () => neighbours(index).some((neighbour) => undone.has(neighbour))
    const isEdited = !old || textOf(old) !== textOf(block)
    if (newPlaces[index] === undefined && (isEdited || isPartOfUndone())) slot?.push(block)
  }
  return slots.flat()
}

function partnersIn(base: Nodes, now: Nodes): Partners {
  // A row keeps its columns, whatever their cells say.
  if (base.length === now.length && /^table(Cell|Header)$/.test(base[0]?.type ?? '')) return [...base.keys()]
  return blockPartners(base, now, { textOf, wordsOf: wordsOfNode })
}

function mergeNode(base: EditorNode, ours: EditorNode, theirs: EditorNode): EditorNode {
  if (isSame(base, theirs)) return ours
  if (isSame(base, ours)) return theirs
  if (kindOf(ours) !== kindOf(theirs)) return ours
  const shape = ours.type === base.type ? theirs : ours
  const attrs = Object.keys(shape.attrs ?? {}).map((name) => {
    return [name, mergeValue(base.attrs?.[name], ours.attrs?.[name], theirs.attrs?.[name])]
  })
  const merge = wikiEditorSchema().nodes[shape.type]?.inlineContent ? mergeWords : mergeBlocks
  const content = merge(base.content ?? [], ours.content ?? [], theirs.content ?? [])
  // A list of which each side has removed a part may have nothing left.
  if (shape.content && content.length === 0) return ours
  return { ...shape, ...(shape.attrs && { attrs: Object.fromEntries(attrs) }), ...(content.length > 0 && { content }) }
}

/** A block can become another of its kind while somebody writes in it, since both hold the same. */
function kindOf({ type }: EditorNode): string {
  return { heading: 'paragraph', orderedList: 'bulletList' }[type] ?? type
}

function mergeValue(base: unknown, ours: unknown, theirs: unknown): unknown {
  if (isSame(base, ours)) return theirs
  if (typeof base !== 'string' || typeof ours !== 'string' || typeof theirs !== 'string') return ours
  return mergeTokens(wordTokens(base), wordTokens(ours), wordTokens(theirs)).join('')
}

function mergeWords(base: Nodes, ours: Nodes, theirs: Nodes): EditorNode[] {
  const tokensOf = (nodes: Nodes) =>
    nodes
      .flatMap((node) => (node.text ? wordTokens(node.text).map((text) => ({ ...node, text })) : [node]))
      .map((node) => JSON.stringify(node))
  const merged = mergeTokens(tokensOf(base), tokensOf(ours), tokensOf(theirs))
  // The fragment joins the words to texts again.
  return Fragment.fromArray(merged.map((token) => wikiEditorSchema().nodeFromJSON(JSON.parse(token)))).toJSON() ?? []
}

/** Returns `ours` where changes of both sides have fewer than two tokens between them. */
function mergeTokens(base: string[], ours: string[], theirs: string[]): string[] {
  if (base.length * Math.max(ours.length, theirs.length) > DIFF_MAX_CELLS) return ours
  const [typed, rewritten] = [diffRuns(base, ours), diffRuns(base, theirs)]
  if (typed.some((run) => rewritten.some(({ from, to }) => from < run.to + 2 && run.from < to + 2))) return ours
  const merged = [...base]
  const changes = [...typed.map((run) => ({ run, now: ours })), ...rewritten.map((run) => ({ run, now: theirs }))]
  for (const { run, now } of changes.sort((a, b) => b.run.from - a.run.from)) {
    merged.splice(run.from, run.to - run.from, ...now.slice(run.bFrom, run.bTo))
  }
  return merged
}

function isSame(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b)
}
