/*
 * Checks how a written name finds a thing under the four uses, from the loosest to the strictest.
 * The names are plain strings, so `String` serves as the function that reads an item's name. One
 * table expects the same result from every use, and the next lists which uses accept a pair of
 * query and name. The other tests cover what is suggested after a miss, when a query is ambiguous,
 * and mentions in running text.
 */
import { expect, test } from 'vitest'
import { closest, isNamed, matchByName, mentions, type NameUse } from './matchByName.ts'

/**
 * Keep the order from loosest to strictest: `ALL_BUT_REMOVE` cuts off the last, and the expected
 * lists below follow this order.
 */
const USES: readonly NameUse[] = ['read', 'write', 'move', 'remove']
const ALL_BUT_REMOVE = USES.slice(0, -1)

test.each<[string, string, string[], string | undefined, string[]]>([
  ['the exact name before a longer one', 'tide', ['Tide Atlas', 'Tide'], 'Tide', []],
  ['a name with a no-break space', 'tide atlas', ['Tide\u00a0Atlas', 'Tide'], 'Tide\u00a0Atlas', []],
  ['the same spelling before another case', 'ai', ['AI', 'ai'], 'ai', []],
  ['nothing for an empty name, not even a thing without a name', ' ', ['', 'Tide'], undefined, []],
  ['several, shortest first', 'tide', ['Before the Tide', 'Tide Atlas'], undefined, ['Tide Atlas', 'Before the Tide']],
  ['a typo, closest first', 'tidd', ['Moon', 'Tin', 'Tide'], undefined, ['Tide', 'Tin']],
  ['a blank query', ' ', ['Tide'], undefined, []],
  ['a thing without a name', 'Moon', ['', 'Tide'], undefined, []],
])('every call finds %s', (_name, query, names, hit, candidates) => {
  // `isAmbiguous` is not compared, since it differs by use. For "tide" with two longer names,
  // `remove` means neither and ranks them by similarity (0.5 before about 0.35), while the others
  // find both and put the shortest first; the candidates come out the same.
  for (const use of USES) expect(matchByName(use, query, names, String)).toMatchObject({ hit, candidates })
})

/** Each row has a query, a name, and the uses for which the query can mean the name. */
test.each<[string, string, readonly NameUse[]]>([
  ['AI', 'Mountain lakes', []],
  ['Rainfall', 'AI', []],
  ['Introduction to Algorithms', 'Go', []],
  ['Go to sleep', 'Go', ['read']],
  ['Go', 'Goethe', ['read', 'write']],
  ['Intro', 'Introduction to Algorithms', ['read', 'write']],
  ['algorithm', 'Introduction to Algorithms', ['read', 'write']],
  ['Algorithms', 'Introduction to Algorithms', ALL_BUT_REMOVE],
  ['Memory and dreams', 'Memory', ['read']],
  ['记忆与梦', '记忆', ['read']],
  ['记忆', '记忆与梦', ['read', 'write']],
  ['记忆与梦', '记忆与梦', USES],
  ['海', '上海', ['read', 'write']],
  ['AI', 'AI笔记', ['read', 'write']],
  ['笔记', 'AI 笔记', ALL_BUT_REMOVE],
  ['Sleep', 'Sleep 睡眠', ALL_BUT_REMOVE],
  ['AI 笔记与想法', 'AI 笔记', ['read']],
  ['cke', 'Brücke', []],
  ['Brü', 'Brücke', ['read', 'write']],
  ['Rhein-Brü', 'Rhein-Brücke', ['read', 'write']],
  ['caf', 'Cafe\u0301 am Rhein', ['read', 'write']],
  ['café', 'Cafe\u0301 am Rhein', ALL_BUT_REMOVE],
  ['C', 'C++', ['read', 'write']],
  ['D', 'Vitamin D', ALL_BUT_REMOVE],
  ['GPT-4', 'GPT-4.5', ['read', 'write']],
  ['2024', '2024年总结', ['read', 'write']],
  ['Memory', 'Dreams: "Memory", and more', ['read', 'write']],
])('"%s" means "%s" for %j', (query, name, uses) => {
  expect(USES.filter((use) => isNamed(use, query, name))).toEqual(uses)
})

test('names that are not close enough for a change are still suggested', () => {
  const change = (query: string, names: string[]) => matchByName('write', query, names, String)
  const none = { hit: undefined, isAmbiguous: false }
  const many = ['Introduction to Algebra', 'Intro to Rhythms', 'Algorithm design', 'Logarithms', 'Rhythm', 'Induction']
  // "Go" scores only 2/26, but it is contained in "algorithms", and contained names come before
  // all that are merely similar. Without that rule the limit of five would cut it off.
  expect(change('Introduction to Algorithms', [...many, 'Go']).candidates[0]).toBe('Go')
  // "R" shares no pair of characters with "Birds", so its score is 0; it is kept only because the
  // name contains it.
  expect(change('R', ['Birds', 'Moon'])).toEqual({ ...none, candidates: ['Birds'] })
  expect(change('Memory and dreams', ['Memory', 'Dreams'])).toEqual({ ...none, candidates: ['Memory', 'Dreams'] })
  expect(matchByName('read', 'Memory and dreams', ['Memory', 'Dreams'], String).isAmbiguous).toBe(true)
})

test('a move finds nothing if a reading call would have to ask the user', () => {
  const names = ['Sleep and dreams', 'Sleepless nights']
  // Only "Sleep and dreams" has "Sleep" as a whole word, but a reading call finds both names.
  // `matchByName` demands a single readable item as well, so the move gets suggestions instead of
  // a hit.
  expect(matchByName('move', 'Sleep', names, String)).toEqual({
    hit: undefined,
    isAmbiguous: false,
    candidates: closest('Sleep', names, String),
  })
})

test('a deletion that comes twice takes no second thing, though a unique part is enough for any other call', () => {
  const hits = (names: string[]) => USES.map((use) => matchByName(use, 'Sleep', names, String).hit)
  expect(hits(['Sleep', 'Sleep research'])).toEqual(['Sleep', 'Sleep', 'Sleep', 'Sleep'])
  // The state after "Sleep" was deleted: the repeated `remove` must not fall through to the longer
  // name.
  expect(hits(['Sleep research'])).toEqual(['Sleep research', 'Sleep research', 'Sleep research', undefined])
})

test('a text mentions a name only as a separate word', () => {
  // "Go" fails because "Good" runs on after it. The hyphen and the apostrophe end a word, and a
  // Han character needs no boundary.
  expect(
    ['Go', 'AI', '梦', 'Einstein'].filter((name) => mentions("Good AI-made art, Einstein's 白日梦", name)),
  ).toEqual(['AI', '梦', 'Einstein'])
})
