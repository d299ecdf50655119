/*
 * Checks merges of a page that was edited twice from one base, once as `typed` and once as
 * `rewritten`: the words of both sides have to come out of the merge. A table of fixed cases pins
 * the exact result, and three seeded tests build random lists, tables and whole pages, edit them
 * as `mine` and as `tool`, and look for the words afterwards. Made-up words carry their author and
 * a number, so a check can follow a single word through base, both versions and the result. For
 * lists and tables, `expectBothKept` also types into the merged page and rebases the typed version
 * onto that.
 */
import { expect, test } from 'vitest'
import { type Random, seededRandom, seedsWith } from '../../wiki/review/testing/randomEdits.ts'
import { mergeRewrittenText, rebaseReviewSnapshot } from './pageTextBlocks.ts'

const REL = 'concepts/Lake.md'
/**
 * Writes a table from rows whose cells are split at spaces, the first row being the header. A cell
 * can therefore hold neither a space nor an underscore: `_` gives an empty cell, so the row 'c _
 * d' becomes `| c |  | d |`. A case that needs a space inside a cell puts `~` there and replaces
 * it afterwards.
 */
const table = (...rows: string[]) => {
  const cells = (rows[0] ?? '').split(' ')
  const lines = rows.map((row) => `| ${row.split(' ').join(' | ')} |`.replaceAll('_', ''))
  return [lines[0], `| ${cells.map(() => '---').join(' | ')} |`, ...lines.slice(1)].join('\n')
}

// The columns are name, base, typed, rewritten and expected result. The order in the result is
// part of the rule: where both sides changed the same words, the typed version comes first, but
// where both added an item in the same place, the rewritten one does ('- a', '- new', '- mine').
test.each([
  ['typing in one item, another changed', '- a\n- b', '- a mine\n- b', '- a\n- b new', '- a mine\n- b new'],
  [
    'a list pasted a second time',
    '## M\n\n- a\n- b\n\n## T\n\nEnd',
    '## M\n\n- a\n- b\n\n## T\n\n- a\n- b\n\nEnd',
    '## M\n\n- a\n- b\n\n## T new\n\nThe end',
    '## M\n\n- a\n- b\n\n## T new\n\n- a\n- b\n\nThe end',
  ],
  ['items added by both', '- a\n- b', '- mine\n- a\n- b', '- a\n- b\n- new', '- mine\n- a\n- b\n- new'],
  ['items added in one place', '- a', '- a\n- mine', '- a\n- new', '- a\n- new\n- mine'],
  ['both changed one item', '- a\n- b', '- a mine\n- b', '- a new\n- b', '- a mine\n- a new\n- b'],
  [
    'other words of one paragraph',
    'The lake is *cold*.',
    'The lake is *cold*. Mine',
    'A lake is *cold*.',
    'A lake is *cold*. Mine',
  ],
  [
    'words of a sentence that was written anew',
    'The lake is cold.',
    'The lake is very cold.',
    'In it is ice.',
    'The lake is very cold.\n\nIn it is ice.',
  ],
  ['both changed a cited block', 'a ^abc123', 'a mine ^abc123', 'a new ^abc123', 'a mine ^abc123\n\na new'],
  [
    'both changed a cited item',
    '- a ^abc123\n- b',
    '- a mine ^abc123\n- b',
    '- a new ^abc123\n- b',
    '- a mine ^abc123\n- a new\n- b',
  ],
  ['equal words in two places', 'A\n\nB\n\nC', 'A\n\nx\n\nB\n\nC', 'A\n\nB\n\nC\n\nx', 'A\n\nx\n\nB\n\nC\n\nx'],
  ['a list made a table, and a new item', '- a\n- b', '- a\n- b\n- mine', table('a b'), `- mine\n\n${table('a b')}`],
  [
    'lists that become one, a list that is reworded',
    '1. a\n\n- b\n\n## H',
    '- b',
    '- a\n\n- b new\n\n## H',
    '- a\n\n- b new',
  ],
  [
    'a quote between two lists deleted',
    '- a\n\n> q\n\n- b',
    '- a\n\n- b mine',
    '```\na\n```\n\n> q\n\n- b',
    '```\na\n```\n\n- a\n- b mine',
  ],
  ['an item deleted that was edited', '- a\n- b\n- c', '- a\n- b mine\n- c', '- a\n- c new', '- a\n- b mine\n- c new'],
  ['the user deleted an edited item', '- a\n- b\n- c', '- a\n- c', '- a\n- b new\n- c', '- a\n- b new\n- c'],
  ['equal items', '- x\n- x\n- y', '- x\n- x mine\n- y', '- x\n- x\n- y new', '- x\n- x mine\n- y new'],
  ['numbers', '1. a\n2. b', '1. mine\n2. a\n3. b', '3. a\n4. b\n5. new', '3. mine\n4. a\n5. b\n6. new'],
  [
    'a task ticked and reworded',
    '- [ ] a\n- [ ] b',
    '- [x] a\n- [ ] b',
    '- [ ] a new\n- [ ] b',
    '- [x] a new\n- [ ] b',
  ],
  ['a list made a task list', '- a\n- b', '- a mine\n- b\n- c', '- [x] a\n- [ ] b', '- [x] a mine\n- [ ] b\n- [ ] c'],
  [
    'nested lists',
    '- a\n  - b\n  - c\n- d',
    '- a\n  - b mine\n  - c\n    - deep\n- d',
    '- a new\n  - b\n  - c\n  - e\n- d',
    '- a new\n  - b mine\n  - c\n    - deep\n  - e\n- d',
  ],
  ['an item moved elsewhere', '- a\n- b\n\nP', '- a mine\n- b\n\nP', '- b\n\nP\n\n- a', '- b\n\nP\n\n- a mine'],
  ['a list cut by a heading', '- a\n- b', '- a\n- b mine', '- a\n\n## H\n\n- b', '- a\n\n## H\n\n- b mine'],
  ['a list made a table', '- a\n- b', '- a\n- b mine', table('a b'), table('a b~mine').replace('~', ' ')],
  ['a paragraph moved', 'A\n\nB', 'A mine\n\nB', 'B\n\nA', 'B\n\nA mine'],
  ['quotes', '> a\n>\n> b', '> a mine\n>\n> b', '> a\n>\n> b new', '> a mine\n>\n> b new'],
  [
    'an aligned column',
    table('h i', 'a b'),
    table('h i', 'a mine'),
    table('h i', 'a b').replace('---', ':---'),
    table('h i', 'a mine').replace('---', ':---'),
  ],
  ['cells', table('h i', 'a b'), table('h i', 'a1 b'), table('h i', 'a b2'), table('h i', 'a1 b2')],
  [
    'rows',
    table('h i', 'a b'),
    table('h i', 'x y', 'a b'),
    table('h i', 'a b', 'c d'),
    table('h i', 'x y', 'a b', 'c d'),
  ],
  [
    'a column and a row',
    table('h i', 'a b'),
    table('h i', 'a b', 'c d'),
    table('h j i', 'a x b'),
    table('h j i', 'a x b', 'c _ d'),
  ],
  ['a column on both sides', table('h', 'a'), table('k h', 'm a'), table('h j', 'a n'), table('k h j', 'm a n')],
  [
    'a removed column with new words',
    table('h i', 'a b', 'c d'),
    table('h i', 'a mine', 'c d'),
    table('h', 'a', 'c', 'e'),
    table('h i', 'a mine', 'c d', 'e _'),
  ],
  [
    'one cell changed by both',
    table('h i', 'a b'),
    table('h i', 'a mine'),
    table('h i', 'a new'),
    table('h i', 'a mine<br>new'),
  ],
])('what both sides wrote stands once: %s', (_name, base, typed, rewritten, expected) => {
  const merged = mergeRewrittenText(`${base}\n`, `${typed}\n`, `${rewritten}\n`, REL)
  expect(merged).toBe(`${expected}\n`)
})

