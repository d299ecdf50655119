/*
 * Files sources into topics and takes them out in a test wiki folder, then hands the returned
 * changes to `revertBooksTopics` and compares which topic lists what, and in which order. Each
 * test starts from the same three topics, A with x and y, B with z and C with none, unless it
 * resets the folder itself. Several tests change the pages between an operation and its undo,
 * since Undo works on the pages as they are then.
 */
import { beforeEach, expect, test } from 'vitest'
import { i18n } from '../../i18n/index.ts'
import { registerPageWriter } from '../pageWriteHolds.ts'
import { renameTopic } from '../rename/renamePage.ts'
import { markUserEdited, readReviewState } from '../review/pageState.ts'
import { sourcesByTopic, topicFilesOf } from '../testing/testTopics.ts'
import { resetWiki, type TestWiki } from '../testing/testWiki.ts'
import { useWikiIndexStore } from '../useWikiIndexStore.ts'
import { useWikiStore } from '../useWikiStore.ts'
import { deleteFile } from '../wikiService.ts'
import { moveBooksToTopic, revertBooksTopics, setBooksTopics } from './bookTopics.ts'
import { topicRelsByBook } from './topicRelations.ts'

const [A, B, C] = ['questions/A.md', 'questions/B.md', 'questions/C.md']
const A_FILE = 'questions/A.tiptap.json'
const BEFORE = { A: ['x', 'y'], B: ['z'], C: [] }
/**
 * The comment and the empty list in the front matter are there to show that Undo gives back the
 * exact text.
 */
const C_TEXT = '---\n# mine\nbook_ids: []\n---\n\nAn older topic.\n'
let wiki: TestWiki

beforeEach(async () => {
  wiki = await resetWiki({ ...topicFilesOf({ A: BEFORE.A, B: BEFORE.B }), [C]: C_TEXT })
})

/**
 * Replaces the folders and placements in topic A's JSON file directly, and keeps its other keys. A
 * placement maps `book:` and the source's id to a folder's id or to null.
 */
function setMaterials(folderIds: string[], placements: Record<string, string | null>): void {
  const folders = folderIds.map((id) => ({ id, name: id, parentId: null }))
  wiki.write(A_FILE, JSON.stringify({ ...JSON.parse(wiki.read(A_FILE)), materials: { folders, placements } }))
}
const placementsOfA = () => JSON.parse(wiki.read(A_FILE)).materials.placements

test('a move takes the sources from their topics, shows in the index at once, and can be undone', async () => {
  const changes = await moveBooksToTopic(wiki.root, ['new', 'y', 'z', 'y'], C)
  expect(sourcesByTopic(wiki)).toEqual({ A: ['x'], B: [], C: ['new', 'y', 'z'] })
  expect(topicRelsByBook(useWikiIndexStore.getState().index).get('y')).toEqual([C])
  // Source y is already in C and in no other topic, so no page is written and there is no change
  // to undo.
  expect(await moveBooksToTopic(wiki.root, ['y'], C)).toEqual([])
  await revertBooksTopics(wiki.root, changes)
  expect([sourcesByTopic(wiki), wiki.read(C)]).toEqual([BEFORE, C_TEXT])
})

test('Undo puts the sources back in their old order, and leaves alone what was filed or removed since', async () => {
  wiki = await resetWiki(topicFilesOf({ A: ['a', 'b', 'c', 'd', 'e', 'f'], B: [] }))
  const before = sourcesByTopic(wiki)
  await revertBooksTopics(wiki.root, await moveBooksToTopic(wiki.root, ['e', 'a', 'b', 'f'], B))
  expect(sourcesByTopic(wiki)).toEqual(before)

  // A goes from a, b, e to a, b, e, new and then to a, e, new. Undo has to fit c, d and f in
  // between at their old places, without bringing b back or dropping new.
  const changes = await moveBooksToTopic(wiki.root, ['d', 'c', 'f'], B)
  await setBooksTopics(wiki.root, ['new'], [A], [])
  await setBooksTopics(wiki.root, ['b'], [], [A])
  await revertBooksTopics(wiki.root, changes)
  expect(sourcesByTopic(wiki)).toEqual({ A: ['a', 'c', 'd', 'e', 'f', 'new'], B: [] })
})

test('sources filed at the same moment all arrive, and a source that is moved twice ends in one topic', async () => {
  const move = (id: string, rel: string) => moveBooksToTopic(wiki.root, [id], rel)
  // The moves run in turn, and each looks up the topics when its turn comes. The third therefore
  // finds x in B, no longer in A, and takes it out there.
  await Promise.all([move('x', B), move('y', B), move('x', C)])
  expect(sourcesByTopic(wiki)).toEqual({ A: [], B: ['z', 'y'], C: ['x'] })
})

