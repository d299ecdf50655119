/*
 * Runs page records through saves, reviews, rewrites and moves, then checks what a scan makes of a
 * given text. Most tests set up a state with the functions of pageState.ts and pass a text to
 * `scanned`, which returns the editors and the changes still pending. A scan also writes to the
 * stored state, so the order of calls within a test is part of what it checks.
 */
import { beforeEach, expect, test } from 'vitest'
import { database, resetWiki } from '../testing/testWiki.ts'
import { attributeAiEdits } from './attribution.ts'
import {
  markPageReviewed,
  markUserEdited,
  markUserRewrite,
  movePageState,
  readReviewState,
  readReviewStates,
  rewritePageState,
  saveReviewSnapshot,
} from './pageState.ts'
import { pendingChanges, reviewStatesFor } from './pendingChanges.ts'

const ROOT = '/wiki'
const REL = 'concepts/Ice.md'
const MOVED = 'concepts/Snow.md'
/**
 * Header, link and last paragraph are separate blocks, so a test can change one of them without
 * touching the others.
 */
const MINE = '---\nstatus: 未解答\n---\n\nSee [[Old]].\n\nMine.\n'
const THEIRS = MINE.replace('Mine.', 'Theirs.')
const relink = (text: string) => text.replace('[[Old]]', '[[New]]')

/** Returns who edited the page, and the new texts of its pending changes, when a scan finds it with this text. */
async function scanned(text: string, rel = REL): Promise<unknown[]> {
  // The scan must come before the state is read, because it may store a snapshot that the
  // comparison below needs.
  const { user, ai } = (await attributeAiEdits(ROOT, [{ rel, text }])).get(rel) ?? {}
  const changes = pendingChanges(await readReviewState(ROOT, rel), text)
  return [[user && 'user', ai && 'ai'].filter(Boolean).join('+'), ...changes.map(({ newText }) => newText)]
}

beforeEach(async () => void (await resetWiki()))

test('a save is stored with its SHA-256, as reviewed', async () => {
  await markUserEdited(ROOT, REL, 'abc')
  expect(await database.rows('wiki_page_state')).toEqual([
    {
      root: ROOT,
      rel: REL,
      edited_by_user: 1,
      edited_by_ai: 0,
      review_snapshot: 'abc',
      reviewed_at: expect.any(Number),
      updated_at: expect.any(Number),
      last_seen_hash: 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad',
    },
  ])
})

test("what others change in the user's page waits for review, except its header", async () => {
  await markUserEdited(ROOT, REL, MINE)
  expect(await scanned(MINE)).toEqual(['user'])
  // The new status alters the fingerprint, hence `ai`, but a header change is filtered out of the
  // pending ones. The flag then stays set, even after the review below.
  expect(await scanned(MINE.replace('未解答', '已回答'))).toEqual(['user+ai'])
  expect(await scanned(THEIRS)).toEqual(['user+ai', 'Theirs.'])
  await markPageReviewed(ROOT, REL, THEIRS)
  expect(await scanned(THEIRS)).toEqual(['user+ai'])
})

test("a page that is wholly the assistant's has nothing to review until the user has saved it", async () => {
  // Rows are keyed by root and path together, so this save must not make the page of the same path
  // under `ROOT` the user's.
  await markUserEdited('/another wiki', REL, MINE)
  expect(await scanned(MINE)).toEqual(['ai'])
  await saveReviewSnapshot(ROOT, REL, MINE)
  expect(await scanned(THEIRS)).toEqual(['ai'])
  // Only now is the user flag set, with THEIRS as the snapshot, so going back to MINE counts as a
  // change.
  await markUserEdited(ROOT, REL, THEIRS)
  expect(await scanned(MINE)).toEqual(['user+ai', 'Mine.'])
})

test('a page of the user without a snapshot gets one from the next scan', async () => {
  await markUserEdited(ROOT, REL, MINE)
  // Set by SQL, since `markUserEdited` stores a snapshot with every save.
  await database.connection.execute('UPDATE wiki_page_state SET review_snapshot = NULL')
  await scanned(MINE)
  expect(await scanned(THEIRS)).toEqual(['user+ai', 'Theirs.'])
})

