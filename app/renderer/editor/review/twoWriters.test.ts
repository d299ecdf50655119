/*
 * Plays a user and an assistant who both write in one page, at random but repeatable from a seed.
 * Each round writes out a page and an edited copy of it, the assistant's, and opens the copy in a
 * live editor with the first page as its snapshot. Random typing, saving and decisions on the
 * changes then follow, and the words typed by the user are checked after each step.
 */
import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { WIKI_EDITOR_EXTENSIONS } from '../../wiki/format/extensions.ts'
import { type Random, seededRandom, seedsWith } from '../../wiki/review/testing/randomEdits.ts'
import { reviewLive } from './liveReview.ts'
import { reviewedEditor } from './testing/reviewedEditor.ts'
import { editedBlock, PAGE_KINDS, type PageBlock, randomBlock } from './testing/tenWordPages.ts'

const pageOf = (random: Random, most: number) =>
  Array.from({ length: 1 + random.below(most) }, () => randomBlock(random))

for (const { name, rel, write } of PAGE_KINDS) {
  test.each(seedsWith(33, 100, 134))(
    `${name} has all words of the user once everything is rejected, seed %i`,
    (seed) => {
      const random = seededRandom(seed)
      // One editor serves all rounds of a seed. `reviewedEditor` gives it a new state each time,
      // so no undo history reaches from one round into the next.
      const editor = new Editor({ extensions: [...WIKI_EDITOR_EXTENSIONS, reviewLive] })
      onTestFinished(() => editor.destroy())
      for (let round = 0; round < 40; round++) {
        const blocks = pageOf(random, 4)
        // A block stays, is edited, gets a new block or a heading above it, is replaced, or goes.
        // Four blocks can thus become anything from none to eight.
        const changed = blocks.flatMap((block): PageBlock[] =>
          random.pick([
            [block],
            [editedBlock(random, block)],
            [randomBlock(random), editedBlock(random, block)],
            [{ form: '## ', lines: editedBlock(random, block).lines.slice(0, 1) }, block],
            [randomBlock(random)],
            [],
          ]),
        )
        const [snapshot, text] = [write(blocks), write(changed)]
        const page = reviewedEditor(editor, rel, snapshot, text)
        for (let step = 0; step < 8; step++) {
          page.actAtRandom(random)
          expect(page.lostWords(), `${snapshot}--- assistant\n${text}--- user\n${page.log.join('\n')}`).toEqual([])
        }
      }
    },
  )
}