/** Returns a function that makes random words with nothing in common, so that no two look like two versions of one. */
function wordMaker(random: Random): (author: string) => string {
  // The count is shared by all authors and runs on through the rounds, which keeps words unique
  // even when the same random character comes up twice.
  let count = 0
  // 0x4e00 is the start of the Han characters, and 20,000 places from there stay inside that
  // block, which `wordsIn` relies on. With 0 drawn and the author 'mine', the first word is
  // 一mine1.
  return (author) => `${String.fromCodePoint(0x4e00 + random.below(20_000))}${author}${++count}`
}

/**
 * Finds the made-up words and passes over fixed text such as 'first', 'last' or the 'more' that is
 * typed later.
 */
const wordsIn = (text: string): string[] => text.match(/\p{Script=Han}(?:old|mine|tool)\d+/gu) ?? []

/** Returns the item or the cell that holds the word. */
const partWith = (word: string, text: string) =>
  new RegExp(`(?<=[-.|\\]] )[^|\n]*${word}(?!\\d)[^|\n]*`).exec(text)?.[0]

/** Both sides edited `base`. The user then types on beside the tool's changes, which have to stay pending. */
function expectBothKept(random: Random, base: string, typed: string, rewritten: string): string {
  // A merge that gives nothing counts as an empty page, so it fails below as lost words, with all
  // the texts in the message.
  const merged = mergeRewrittenText(base, typed, rewritten, REL) ?? ''
  const context = `${base}--- typed\n${typed}--- rewritten\n${rewritten}--- merged\n${merged}`
  const isOld = (word: string) => word.includes('old')
  // Starts from one copy of each word that stands in either version. The loop below then corrects
  // this for the words of the base.
  const counts = new Map(wordsIn(typed + rewritten).map((word) => [word, 1]))
  for (const word of wordsIn(base)) {
    // Three different parts mean that both sides changed the item or cell, each in its own way. If
    // old1 became 'old1 mine5' and 'old1 tool7', both versions stay, so old1 is expected twice but
    // mine5 and tool7 once.
    const parts = [base, typed, rewritten].map((text) => partWith(word, text))
    // A part that both changed is there in both versions.
    if (new Set(parts).size === 3) counts.set(word, 2)
    // A word that one side removed may rightly be gone, or still be there because the other side
    // edited its item, so nothing is expected of it. This has to come after the line above, which
    // also sees three different parts when one side deleted and the other edited.
    if (parts.includes(undefined)) counts.delete(word)
  }
  const found = Map.groupBy(wordsIn(merged), (word) => word)
  for (const [word, count] of counts) expect(found.get(word)?.length, `${word} in ${context}`).toBe(count)

  // Takes old words whose item or cell reads the same in the typed version and in the result, so
  // that typing there has a clear counterpart in both.
  const untouched = wordsIn(typed).filter((word) => isOld(word) && partWith(word, typed) === partWith(word, merged))
  if (untouched.length === 0) return merged
  const word = random.pick(untouched)
  // The lookahead keeps old1 from matching the start of old12.
  const typeOn = (text: string) => text.replace(new RegExp(`${word}(?!\\d)`), `${word} more`)
  // The rebased snapshot has to gain the new typing and nothing else. Had a change of the tool
  // slipped into it, that change would no longer differ from the page and so would not be pending.
  expect(rebaseReviewSnapshot(typed, merged, typeOn(merged), REL), `${word} in ${context}`).toBe(typeOn(typed))
  return merged
}