test('a save with a rebased snapshot leaves changes pending, and of two quick saves the later counts', async () => {
  // Hashing five million characters takes longer than hashing the short page. Without the queue,
  // the first save could be stored last and win.
  await Promise.all([markUserEdited(ROOT, REL, 'long '.repeat(1e6)), markUserEdited(ROOT, REL, THEIRS, MINE)])
  expect(await scanned(THEIRS)).toEqual(['user', 'Theirs.'])
})

const rewrites: Record<string, (before: string) => Promise<void>> = {
  'for the user': (before) => markUserRewrite(ROOT, REL, { before, after: relink(before) }, { transform: relink }),
  'by a migration': (before) => rewritePageState(ROOT, REL, { before, after: relink(before) }, relink),
}

for (const [name, rewrite] of Object.entries(rewrites)) {
  test.each<[string, string, boolean, string[]]>([
    ['nothing is pending', MINE, true, ['user']],
    ['a change is pending', THEIRS, true, ['user+ai', 'Theirs.']],
    ['no scan has seen the change yet', THEIRS, false, ['user+ai', 'Theirs.']],
  ])(`a link rewritten ${name} neither accepts nor adds a change when %s`, async (_, before, wasScanned, expected) => {
    await markUserEdited(ROOT, REL, MINE)
    // Without this scan the stored fingerprint is still that of MINE, so the rewrite itself must
    // not hide that THEIRS came from outside.
    if (wasScanned) await scanned(before)
    await rewrite(before)
    expect(await scanned(relink(before))).toEqual(expected)
  })
}

test("a rewrite for the user makes the page the user's too; a migration does not", async () => {
  await scanned(MINE)
  await rewrites['by a migration']?.(MINE)
  expect(await readReviewState(ROOT, REL)).toMatchObject({ editedByUser: false, reviewSnapshot: null })
  await rewrites['for the user']?.(MINE)
  expect(await readReviewState(ROOT, REL)).toMatchObject({ editedByUser: true, reviewSnapshot: relink(MINE) })
})

// In the second case fingerprint and snapshot both match `from` and follow to `to`, so nothing is
// pending. In the third neither matches THEIRS, so both stay at MINE and the change still shows.
test.each<[string, () => Promise<void>, string, string[]]>([
  [
    'a rename',
    () =>
      markUserRewrite(ROOT, MOVED, { before: THEIRS, after: relink(THEIRS) }, { transform: relink, movedFrom: REL }),
    relink(THEIRS),
    ['user+ai', 'Theirs.'],
  ],
  ['a migration', () => movePageState(ROOT, REL, MOVED, { from: MINE, to: THEIRS }), THEIRS, ['user']],
  [
    'a migration of a changed page',
    () => movePageState(ROOT, REL, MOVED, { from: THEIRS, to: THEIRS }),
    THEIRS,
    ['user+ai', 'Theirs.'],
  ],
])('the state moves with the page in %s', async (_, move, text, expected) => {
  await markUserEdited(ROOT, REL, MINE)
  await move()
  expect(await scanned(text, MOVED)).toEqual(expected)
  expect([...(await readReviewStates(ROOT)).keys()]).toEqual([MOVED])
})

test('excerpts and pages that the user never edited get no review mark', async () => {
  for (const rel of ['changed', 'same', 'excerpt']) await markUserEdited(ROOT, rel, rel === 'same' ? THEIRS : MINE)
  const pages = ['changed', 'same', 'excerpt', 'unknown'].map(
    (rel) => ({ rel, type: rel === 'excerpt' ? 'excerpt' : 'concept', text: THEIRS }) as const,
  )
  // `excerpt` differs from its snapshot but is dropped for its type, and `unknown` has no row, so
  // both are absent instead of `clean`.
  expect(Object.fromEntries(reviewStatesFor(pages, await readReviewStates(ROOT)))).toEqual({
    changed: 'dirty',
    same: 'clean',
  })
})
