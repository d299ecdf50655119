/*
 * Checks how two texts of a wiki page are cut into blocks, compared, and brought together one
 * change at a time. The splitting comes first, since `reviewChangesBetween`, `acceptReviewChange`
 * and `revertReviewChange` all work on the blocks of `splitBlocks`. Keeping moves the snapshot
 * towards the page and undoing moves the page towards the snapshot, so both must end at the same
 * blocks. The random test at the end plays this through, and takes the changes afresh after each
 * action because their ids contain a place.
 */
import { seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { describe, expect, test } from 'vitest'
import { parseNativeTopicDoc, serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { canonicalNodeJson, type ReviewChange } from './blockChanges.ts'
import { joinBlocks, splitBlocks } from './pageBlocks.ts'
import { acceptReviewChange, revertAllReviewChanges, revertReviewChange, reviewChangesBetween } from './reviewModel.ts'
import { editedAtRandom } from './testing/randomEdits.ts'

/**
 * `page('ABC')` gives three paragraphs, "A", "B" and "C", with a blank line between them and one
 * line break at the end.
 */
const page = (letters: string) => `${[...letters].join('\n\n')}\n`
const HEADER = '---\nstatus: 未解答\n---\n'

function undoFirst(current: string, snapshot: string): string {
  return revertReviewChange(current, snapshot, reviewChangesBetween(snapshot, current)[0]?.id ?? '')
}

describe('the blocks of a page', () => {
  // The code holds a blank line and a `:::`, and the card holds another `:::` between tildes.
  // Neither may end a block, so the grid with all its contents counts as one container.
  const whole = `${HEADER}Text\nmore\n\n\`\`\`\na\n\n:::\n\`\`\`\n::::grid\n:::card\n~~~\n:::\n~~~\n:::\n\n::::\n\n`
  test.each([
    ['header, paragraph, code, nested containers', whole, ['frontmatter', 'paragraph', 'code', 'container']],
    ['the same with CRLF', whole.replaceAll('\n', '\r\n'), ['frontmatter', 'paragraph', 'code', 'container']],
    ['a header after a byte-order mark', `\uFEFF${HEADER}a`, ['frontmatter', 'paragraph']],
    ['no header after a blank line', `\n${HEADER}`, ['paragraph']],
    ['no header without its closing line', '---\na', ['paragraph']],
    ['a shorter fence closes nothing', '````\n```\n\nb\n\n\n', ['code']],
    ['colons alone open nothing', 'a\n::::\nb', ['paragraph']],
    ['nothing but blanks', ' \n\n', []],
  ])('a page is cut into blocks that join back to its text: %s', (_name, text, kinds) => {
    const split = splitBlocks(text)
    expect(split.blocks.map(({ kind }) => kind)).toEqual(kinds)
    // Blank lines must stay out of the block texts, or a change in spacing would look like a
    // change of the block.
    expect(split.blocks.filter(({ text }) => /\s$/.test(text))).toEqual([])
    expect(joinBlocks(split)).toBe(text)
  })
})

describe('changes', () => {
  // The two numbers are the block's place in the snapshot and its place in the current page. A
  // side that the change lacks is printed as nothing.
  const told = ({ kind, oldText = '', newText = '', snapshotIndex, anchorIndex }: ReviewChange) =>
    `${kind} ${oldText}>${newText} ${snapshotIndex},${anchorIndex}`

  // One block against one is a rewrite even when they share nothing, as B and X. In the last row
  // two stand against three and stay unpaired: both removals are anchored at 0, before X, and the
  // additions all have snapshot index 2, behind A and B.
  test.each([
    ['ABC', 'AXC', ['rewritten B>X 1,1']],
    ['ABC', 'AC', ['removed B> 1,1']],
    ['ABC', 'ABYC', ['added >Y 2,2']],
    ['AB', 'XYZ', ['removed A> 0,0', 'removed B> 1,0', 'added >X 2,0', 'added >Y 2,1', 'added >Z 2,2']],
  ])('each changed block is one change: %s to %s', (snapshot, current, expected) => {
    expect(reviewChangesBetween(page(snapshot), page(current)).map(told)).toEqual(expected)
  })

  test('a changed paragraph is paired with its new version, not with the heading that was put above it', () => {
    const [old, now] = ['The lake is cold', 'The lake is very cold']
    expect(reviewChangesBetween(`${old}\n`, `## Water\n\n${now}\n`).map(told)).toEqual([
      'added >## Water 0,0',
      `rewritten ${old}>${now} 0,1`,
    ])
  })

  test('an item whose own line is unchanged is the same item, whatever became of the items below it', () => {
    const item = (line: string, ...below: string[]) => [`- ${line}`, ...below.map((text) => `  - ${text}`)].join('\n')
    const [old, other] = [item('Results', 'ice melts', 'snow falls'), item('Plans', 'walk daily', 'swim weekly')]
    const now = [item('Results', 'walk daily', 'swim weekly'), item('Plans', 'rest')]
    // The nested items of "Plans" now stand below "Results", so a pairing by the most shared words
    // would cross the two. The unchanged first lines must decide.
    expect(reviewChangesBetween(`${old}\n\n${other}\n`, `${now.join('\n\n')}\n`).map(told)).toEqual([
      `rewritten ${old}>${now[0]} 0,0`,
      `rewritten ${other}>${now[1]} 1,1`,
    ])
  })

  test('a block that has moved is a change where it was and one where it is, and no version of another block', () => {
    const lake = 'The lake is cold'
    const rest = ['## Rivers', 'The river is warm']
    const [old, now] = [
      ['## Lake', ...rest, lake],
      [lake, '## Lake, in the winter', ...rest],
    ]
    // The removal is anchored at 4, one past the last of the four current blocks, because the lake
    // paragraph stood at the end of the old page.
    expect(reviewChangesBetween(old.join('\n\n'), now.join('\n\n')).map(told)).toEqual([
      `added >${lake} 0,0`,
      'rewritten ## Lake>## Lake, in the winter 0,1',
      `removed ${lake}> 3,4`,
    ])
  })

  test("a change's id is made of kind, hash and place, and a change of the header takes a place too", () => {
    const changes = reviewChangesBetween(`${HEADER}\na\n\nz`, `${HEADER.replace('未解答', '已回答')}\nb\n\nz`)
    // The literal id fixes the hash as well as the form. It ends in 1 because the change of the
    // header has already taken place 0.
    expect(changes).toMatchObject([{ isFrontmatter: true }, { id: 'rewritten-4pbs2a-1', isFrontmatter: false }])
  })

  test('a new header does not hide the rewrite of the first paragraph', () => {
    const changes = reviewChangesBetween('old\n', `${HEADER}\nnew\n`).filter(({ isFrontmatter }) => !isFrontmatter)
    expect(changes.map(told)).toEqual(['rewritten old>new 0,1'])
  })

  // The count is 0 where the compared texts come out equal: line breaks are normalized, and ids
  // are dropped from paragraph lines and from list items. An id in a quote is neither, so it stays
  // in the text and makes the blocks differ.
  test.each([
    ['an id on a paragraph is no change', 'a\nb', 'a\nb ^abc123', 0],
    ['an id in a nested list is no change', '- a\n  - b', '- a\n  - b ^abc123', 0],
    ['other line breaks are no change', 'a\nb\n\nc\n', 'a\r\nb\r\n\r\nc\r\n', 0],
    ['an id in a quote is text, and so a change', '> a', '> a ^abc123', 1],
  ])('%s', (_name, snapshot, current, count) => {
    expect(reviewChangesBetween(snapshot, current)).toHaveLength(count)
  })

  test('nodes are compared without the ids that can be cited, and without their remembered source', () => {
    const paragraph = (blockId: string | null) => ({ attrs: { blockId }, type: 'paragraph' })
    const inside = (type: string, id: string | null) =>
      canonicalNodeJson({ type, attrs: { raw: id }, content: [paragraph(id)] })
    const list = (id: string | null) =>
      canonicalNodeJson({ type: 'bulletList', content: [{ type: 'listItem', content: [paragraph(id)] }] })
    expect(list('abcd')).toBe(list(null))
    // The keys come out sorted and the `raw` attribute is gone, but the paragraph in a container
    // keeps its id, unlike the one in a list item above.
    expect(inside('wikiContainer', 'abcd')).toBe(
      '{"content":[{"attrs":{"blockId":"abcd"},"type":"paragraph"}],"type":"wikiContainer"}',
    )
  })
})

describe('keeping and undoing', () => {
  test('keeping or undoing a change that no longer exists does nothing', () => {
    // The two functions take their texts in opposite order, and both are plain strings, so no type
    // error would show a swap. Each returns its own first argument here.
    expect([acceptReviewChange('a', 'b', 'gone'), revertReviewChange('b', 'a', 'gone')]).toEqual(['a', 'b'])
  })

  // Only the first change is undone, so "new" remains and the result cannot simply be the
  // snapshot's text. It has to be joined from edited blocks: in the first row `b` follows the code
  // after a single line break, which must grow to a blank line once the code is gone. In the last
  // row the byte-order mark must stay at the very start, before the returning `x`.
  test.each([
    ['the code between them goes', 'a\n\nb\n\nold', 'a\n```\nx\n```\nb\n\nnew', 'a\n\nb\n\nnew'],
    ['a paragraph takes its place', 'a\n\nx\n\nb\n\nold', 'a\n```\n```\nb\n\nnew', 'a\n\nx\n\nb\n\nnew'],
    ['one comes back below the header', `${HEADER}x\n\nb\n\nold`, `${HEADER}b\n\nnew`, `${HEADER}x\n\nb\n\nnew`],
    ['one comes back on top, with CRLF', 'x\n\nb\n\nold', '\uFEFFb\r\n\r\nnew', '\uFEFFx\r\n\r\nb\r\n\r\nnew'],
  ])('paragraphs stay apart when %s', (_name, snapshot, current, expected) => {
    expect(undoFirst(current, snapshot)).toBe(expected)
  })

  // An id that the snapshot does not know moves to the old block or list item that returns. One
  // that it does know, as in the third row, is not carried over, or it could stand on two blocks.
  test.each([
    ['a paragraph cited after its rewrite', 'one\ntwo\n', 'three ^abc123\n', 'one\ntwo ^abc123\n'],
    ['a list', '- a\n- b\n- c\n', '- x\n- a ^aaa111\n- B ^bbb222\n- c\n', '- a ^aaa111\n- b ^bbb222\n- c\n'],
    ['an id that belongs to another block', 'a\n\nb ^abc123\n', 'B ^abc123\n', 'a\n\nb ^abc123\n'],
    ['a table, which can take none', '| a |\n|---|\n', 'text ^abc123\n', '| a |\n|---|\n'],
  ])('citations still lead somewhere after an undo: %s', (_name, snapshot, current, expected) => {
    expect(revertAllReviewChanges(current, snapshot)).toBe(expected)
  })

  test('rejecting all keeps the present header and block ids', () => {
    const header = HEADER.replace('未解答', '已回答')
    const reverted = revertAllReviewChanges(`${header}\nA ^abc123\n\nx\n\ny\n`, `${HEADER}\nA\n\nB\n`)
    // Neither input equals this result: the header and the id on A come from the page, while B
    // comes from the snapshot in place of x and y.
    expect(reverted).toBe(`${header}\nA ^abc123\n\nB\n`)
  })

  test('a native page is compared with a markdown snapshot, and keeps its materials and ids through an undo', () => {
    const materials = { folders: [{ id: 'f', name: '湖', parentId: null }], placements: { 'book:1': 'f' } }
    const native = (body: string) => serializeNativeTopicDoc({ ...toNativeTopicDoc(HEADER + body), materials })
    const [snapshot, current] = [`${HEADER}A\n\nB`, native('A\n\nb ^abc123')]
    const changes = reviewChangesBetween(snapshot, current)
    expect(changes).toMatchObject([{ kind: 'rewritten', isNode: true, anchorIndex: 2 }])
    // This was the only change, so keeping it returns the current text itself, and the Markdown
    // snapshot becomes a native one.
    expect(acceptReviewChange(snapshot, current, changes[0]?.id ?? '')).toBe(current)
    expect(undoFirst(current, snapshot)).toBe(native('A\n\nB ^abc123'))
    // The materials lie outside the blocks. Returning the snapshot's text, as is done for Markdown
    // pages whose blocks match, would lose them.
    expect(parseNativeTopicDoc(undoFirst(native('A\n\nb'), snapshot))?.materials).toEqual(materials)
  })

  test.each(seedsWith(1))('each action settles one change, and the last one makes the texts equal, seed %i', (seed) => {
    const random = seededRandom(seed)
    let count = 0
    // All four candidates are built before one is picked, so each call raises `count` by four and
    // no two fresh blocks share a number.
    const fresh = () =>
      random.pick([`p${++count}`, `- l${++count}\n- m`, `~~~\n${++count}\n\n~~~`, `:::note\n${++count}\n:::`])
    // Fences need no blank line around them.
    const join = (blocks: string[]) =>
      HEADER +
      blocks.map((text, k) => text + (/^[~:]/.test(text) || /^[~:]/.test(blocks[k + 1] ?? '') ? '\n' : '\n\n')).join('')
    const sides = (changes: ReviewChange[]) =>
      changes.flatMap(({ oldText, newText }) => [oldText ?? [], newText ?? []].flat())
    const texts = (text: string) => splitBlocks(text).blocks.map((block) => block.text)

    for (let round = 0; round < 200; round++) {
      const blocks = Array.from({ length: random.below(7) }, fresh)
      const [before, after] = [join(blocks), join(editedAtRandom(random, blocks, fresh))]
      // Both sides have the same header, so undoing everything must give back `before` exactly,
      // with its spacing.
      expect(revertAllReviewChanges(after, before)).toBe(before)

      // `random.below(2)` gives 0 or 1, so 0 means that every change is undone, 1 that about half
      // are kept, and 2 that all are kept.
      const chanceToKeep = random.pick([0, 1, 2])
      let [snapshot, current] = [before, after]
      for (let changes = reviewChangesBetween(snapshot, current); changes.length > 0; ) {
        const change = random.pick(changes)
        if (random.below(2) < chanceToKeep) snapshot = acceptReviewChange(snapshot, current, change.id)
        else current = revertReviewChange(current, snapshot, change.id)
        const others = changes.filter((other) => other !== change)
        changes = reviewChangesBetween(snapshot, current)
        // The remaining changes are compared by their texts, not their ids, since the places in
        // the ids may shift once a change is settled.
        expect(sides(changes)).toEqual(sides(others))
      }
      expect(texts(current)).toEqual(texts(snapshot))
      // Without mixing, one side never moves: `before` when all is undone, `after` when all is
      // kept. The other side must reach it to the character, blank lines included.
      if (chanceToKeep !== 1) expect(snapshot).toBe(current)
      if (chanceToKeep === 0) expect(current).toBe(before)
      if (chanceToKeep === 2 && before !== after) expect(current).toBe(after)
    }
  })
})
