/*
 * Checks the merge in two ways: fixed cases pin down the exact text for one situation each, and
 * random pages check rules that must hold whatever was drawn. In the random tests, the typed and
 * the rewritten page both come from the same blocks, are written out as text and go through
 * `mergeRewrittenText`. The first lets both sides change the same block and asks only that the
 * user's words keep their neighbours. The second gives each side blocks of its own, so there the
 * words of both have to arrive.
 */
import { type Random, seededRandom, seedsWith } from '@quillmere/core/testing/seededRandom.ts'
import { expect, test } from 'vitest'
import { serializeNativeTopicDoc } from '../format/nativeTopicDoc.ts'
import { toNativeTopicDoc } from '../format/topicDocSchema.ts'
import { wordsOfNode } from './blockPartners.ts'
import { mergeRewrittenText } from './mergeRewrittenText.ts'
import { pageTextToBlocks } from './pageTextBlocks.ts'
import { countWords, editedBlock, PAGE_KINDS, type PageBlock, randomBlock } from './testing/tenWordPages.ts'

const REL = 'concepts/Lake.md'
const TABLE = '| a | b |\n| --- | --- |\n| c | d |'
/**
 * Only the first capital T is replaced, which is the value of the title, so the code lines can
 * hold any letters.
 */
const module = (title: string, ...code: string[]) =>
  [
    '```quillmere-module {"version":1,"title":"T","format":"html","layout":"block","width":100}'.replace('T', title),
    ...code,
    '```',
  ].join('\n')
/**
 * Differs from another clock in nothing but its state. In the case of the moved module, that must
 * not count as typing, or the user's copy would be kept at the old place beside the moved one.
 */
const clock = (at: number) => module('Clock', '<p>').replace('"width":100', `"width":100,"state":{"at":${at}}`)

// Each row holds a name, the base, the typed page, the rewritten page and the expected one. Where
// both sides replace "cold", one with "deep" and one with "warm", the changes touch and "deep"
// stays, as the user's.
test.each([
  ['another paragraph', 'A\n\nB', 'A mine\n\nB', 'A\n\nB new', 'A mine\n\nB new'],
  ['the next item', '- a\n- b', '- a mine\n- b', '- a\n- b new', '- a mine\n- b new'],
  ['the end of the page, as the user does', 'A', 'A\n\nmine', 'A\n\nnew', 'A\n\nmine\n\nnew'],
  [
    'other words of the sentence',
    'The lake is *cold*.',
    'The lake is *cold*. Mine',
    'A lake is *cold*.',
    'A lake is *cold*. Mine',
  ],
  ['other words of a Chinese sentence', '湖水很冷。', '湖水很冷。我写的', '河水很冷。', '河水很冷。我写的'],
  [
    'another cell of the row',
    TABLE,
    TABLE.replace('c', 'mine'),
    TABLE.replace('d', 'new'),
    TABLE.replace('c | d', 'mine | new'),
  ],
  [
    "other lines of a module's code, and its title",
    module('Old', 'a', 'b'),
    module('Old', 'a', 'b mine'),
    module('New', 'a new', 'b'),
    module('New', 'a new', 'b mine'),
  ],
  ['the same words', 'The lake is cold.', 'The lake is deep.', 'The lake is warm.', 'The lake is deep.'],
  ['the paragraph away', 'A\n\nB\n\nC', 'A\n\nB mine\n\nC', 'A\n\nC', 'A\n\nB mine\n\nC'],
  ['the paragraph by adding the next one', 'A b c.\n\nD.', 'A b c. Mine\n\nD.', 'A b c. D.', 'A b c. Mine\n\nD.'],
  ['the paragraph into a list', 'A b c.\n\nD.', 'A b c. Mine\n\nD.', '- A b c.\n\nD.', 'A b c. Mine\n\nD.'],
  [
    'the place of a module that has set its state meanwhile',
    ['A b c.', clock(1), 'D e f.', 'G h i.'].join('\n\n'),
    ['A b c.', clock(2), 'D e f.', 'G h i. Mine'].join('\n\n'),
    ['A b c.', 'D e f.', clock(2), 'G h i.'].join('\n\n'),
    ['A b c.', 'D e f.', clock(2), 'G h i. Mine'].join('\n\n'),
  ],
  [
    'every word, as in a translation',
    'One.\n\nTwo.\n\nThree.',
    'One.\n\nTwo.\n\nMine.\n\nThree.',
    'Eins.\n\nZwei.\n\nDrei.',
    'Eins.\n\nZwei.\n\nMine.\n\nDrei.',
  ],
  ['bullets into numbers', '- a\n- b', '- a mine\n- b', '1. a\n2. b', '1. a mine\n2. b'],
  [
    'a column away, to which the user adds a row',
    TABLE,
    `${TABLE}\n| e | mine |`,
    '| a |\n| --- |\n| c |',
    '| a |  |\n| --- | --- |\n| c |  |\n| e | mine |',
  ],
])('while the user types, a tool changes %s', (_name, base, typed, rewritten, expected) => {
  expect(mergeRewrittenText(`${base}\n`, `${typed}\n`, `${rewritten}\n`, REL)).toBe(`${expected}\n`)
})

