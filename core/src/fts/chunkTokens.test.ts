/*
 * Runs the real segmenter: blank text gives an empty string, and Latin words become lower-case.
 */
import { expect, test } from 'vitest'
import { ftsTokenize } from './chunkTokens.ts'

test('long Chinese words are also found by the words inside them, unknown names only as a whole', () => {
  expect(ftsTokenize('  \n')).toBe('')
  expect(ftsTokenize('中国科学院 Light  杭研大厦')).toBe('中国 科学 学院 科学院 中国科学院 light 杭研 大厦')
})
