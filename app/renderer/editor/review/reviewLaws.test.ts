/*
 * Tries out reviews on random pages, for each kind of page and a set of seeds. Each round writes a
 * snapshot and a changed text, rejects everything and expects the snapshot's blocks back, then
 * starts the same review again and takes random steps through it. One editor serves all rounds of
 * a seed.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { WIKI_EDITOR_EXTENSIONS } from '../../wiki/format/extensions.ts'
import { pageTextToBlocks } from '../../wiki/review/pageTextBlocks.ts'
import { editedBlock, PAGE_KINDS, type PageBlock, randomBlock } from '../../wiki/review/testing/tenWordPages.ts'
import { reviewLive } from './liveReview.ts'
import { reviewedEditor, told } from './testing/reviewedEditor.ts'

for (const { name, rel, write } of PAGE_KINDS) {
  test.each(seedsWith(33, 100, 134))(`the laws of a review hold for ${name}, seed %i`, (seed) => {
    // Every choice draws from this one generator, so a failing seed repeats the same run. An added
    // or moved draw changes all the pages after it.
    const random = seededRandom(seed)
    const editor = new Editor({ extensions: [...WIKI_EDITOR_EXTENSIONS, reviewLive] })
    onTestFinished(() => editor.destroy())
    for (let round = 0; round < 40; round++) {
      const blocks = Array.from({ length: 1 + random.below(4) }, () => randomBlock(random))
      // A block is kept, edited, put after a new block or heading, replaced, or dropped by the
      // empty list.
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

      const rejecting = reviewedEditor(editor, rel, snapshot, text)
      rejecting.actions.revertAll()
      expect(told(rejecting.blocks()), text).toBe(told(pageTextToBlocks(snapshot, rel)))
      rejecting.save()
      // Once the rejected page is saved, nothing may be left to review.
      expect(rejecting.changes()).toEqual([])

      const page = reviewedEditor(editor, rel, snapshot, text)
      for (let step = 0; step < 8; step++) page.actAtRandom(random)
    }
  })
}