test.each(seedsWith(1, 4071, 381283))('random edits of lists: no word is lost, none stands twice, seed %i', (seed) => {
  const random = seededRandom(seed)
  const fresh = wordMaker(random)
  type Item = { words: string; items: Item[] }
  // An item gets no nested items or two, and `depth` ends the recursion: with 2, a list is at most
  // three levels deep.
  const newItem = (author: string, depth: number): Item => ({
    words: fresh(author),
    items: depth > 0 ? Array.from({ length: random.pick([0, 0, 2]) }, () => newItem(author, depth - 1)) : [],
  })
  // Each item becomes none, one or two. The choices are all built before one is picked, so words
  // of the others are used up and leave gaps in the numbers, which does no harm because the checks
  // read the written text.
  const edited = (items: Item[], author: string): Item[] =>
    items.flatMap(({ words, items }) => {
      const kept = { words, items: edited(items, author) }
      const longer = { ...kept, words: `${words} ${fresh(author)}` }
      return random.pick([[kept], [kept], [kept], [longer], [newItem(author, 1), kept], [kept, newItem(author, 0)], []])
    })
  const written = (items: Item[], marker: string, indent = ''): string =>
    items
      .map(({ words, items }, index) => {
        // Nested items are indented by the width of the list mark, three spaces for '1.' and two
        // for '-', also in a task list. Three are enough because numbers stay below 10: a page
        // starts with at most four items, and an edit at most doubles them.
        const mark = marker === '1.' ? `${index + 1}.` : marker
        return `${indent}${mark} ${words}\n${written(items, marker, `${indent}${marker === '1.' ? '   ' : '  '}`)}`
      })
      .join('')

  for (let round = 0; round < 150; round++) {
    const marker = random.pick(['-', '1.', '- [ ]'])
    // The two paragraphs keep the page from being empty when an edit removes the whole list.
    const page = (items: Item[]) => `first\n\n${written(items, marker)}\nlast\n`
    const items = Array.from({ length: 1 + random.below(4) }, () => newItem('old', 2))
    expectBothKept(random, page(items), page(edited(items, 'mine')), page(edited(items, 'tool')))
  }
})

