/*
 * Checks that the merge behind a live review takes the user's edits into the snapshot while the
 * assistant's other changes stay pending. The fixed cases give `mergeReviewBlocks` a stored page,
 * the user's page and a snapshot, and compare the result. The random test plays whole reviews, in
 * which keeping moves the snapshot, undoing and typing move the current page, and saving moves the
 * stored page and the snapshot together.
 */
import type { EditorNode } from '@quillmere/core/wiki/editorNode.ts'
import { expect, test } from 'vitest'
import { editedAtRandom, seededRandom, seedsWith } from '../../wiki/review/testing/randomEdits.ts'
import {
  applyLiveChange,
  type Blocks,
  type LiveReviewChange,
  liveReviewChanges,
  mergeReviewBlocks,
} from './mergeBlocks.ts'

const block = (text: string): EditorNode => ({ type: 'paragraph', content: [{ type: 'text', text }] })
const textOf = (node: EditorNode | undefined) => node?.content?.[0]?.text ?? ''
/**
 * Without `newNode` nothing is cut out, and the old block goes in before `curIndex`.
 */
const undone = (blocks: Blocks, { curIndex, oldNode, newNode }: LiveReviewChange) =>
  blocks.toSpliced(curIndex, newNode ? 1 : 0, ...(oldNode ? [oldNode] : []))

// Columns after the name: stored page, user's page, snapshot, expected result. With AbcdE, AbXdE
// and ABCDE, b and d go back to B and D, while X, typed over c, stays and C does not return:
// ABXDE.
test.each([
  ['an insertion beside an added block', 'ABC', 'ABXC', 'AC', 'AXC'],
  ['a new block in the very place of a removed one', 'AB', 'AXB', 'AYB', 'AYXB'],
  ['neighbouring rewrites', 'ABCD', 'AXCD', 'ABYD', 'AXYD'],
  ['no edit', 'AbC', 'AbC', 'ABCD', 'ABCD'],
  ['nothing pending', 'ABC', 'AXCY', 'ABC', 'AXCY'],
  ['one of three rewrites undone', 'AbcdE', 'ABcdE', 'ABCDE', 'ABCDE'],
  ['typing in one of three rewrites', 'AbcdE', 'AbXdE', 'ABCDE', 'ABXDE'],
  ['one of three added blocks deleted', 'AxyzE', 'AxzE', 'AE', 'AE'],
  ['a new block between added ones', 'AxyE', 'AxNyE', 'AE', 'ANE'],
  ['one of three removed blocks put back', 'AE', 'ACE', 'ABCDE', 'ABCDE'],
  ['typing on both sides of a removed block', 'AE', 'XY', 'ABE', 'XBY'],
  ['a removed block put back beside typing', 'AE', 'XBY', 'ABCE', 'XBCY'],
  ['several undos among moved blocks', 'CBA', 'AB', 'AB', 'AB'],
  ['an undo among blocks that are alike', '--', 'A-', 'A-', 'A-'],
  ['the neighbours of a removed block deleted', 'ZAE', 'Z', 'ZABE', 'ZB'],
])("the snapshot takes in the user's edits: %s", (_name, base, ours, theirs, expected) => {
  const blocks = (letters: string) => [...letters].map(block)
  expect(mergeReviewBlocks(blocks(base), blocks(ours), blocks(theirs)).map(textOf).join('')).toBe(expected)
})

test('an empty line in the very place of a removed block does not keep that from being restored', () => {
  const [kept, removed, line] = [block('A'), block('B'), { type: 'paragraph' }]
  // Compares whole nodes, since the empty line would leave no trace in joined texts.
  expect(mergeReviewBlocks([kept], [kept, line], [kept, removed])).toEqual([kept, removed, line])
})

