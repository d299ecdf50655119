import { Editor } from '@tiptap/core'
import { expect, onTestFinished, test } from 'vitest'
import { WIKI_EDITOR_EXTENSIONS } from '../../wiki/format/extensions.ts'
import { type Random, seededRandom, seedsWith } from '../../wiki/review/testing/randomEdits.ts'
import { reviewLive } from './liveReview.ts'
import { mergeRewrittenText } from './pageTextBlocks.ts'
import { reviewedEditor } from './testing/reviewedEditor.ts'
import { countWords, editedBlock, PAGE_KINDS, type PageBlock, randomBlock } from './testing/tenWordPages.ts'

const pageOf = (random: Random, most: number) =>
  Array.from({ length: 1 + random.below(most) }, () => randomBlock(random))

for (const { name, rel, write } of PAGE_KINDS) {
  test.each(seedsWith(3, 21, 24))(`${name} has each word as often as both writers want it, seed %i`, (seed) => {
    const random = seededRandom(seed)
    for (let round = 0; round < 200; round++) {
      const blocks = pageOf(random, 6)
      const edits = blocks.map((block) => ({
        writer: random.pick(['user', 'tool']),
        blocks: random.pick([[block], [], [editedBlock(random, block)], [block, randomBlock(random)]]),
      }))
      const pageBy = (...writers: string[]) =>
        write(
          blocks.flatMap((block, index) => {
            const edit = edits[index]
            return edit && writers.includes(edit.writer) ? edit.blocks : [block]
          }),
        )
      const [base, typed, rewritten, wanted] = [pageBy(), pageBy('user'), pageBy('tool'), pageBy('user', 'tool')]
      const merged = mergeRewrittenText(base, typed, rewritten, rel) ?? ''
      // Both writers may have removed the very same one of several equal lines. Then the others stay.
      const linesOf = (text: string) => Map.groupBy(text.split('\n').filter(Boolean), (line) => line)
      const removedIn = (text: string) =>
        linesOf(base)
          .entries()
          .filter(([line, { length }]) => length > (linesOf(text).get(line)?.length ?? 0))
          .map(([line]) => line)
      const isTold = new Set(removedIn(typed)).isDisjointFrom(new Set(removedIn(rewritten)))
      const found = countWords(merged)
      const wrong = [...countWords(wanted)].filter(([word, count]) => {
        const more = (found.get(word) ?? 0) - count
        return isTold ? more !== 0 : more < 0
      })
      expect(wrong, `${base}--- typed\n${typed}--- rewritten\n${rewritten}--- merged\n${merged}`).toEqual([])
    }
  })

  test.each(seedsWith(33, 100, 134))(
    `${name} has all words of the user once everything is rejected, seed %i`,
    (seed) => {
      const random = seededRandom(seed)
      const editor = new Editor({ extensions: [...WIKI_EDITOR_EXTENSIONS, reviewLive] })
      onTestFinished(() => editor.destroy())
      for (let round = 0; round < 40; round++) {
        const blocks = pageOf(random, 4)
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