test.each(seedsWith(1, 142960, 191608))(
  'random edits of tables: each word stands once, under its header, seed %i',
  (seed) => {
    const random = seededRandom(seed)
    const fresh = wordMaker(random)
    type Rows = string[][]
    // Each edit returns new arrays and leaves its input alone, since both authors start from the
    // same rows. The guards on removal keep a header, one more row and one column, without which
    // `edited` would have no place left to draw.
    const edits: Array<(rows: Rows, row: number, column: number, author: string) => Rows> = [
      (rows, row, column, author) => rows.with(row, (rows[row] ?? []).with(column, fresh(author))),
      (rows, row, column, author) =>
        rows.with(row, (rows[row] ?? []).with(column, `${rows[row]?.[column]} ${fresh(author)}`)),
      (rows, row, _column, author) =>
        rows.toSpliced(
          row,
          0,
          (rows[0] ?? []).map(() => fresh(author)),
        ),
      (rows, row) => (rows.length > 2 ? rows.toSpliced(row, 1) : rows),
      (rows, _row, column, author) => rows.map((cells) => cells.toSpliced(column, 0, fresh(author))),
      (rows, _row, column) => rows.map((cells) => (cells.length > 1 ? cells.toSpliced(column, 1) : cells)),
    ]
    function edited(rows: Rows, author: string): Rows {
      const some = Array.from({ length: random.below(4) }, () => random.pick(edits))
      // Places are drawn from the table as it is by then, because an earlier edit may have changed
      // its size. Rows count from 1, so no header is reworded; otherwise a word could stand under
      // different header texts in the version and in the result, and the comparison by header
      // would fail.
      return some.reduce(
        (now, edit) => edit(now, 1 + random.below(now.length - 1), random.below(now[0]?.length ?? 0), author),
        rows,
      )
    }
    const written = ([header = [], ...rows]: Rows) =>
      [header, header.map(() => '---'), ...rows].map((cells) => `| ${cells.join(' | ')} |\n`).join('')
    function newWordsWithHeaders(text: string): string[] {
      // Splitting at the bars gives header and rows the same offset, so a cell and its header
      // share an index.
      const [header = [], ...rows] = text.split('\n').map((line) => line.split('|'))
      const found = rows.flatMap((cells) =>
        cells.flatMap((cell, column) => wordsIn(cell).map((word) => `${header[column]}${word}`)),
      )
      // An entry ends with the word itself, so this drops old words even under a new header and
      // keeps new words under an old one. Sorting makes the order of rows and columns irrelevant.
      return found.filter((entry) => !/old\d+$/.test(entry)).sort()
    }

    for (let round = 0; round < 150; round++) {
      const rows = Array.from({ length: 2 + random.below(3) }, () => ['old', 'old', 'old'].map(fresh))
      const [typed, rewritten] = [written(edited(rows, 'mine')), written(edited(rows, 'tool'))]
      const merged = expectBothKept(random, written(rows), typed, rewritten)
      expect(newWordsWithHeaders(merged), `${typed}${rewritten}${merged}`).toEqual(
        [...newWordsWithHeaders(typed), ...newWordsWithHeaders(rewritten)].sort(),
      )
    }
  },
)

test.each(seedsWith(7, 8, 10))('random changes of whole pages lose no new word, seed %i', (seed) => {
  const random = seededRandom(seed)
  const fresh = wordMaker(random)
  type Block = { form: string; lines: string[] }
  const forms = ['', '## ', '- ', '1. ', '- [ ] ', '> ', '```', ':::note']
  const newBlock = (author: string): Block => ({
    form: random.pick(forms),
    lines: Array.from({ length: 1 + random.below(3) }, () => fresh(author)),
  })
  // Code and note blocks put their lines between an opening and a closing mark, the latter being
  // the first three characters: ':::note' closes with ':::'. Other forms repeat their mark on
  // every line.
  const written = ({ form, lines }: Block) =>
    /^[`:]/.test(form) ? [form, ...lines, form.slice(0, 3)].join('\n') : lines.map((line) => form + line).join('\n')
  function edited(blocks: Block[], author: string): Block[] {
    const changed = blocks.flatMap((block) => {
      const reworded = { ...block, lines: block.lines.map((line) => `${line} ${fresh(author)}`) }
      const longer = { ...block, lines: [...block.lines, fresh(author)] }
      // The same lines in another form, such as a list that becomes a quote, so that the two sides
      // may disagree on the type of a block.
      const reformed = { ...block, form: random.pick(forms) }
      return random.pick([[block], [block], [reworded], [longer], [reformed], [block, newBlock(author)], []])
    })
    // In one case of four the first block moves to the end, so that a block can be moved by one
    // side and edited by the other.
    return random.below(4) === 0 ? [...changed.slice(1), ...changed.slice(0, 1)] : changed
  }

  for (let round = 0; round < 300; round++) {
    const blocks = Array.from({ length: 1 + random.below(5) }, () => newBlock('old'))
    const page = (some: Block[]) => `${some.map(written).join('\n\n')}\n`
    const [base, typed, rewritten] = [page(blocks), page(edited(blocks, 'mine')), page(edited(blocks, 'tool'))]
    const merged = wordsIn(mergeRewrittenText(base, typed, rewritten, REL) ?? '')
    // Old words are left out because either side may have deleted them. Unlike the tests above,
    // this one accepts a new word that stands twice.
    const lost = wordsIn(typed + rewritten).filter((word) => !word.includes('old') && !merged.includes(word))
    expect(lost, `${base}--- typed\n${typed}--- rewritten\n${rewritten}`).toEqual([])
  }
})