test('a module deep inside an added block leaves that block pending when it sets its state', () => {
  const quoted = (state: object): EditorNode => ({
    type: 'blockquote',
    content: [{ type: 'wikiContainer', content: [block('B'), { type: 'interactiveModule', attrs: { state } }] }],
  })
  const kept = block('A')
  // Were the new state taken for an edit, the quote would be accepted and stand in the result.
  expect(mergeReviewBlocks([kept, quoted({})], [kept, quoted({ seen: true })], [kept])).toEqual([kept])
})

test('unchanged blocks keep the ids that they have now', () => {
  const cited = { ...block('A'), attrs: { blockId: 'abc123' } }
  const page = [cited, block('b')]
  expect(mergeReviewBlocks(page, page, [block('A'), block('B')])).toEqual([cited, block('B')])
})

test.each(seedsWith(1))(
  'an action on one change leaves every other pending, and no typed word is lost, seed %i',
  (seed) => {
    const random = seededRandom(seed)
    let count = 0
    // The count runs on through all rounds, so no two fresh texts are equal and a text can stand
    // for its block.
    const fresh = (author: string) => () => block(`${author}${++count}`)
    // Pairing is left open: a rewrite of old1 into ai2 gives the same list as old1 removed and ai2
    // added.
    const sides = (changes: LiveReviewChange[]) =>
      changes.flatMap(({ oldNode, newNode }) => [textOf(oldNode), textOf(newNode)].filter(Boolean)).sort()

    for (let round = 0; round < 500; round++) {
      let snapshot: Blocks = Array.from({ length: random.below(7) }, fresh('old'))
      let base: Blocks = editedAtRandom(random, snapshot, fresh('ai'))
      let current = base
      const review = () => {
        const merged = mergeReviewBlocks(base, current, snapshot)
        return { merged, changes: liveReviewChanges(merged, current) }
      }
      // The merge must come first, because it needs the base from before the save.
      function save(): void {
        snapshot = review().merged
        base = current
      }

      for (let step = 0; step < 12 && review().changes.length > 0; step++) {
        const { changes } = review()
        let settled: LiveReviewChange | undefined = random.pick(changes)
        const action = random.pick(['keep', 'undo', 'type', 'save'])
        if (action === 'keep') {
          snapshot = applyLiveChange(snapshot, base, current, settled)
        } else if (action === 'undo') {
          current = undone(current, settled)
        } else {
          // For a save, -1 finds no block, so `save` below runs, no text is replaced and every
          // change must stay pending.
          const index = action === 'type' ? random.below(current.length) : -1
          // A block that was put back has been saved by the time the user types in it.
          if (!base.includes(current[index] as EditorNode)) save()
          // A removed block can share its `curIndex` with the block typed in, hence the check for
          // `newNode`.
          settled = changes.find(({ newNode, curIndex }) => newNode && curIndex === index)
          current = current.map((node, at) => (at === index ? fresh('typed')() : node))
        }

        const after = review()
        // Typing in place of a block accepts its new version, but its old words stay on offer.
        const others = changes.filter((change) => change !== settled)
        // An added block has no old words to offer, so typing over it settles it entirely.
        const replaced = action === 'type' && settled?.oldNode ? [{ ...settled, newNode: undefined }] : []
        const t = (b: Blocks) => b.map(textOf).join(' ')
        expect(
          sides(after.changes),
          `${action} ${JSON.stringify(settled)} S ${t(snapshot)} B ${t(base)} O ${t(current)} M ${t(after.merged)}`,
        ).toEqual(sides([...others, ...replaced]))
        // Goes from last to first, so that no splice shifts the `curIndex` of a change still to be
        // undone.
        const allUndone = after.changes.reduceRight(undone, current)
        expect(allUndone.map(textOf)).toEqual(after.merged.map(textOf))
        // Also catches typed text that was since undone or overwritten and comes back from the
        // snapshot.
        const typed = (blocks: Blocks) => blocks.map(textOf).filter((text) => text.startsWith('typed'))
        expect(typed(allUndone)).toEqual(typed(current))
      }
    }
  },
)
