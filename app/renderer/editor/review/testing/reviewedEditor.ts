// A page in an editor while the assistant's changes to it are reviewed, with what a page view does around it: it saves,
// stores the snapshot, and opens the page anew.

import type { Editor } from '@tiptap/core'
import { EditorState, TextSelection } from '@tiptap/pm/state'
import { wordsOfNode } from '../../../wiki/review/blockPartners.ts'
import type { Random } from '../../../wiki/review/testing/randomEdits.ts'
import { docToJson } from '../../docToJson.ts'
import { blockStarts, getLiveReview, setLiveReviewConfig } from '../liveReview.ts'
import { liveReviewActions } from '../liveReviewActions.ts'
import { blocksToPageText, pageTextToBlocks, rebaseReviewSnapshot } from '../pageTextBlocks.ts'
import { countWords, countWordsIn, randomLine, type WordCounts } from './tenWordPages.ts'

interface ReviewedEditor {
  /** What was done so far, for the message of a failed test. */
  log: string[]
  actAtRandom(random: Random): void
  /** Returns the words that would be gone if everything were rejected now. */
  lostWords(): string[]
}

export function reviewedEditor(editor: Editor, rel: string, firstSnapshot: string, text: string): ReviewedEditor {
  const page = { snapshot: firstSnapshot, text }
  const log: string[] = []
  /**
   * The least number of times that each word must be there: what the user wrote, typed and kept, but not what the user
   * deleted.
   */
  let needed = countWordsIn(pageTextToBlocks(firstSnapshot, rel))
  const need = (counts: WordCounts, sign = 1) => {
    for (const [word, count] of counts) needed.set(word, Math.max(0, (needed.get(word) ?? 0) + sign * count))
  }
  const review = () => getLiveReview(editor.state)
  const blocks = () => docToJson(editor.state.doc).content ?? []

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

  function actAtRandom(random: Random): void {
    const { doc, tr } = editor.state
    const { changes } = review()
    const change = changes.length > 0 ? random.pick(changes) : undefined
    const block = random.below(doc.childCount)
    const start = blockStarts(doc)[block] ?? 0
    const places: number[] = []
    doc.descendants((node, position) => {
      for (const { index } of node.isTextblock ? textOf(node).matchAll(/(?= )|$/g) : [])
        places.push(position + 1 + index)
    })
    const place = random.pick(places)
    const { parent, parentOffset } = doc.resolve(place)
    const [before, after] = [textOf(parent).slice(0, parentOffset), textOf(parent).slice(parentOffset)]
    const line = randomLine(random)

    /** Typing words that the assistant has removed puts them back, and then they are there only once. */
    function putsBack(words: string): boolean {
      const removed = changes.flatMap(({ oldNode, newNode }) => {
        const [old, now] = [countWordsIn(oldNode ? [oldNode] : []), countWordsIn(newNode ? [newNode] : [])]
        return [...old.keys()].filter((word) => (old.get(word) ?? 0) > (now.get(word) ?? 0))
      })
      const isRemovedBlock = changes.some(({ oldNode, newNode }) =>
        [oldNode, newNode].some((node) => node && wordsOfNode(node) === words.trim()),
      )
      return isRemovedBlock || removed.some((word) => words.includes(word))
    }

    const possible = {
      type() {
        if (putsBack(line)) return
        need(countWords(line))
        editor.view.dispatch(tr.insertText(` ${line}`, place))
      },
      split() {
        if (putsBack(before) || putsBack(after)) return
        editor.view.dispatch(tr.setSelection(TextSelection.create(doc, place)))
        editor.commands.enter()
      },
      write() {
        if (putsBack(line)) return
        need(countWords(line))
        editor.view.dispatch(tr.insert(start, editor.schema.node('paragraph', null, editor.schema.text(line))))
      },
      deleteWord() {
        const word = /^ \w+/.exec(after)?.[0] ?? ''
        need(countWords(word), -1)
        if (word) editor.view.dispatch(tr.delete(place, place + word.length))
        // The deletion is saved at once: a word that is typed again before that would never have been gone.
        save()
      },
      deleteBlock() {
        need(countWordsIn([doc.child(block).toJSON()]), -1)
        editor.view.dispatch(tr.delete(start, start + doc.child(block).nodeSize))
        save()
      },
      keep() {
        if (!change) return
        need(countWordsIn(change.newNode ? [change.newNode] : []))
        need(countWordsIn(change.oldNode ? [change.oldNode] : []), -1)
        actions.accept(change.id)
      },
      revert() {
        // Nobody can tell afterwards which of two equal blocks has gone.
        const isOnly =
          blocks().filter((node) => change?.newNode && wordsOfNode(node) === wordsOfNode(change.newNode)).length < 2
        if (change && isOnly) actions.revert(change.id)
        save()
      },
      keepAll() {
        save()
        show({ snapshot: page.text })
        needed = countWordsIn(blocks())
      },
      rejectAll() {
        actions.revertAll()
        save()
      },
      save,
      reopen() {
        save()
        open()
      },
    }
    const often = ['type', 'type', 'type', 'split', 'revert', 'save'] as const
    const action = random.pick([...often, ...(Object.keys(possible) as Array<keyof typeof possible>)])
    log.push(
      `${action} ${{ type: line, write: line, keep: change?.kind, revert: change?.kind }[action as string] ?? ''} at ${place}`,
    )
    possible[action]()
  }

  open()
  return {
    log,
    actAtRandom,
    lostWords() {
      const left = countWordsIn(review().merged)
      return [...needed].flatMap(([word, count]) => ((left.get(word) ?? 0) < count ? word : []))
    },
  }
}

/** The text is as long as the node's content, so that an index in it is also an offset in the node. */
function textOf(textblock: EditorState['doc']): string {
  return textblock.textBetween(0, textblock.content.size, '\n', '\n')
}