test('setting the topics of sources touches no other topic, and accepts one target at most', async () => {
  await expect(setBooksTopics(wiki.root, ['x'], [B, C], [])).rejects.toThrow()
  expect(wiki.calls).toEqual([])
  // B is in both lists, and removal wins, which leaves C as the one target. A is not named, so x
  // stays there too.
  await setBooksTopics(wiki.root, ['x', 'z'], [C, B], [B])
  expect(sourcesByTopic(wiki)).toEqual({ A: ['x', 'y'], B: [], C: ['x', 'z'] })

  // Topic A listed source x all along, so x has not been filed elsewhere since.
  await revertBooksTopics(wiki.root, await setBooksTopics(wiki.root, ['x'], [], [C]))
  expect(sourcesByTopic(wiki).C).toEqual(['x', 'z'])
})

// The pages are written in the order C, A, B. A failure at C comes before any write, one at A has
// to take back C, and one at B both others.
test.each([A, B, C])('a move that cannot write %s changes nothing', async (rel) => {
  wiki.fail('wiki_write_file', rel)
  await expect(moveBooksToTopic(wiki.root, ['x', 'z'], C)).rejects.toThrow('disk failure')
  expect(sourcesByTopic(wiki)).toEqual(BEFORE)
})

test('Undo leaves a source where it has been filed since', async () => {
  setMaterials(['f'], { 'book:x': 'f' })
  const changes = await moveBooksToTopic(wiki.root, ['x', 'y'], B)
  await moveBooksToTopic(wiki.root, ['x'], C)
  await revertBooksTopics(wiki.root, changes)
  // Source x is in C now, so neither its listing nor its folder placement returns to A; y goes
  // back as usual.
  expect([sourcesByTopic(wiki), placementsOfA()]).toEqual([{ A: ['y'], B: ['z'], C: ['x'] }, {}])
})

test('Undo takes a source back from a deleted topic, and fails for one that has a new name', async () => {
  const toC = await moveBooksToTopic(wiki.root, ['x'], C)
  await deleteFile(wiki.root, C)
  // No topic lists x after the deletion, so the missing page has nothing to give up and x can
  // return to A.
  await revertBooksTopics(wiki.root, toC)
  const toB = await moveBooksToTopic(wiki.root, ['y'], B)
  await renameTopic(wiki.root, B, 'D')
  // The renamed topic still lists y. Putting y back into A as well would leave it in two topics,
  // so Undo refuses before it writes.
  await expect(revertBooksTopics(wiki.root, toB)).rejects.toThrow(i18n.t('topics:undoFailed'))
  expect(sourcesByTopic(wiki)).toEqual({ A: ['x'], D: ['z', 'y'] })
})

test('Undo puts a source back into its folder, if that is still there', async () => {
  // Topic A has a placement for `unlisted` without listing it as a source. Taking it out removes
  // the placement, and Undo must bring that back without making it a source.
  setMaterials(['kept', 'gone'], { 'book:x': 'kept', 'book:y': 'gone', 'book:unlisted': null, 'book:other': 'kept' })
  const changes = await setBooksTopics(wiki.root, ['x', 'y', 'unlisted'], [], [A])
  expect(placementsOfA()).toEqual({ 'book:other': 'kept' })
  setMaterials(['kept'], {})
  await revertBooksTopics(wiki.root, changes)
  // The folder `gone` no longer exists, so y returns to the topic without a placement.
  expect([sourcesByTopic(wiki), placementsOfA()]).toEqual([BEFORE, { 'book:x': 'kept', 'book:unlisted': null }])
})

test('an open topic is saved first and told afterwards, and its pending changes stay pending', async () => {
  const reviewed = C_TEXT.replace('An older', 'A reviewed')
  await markUserEdited(wiki.root, C, reviewed)
  // Stands in for an open editor with unsaved text. If the page were read before this save, the
  // typed line would be missing from the result.
  const save = async () => {
    wiki.write(C, `${C_TEXT}Just typed.\n`)
    return true
  }
  const stop = registerPageWriter({ root: wiki.root, rel: C, save, onHoldChange() {} })
  // The writer is unregistered even when the move fails, so that it cannot affect a later test.
  await moveBooksToTopic(wiki.root, ['new'], C).finally(stop)
  expect(wiki.read(C)).toBe('---\n# mine\nbook_ids:\n  - new\n---\n\nAn older topic.\nJust typed.\n')
  expect(useWikiStore.getState().lastExternalWrite?.rel).toBe(C)
  // The snapshot differs from the page's text on purpose: had filing the source replaced it, these
  // words would be gone.
  expect((await readReviewState(wiki.root, C))?.reviewSnapshot).toContain('A reviewed topic.')
})
