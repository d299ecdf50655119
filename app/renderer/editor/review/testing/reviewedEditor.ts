// A page in an editor while the assistant's changes to it are reviewed, with what a page view does around it: it saves,
// stores the snapshot, and opens the page anew. At every step it holds the laws of a review.

import type { Random } from '@quillmere/core/testing/seededRandom.ts'
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import type { Editor } from '@tiptap/core'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { expect } from 'vitest'
import { withoutChanges } from '../../../wiki/review/assistantChanges.ts'
import { wordsOfNode } from '../../../wiki/review/blockPartners.ts'
import { blocksToPageText, pageTextToBlocks, rebaseReviewSnapshot } from '../../../wiki/review/pageTextBlocks.ts'
import {
  countWords,
  countWordsIn,
  randomBlock,
  randomLine,
  type WordCounts,
} from '../../../wiki/review/testing/tenWordPages.ts'
import { docToJson } from '../../docToJson.ts'
import { blockStarts, getLiveReview, setLiveReviewConfig } from '../liveReview.ts'
import { liveReviewActions } from '../liveReviewActions.ts'

export function reviewedEditor(editor: Editor, rel: string, snapshot: string, text: string) {
  const page = { snapshot, text }
  const log = [`snapshot: ${told(pageTextToBlocks(snapshot, rel))}`, `page: ${told(pageTextToBlocks(text, rel))}`]
  /** How often each word must be there at least: what the user has typed, and has not deleted since. */
  const typed: WordCounts = new Map()
  const changes = () => getLiveReview(editor.state).changes
  const blocks = () => docToJson(editor.state.doc).content ?? []
  const rejected = (some = changes()) => withoutChanges(blocks(), some)

  function show(changed: Partial<typeof page> = {}): void {
    Object.assign(page, changed)
    const [base, snapshot] = [pageTextToBlocks(page.text, rel), pageTextToBlocks(page.snapshot, rel)]
    setLiveReviewConfig(editor, { base, snapshot })
  }

  function open(): void {
    const doc = editor.schema.nodeFromJSON({ type: 'doc', content: pageTextToBlocks(page.text, rel) })
    editor.view.updateState(EditorState.create({ doc, plugins: editor.state.plugins }))
    show()
  }

  function save(): void {
    const saved = blocksToPageText(blocks(), page.text, rel)
    if (saved !== page.text) show({ text: saved, snapshot: rebaseReviewSnapshot(page.snapshot, page.text, saved, rel) })
  }

  const actions = liveReviewActions(editor, {
    onAccept: (kept, done) => show({ snapshot: done ? page.text : blocksToPageText(kept, page.text, rel) }),
  })

  function expectTypedWords(): void {
    const left = countWordsIn(rejected())
    const lost = [...typed].flatMap(([word, count]) => ((left.get(word) ?? 0) < count ? word : []))
    expect(lost, `rejecting all would lose typed words\n${log.join('\n')}`).toEqual([])
  }

  /** An action on one card decides about no other: "Reject all" would still make the same of them. */
  function decide(action: () => void, expected = rejected()): void {
    const isSaved = told(blocks()) === told(pageTextToBlocks(page.text, rel))
    action()
    // Among equal blocks, edits that were not saved before the click can be taken for others.
    if (isSaved) expect(told(rejected()), log.join('\n')).toBe(told(expected))
  }

  function rejectAndSave(reject: () => void): void {
    reject()
    save()
  }

  function noteTyped(words: WordCounts, sign = 1): void {
    for (const [word, count] of words) typed.set(word, Math.max(0, (typed.get(word) ?? 0) + sign * count))
  }

  /** Runs an edit that can only take typed words away. */
  function remove(edit: () => void): void {
    const before = countWordsIn(blocks())
    edit()
    const after = countWordsIn(blocks())
    noteTyped(new Map([...before].map(([word, count]) => [word, Math.max(0, count - (after.get(word) ?? 0))])), -1)
  }

  function actAtRandom(random: Random): void {
    const { doc, tr, schema } = editor.state
    const index = random.below(doc.childCount)
    const start = blockStarts(doc)[index] ?? 0
    const places: number[] = []
    doc.descendants((node, position) => {
      const words = node.isTextblock ? node.textBetween(0, node.content.size, '\n', '\n') : ''
      if (node.isTextblock) for (const { index } of words.matchAll(/(?= )|$/g)) places.push(position + 1 + index)
    })
    const place = random.pick(places)
    const line = randomLine(random)
    const change = changes().length > 0 ? random.pick(changes()) : undefined
    const others = changes().filter((other) => other !== change)

    const possible = {
      type() {
        noteTyped(countWords(line))
        editor.view.dispatch(tr.insertText(` ${line}`, place))
      },
      split() {
        editor.view.dispatch(tr.setSelection(TextSelection.create(doc, place)))
        editor.commands.enter()
      },
      paste() {
        const [pasted] = pageTextToBlocks(`${randomBlock(random).lines[0]}\n`, rel)
        const copy = random.pick([doc.child(index), schema.nodeFromJSON(pasted)])
        noteTyped(countWordsIn([copy.toJSON()]))
        editor.view.dispatch(tr.insert(start, copy))
        // Until then, nobody can tell which of two equal blocks is the user's.
        save()
      },
      deleteWord() {
        const { parent, parentOffset } = doc.resolve(place)
        const word = /^ \w+/.exec(parent.textBetween(parentOffset, parent.content.size, '\n', '\n'))?.[0] ?? ''
        remove(() => word && editor.view.dispatch(tr.delete(place, place + word.length)))
      },
      deleteBlock() {
        remove(() => editor.view.dispatch(tr.delete(start, start + doc.child(index).nodeSize)))
      },
      undo() {
        remove(() => editor.commands.undo())
      },
      keep() {
        if (change) decide(() => actions.accept(change.id), rejected(others))
      },
      revert() {
        if (change) decide(() => rejectAndSave(() => actions.revert(change.id)))
      },
      keepAll() {
        save()
        show({ snapshot: page.text })
      },
      rejectAll() {
        decide(() => rejectAndSave(actions.revertAll))
      },
      save,
      reopen() {
        save()
        open()
      },
    }
    const often = ['type', 'type', 'save', 'save', 'keep', 'revert', 'revert'] as const
    const action = random.pick([...often, ...(Object.keys(possible) as Array<keyof typeof possible>)])
    const card = change ? `${change.kind} ${told([change.oldNode ?? [], change.newNode ?? []].flat())}` : ''
    log.push(`${action} ${{ type: `${line} at ${place}`, keep: card, revert: card }[action as string] ?? index}`)
    possible[action]()
    expectTypedWords()
  }

  open()
  return { actAtRandom, actions, blocks, changes, save, log, page }
}

/** Returns the blocks in a few words. Empty lines are nobody's change. */
export function told(blocks: readonly EditorNode[]): string {
  return blocks.flatMap((block) => (wordsOfNode(block).trim() ? `${block.type} ${wordsOfNode(block)}` : [])).join(' | ')
}
