/*
 * Calls the media parser directly: only the last extension leaves the title, and the path keeps
 * its upper-case ending.
 */
import { expect, test } from 'vitest'
import { mediaParser } from './mediaParser.ts'

test('a recording is not copied into the library: its path is stored', async () => {
  const media = await mediaParser.quickParse({ type: 'path', path: '/talks/lecture.final.MP4' })
  expect(media).toMatchObject({ title: 'lecture.final', format: 'transcript', mediaPath: '/talks/lecture.final.MP4' })
})