test.each(['\r\n', '', '\r\n\r\n'])('a merge keeps the ending %j of the file', (end) => {
  // The break between the paragraphs is always CRLF, so the body's line breaks are checked along
  // with the ending.
  const page = (first: string, second: string) => `${first}\r\n\r\n${second}${end}`
  expect(mergeRewrittenText(page('A', 'B'), page('A typed', 'B'), page('A', 'b'), REL)).toBe(page('A typed', 'b'))
})

test('the user is asked where both sides wrote the same field of a topic, since one of the two would be dropped', () => {
  const topic = (...books: string[]) => {
    const placements = Object.fromEntries(books.map((book) => [book, null]))
    // Without books the field stays undefined, so the base has no materials and both other topics
    // differ from it in their header. That is what makes the merge return null.
    const materials = books.length > 0 ? { folders: [], placements } : undefined
    return serializeNativeTopicDoc({ ...toNativeTopicDoc('A'), materials })
  }
  expect(mergeRewrittenText(topic(), topic('book:1'), topic('book:2'), 'questions/Lake.md')).toBe(null)
})

for (const { name, rel, write } of PAGE_KINDS) {
  test.each(seedsWith(1, 2, 3))(`each word that is typed in ${name} stays where it was typed, seed %i`, (seed) => {
    const random = seededRandom(seed)
    for (let round = 0; round < 200; round++) {
      const blocks = Array.from({ length: 1 + random.below(6) }, () => randomBlock(random))
      // Half of the words had been begun when the page was last saved.
      const begun = blocks.map((block) => random.pick([block, withWord(random, block, 'typ')]))
      // The empty list removes the block and a lone random block replaces it. Both can hit a block
      // in which the user is typing.
      const rewritten = begun.flatMap((block) =>
        random.pick([[block], [editedBlock(random, block)], [block, randomBlock(random)], [randomBlock(random)], []]),
      )
      const typed = begun.flatMap((block, index) => {
        // The index ties each finished word to its block, so a word that turns up twice or in the
        // wrong block shows in the comparison.
        const finished = { ...block, lines: block.lines.map((line) => line.replace(/\btyp\b/, `typed${index}`)) }
        const added = { ...randomBlock(random), lines: [`typed${index}added`] }
        return random.pick([
          [finished],
          [finished, added],
          [finished],
          [withWord(random, finished, `typed${index}more`)],
        ])
      })
      const texts = [begun, typed, rewritten].map(write) as [string, string, string]
      const merged = mergeRewrittenText(...texts, rel)
      // A merge that gave up counts as an empty page, which fails once anything was typed. The
      // three pages are printed on failure.
      expect(typedPlaces(merged ?? '', rel), texts.join('---\n')).toEqual(typedPlaces(texts[1], rel))
    }
  })

  test.each(seedsWith(1, 2, 3))(`${name} takes in what is typed beside the changes of a tool, seed %i`, (seed) => {
    const random = seededRandom(seed)
    for (let round = 0; round < 100; round++) {
      // At least two blocks, so that one is left for the tool beside the user's.
      const blocks = Array.from({ length: 2 + random.below(5) }, () => randomBlock(random))
      const place = random.below(blocks.length)
      // The changes are drawn once and shared by all four pages below. Drawing them per page would
      // make the expected page differ from what was merged.
      const changes = blocks.map((block, index): PageBlock[] => {
        if (index !== place) return random.pick([[block], [editedBlock(random, block)], [block, randomBlock(random)]])
        const line = random.below(block.lines.length)
        return [{ ...block, lines: block.lines.with(line, `${block.lines[line]} mine`) }]
      })
      const pageWith = (isTaken: (index: number) => boolean) =>
        write(blocks.flatMap((block, index) => (isTaken(index) ? (changes[index] ?? []) : [block])))
      const [base, typed, rewritten] = [
        pageWith(() => false),
        pageWith((index) => index === place),
        pageWith((index) => index !== place),
      ]
      const merged = mergeRewrittenText(base, typed, rewritten, rel)
      // The page with every change taken is what a merge without losses amounts to. It is compared
      // by `countWords`, not as text.
      expect(countWords(merged ?? ''), `${base}--- typed\n${typed}--- rewritten\n${rewritten}`).toEqual(
        countWords(pageWith(() => true)),
      )
    }
  })
}

function withWord(random: Random, { lines, ...block }: PageBlock, word: string): PageBlock {
  const index = random.below(lines.length)
  const words = (lines[index] ?? '').split(' ')
  // The added 1 lets the word go behind the last one too: "a b" has the places 0, 1 and 2, and
  // place 1 gives "a typ b". The block passed in stays as it was, since callers go on using it.
  return { ...block, lines: lines.with(index, words.toSpliced(random.below(words.length + 1), 0, word).join(' ')) }
}

/** Returns each typed word with the words beside it in its line. */
function typedPlaces(text: string, rel: string): string[] {
  // Blocks are joined by line breaks and the pattern below accepts only a space, so a word of the
  // next block is no neighbour. In "a b typed3 c d" it finds "b typed3 c". Sorting leaves the
  // order of the blocks out of the comparison.
  const lines = pageTextToBlocks(text, rel).map(wordsOfNode).join('\n')
  return lines.match(/(?:\w+ )?typed\w*(?: \w+)?/g)?.sort() ?? []
}
