/*
 * Checks how stored sentences become blocks, how a playback time finds its block, and how the
 * listening position is kept. The tests about blocks write rows to the test database and read them
 * back through `loadTranscriptBlocks`, so the query and the grouping are tested together. Each
 * test starts from a reset library that holds the one recording `talk`, and the inserted rows and
 * the stored position both belong to it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { database, resetLibrary } from '../testing/testLibrary.ts'
import {
  findBlockAt,
  formatTimecode,
  getTranscriptPosition,
  loadTranscriptBlocks,
  saveTranscriptPosition,
} from './transcriptService.ts'

beforeEach(() => resetLibrary([{ id: 'talk', format: 'transcript' }]))

type Sentence = [text: string, cleanText: string | null, paragraph: number | null, speaker: number | null]

async function blocksOf(...sentences: Sentence[]) {
  // The place in the list gives the number and the times: sentence 2 runs from 2000 to 2900 ms.
  const rows = sentences.map(([text, clean_text, paragraph, speaker_id], idx) => ({
    book_id: 'talk',
    idx,
    start_ms: idx * 1000,
    end_ms: idx * 1000 + 900,
    text,
    clean_text,
    paragraph,
    speaker_id,
  }))
  await database.insert('transcript_segments', rows)
  return loadTranscriptBlocks('talk')
}

// The blank clean text of the second sentence falls back to the raw "is still". "Why?" shares
// paragraph 0 but has another speaker, and the last sentence keeps the speaker but changes the
// paragraph, so each begins a block.
test('sentences of one paragraph and one speaker belong together', async () => {
  expect(
    await blocksOf(
      ['a lake', 'A lake.', 0, 0],
      ['is still', ' ', 0, 0],
      ['why', 'Why?', 0, 1],
      ['it is deep', 'It is deep.', 1, 1],
    ),
  ).toEqual([
    { startMs: 0, endMs: 1900, text: 'A lake. is still', segIdxStart: 0, speakerId: 0 },
    { startMs: 2000, endMs: 2900, text: 'Why?', segIdxStart: 2, speakerId: 1 },
    { startMs: 3000, endMs: 3900, text: 'It is deep.', segIdxStart: 3, speakerId: 1 },
  ])
})

test('each sentence stands alone while there are no paragraphs', async () => {
  const blocks = await blocksOf(['湖', null, null, null], ['很静', null, null, null])
  expect(blocks.map(({ text }) => text)).toEqual(['湖', '很静'])
})

test.each([
  ['It froze in 1963.', '“Why?” he asked.', 'It froze in 1963. “Why?” he asked.'],
  ['湖很静。', '水很深。', '湖很静。水很深。'],
  ['它叫 Walden。', 'It is deep.', '它叫 Walden。It is deep.'],
  ['It is deep.', '很静。', 'It is deep.很静。'],
  ['他说“好”', '“行。”', '他说“好”“行。”'],
])('the sentences "%s" and "%s" are joined to "%s"', async (first, second, joined) => {
  expect(await blocksOf([first, null, 0, null], [second, null, 0, null])).toMatchObject([{ text: joined }])
})

test('the block that is spoken at a time is the last one that has begun by then', () => {
  const blocks = [2000, 5000, 9000].map((startMs) => ({ startMs }) as never)
  expect([1999, 2000, 4999, 5000, 1e9].map((ms) => findBlockAt(blocks, ms))).toEqual([-1, 0, 0, 1, 2])
  expect(findBlockAt([], 0)).toBe(-1)
})

// 3,723,000 ms are 3723 seconds, which is 62 minutes and 3 seconds. A negative time is raised to
// 0.
test('a time past the hour is still shown in minutes and seconds', () => {
  expect([59_999, 3_723_000, -1].map(formatTimecode)).toEqual(['00:59', '62:03', '00:00'])
})

test('the position is stored in whole milliseconds, and a damaged one means the beginning', async () => {
  expect(await getTranscriptPosition('talk')).toBe(0)
  await saveTranscriptPosition('talk', 1234.6)
  await saveTranscriptPosition('talk', 5678.4)
  // The second save replaces the first, so one row remains, and 5678.4 is rounded to 5678.
  expect(await database.rows('settings')).toEqual([{ key: 'transcript_pos:talk', value: '5678' }])
  expect(await getTranscriptPosition('talk')).toBe(5678)
  for (const value of ['-3', 'soon', 'Infinity']) {
    await database.connection.execute('UPDATE settings SET value = ?', [value])
    expect(await getTranscriptPosition('talk')).toBe(0)
  }
  // Without the stubbed globals a save must still resolve, and a load must give an empty list
  // instead of rejecting.
  vi.unstubAllGlobals()
  await saveTranscriptPosition('talk', 1)
  expect(await loadTranscriptBlocks('talk')).toEqual([])
})
