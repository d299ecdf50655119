/*
 * Reads local inputs through the parser that pickParser chooses for them, so the choice is tested
 * along with the result. The inputs are text files built in memory and one recording given only by
 * its path.
 */
import { expect, test } from 'vitest'
import { pickParser } from './importBook.ts'
import type { ImportInput } from './source.ts'

const file = (path: string, ...content: BlobPart[]): ImportInput => ({
  ...{ type: 'file', path, file: new File(content, path) },
})
const read = (input: ImportInput) => pickParser(input).quickParse(input)

// "春天" and "café" as programs of the time wrote them.
test.each<[string, number[], string]>([
  ['UTF-8', [0xe6, 0x98, 0xa5, 0xe5, 0xa4, 0xa9], '春天'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0xe6, 0x98, 0xa5], '春'],
  ['GBK', [0xb4, 0xba, 0xcc, 0xec], '春天'],
  ['UTF-16', [0xff, 0xfe, 0x25, 0x66, 0x29, 0x59], '春天'],
  ['UTF-16 the other way round', [0xfe, 0xff, 0x66, 0x25], '春'],
  ['a western encoding', [0x63, 0x61, 0x66, 0xe9], 'café'],
  [
    'UTF-8 with one damaged character in many',
    [...Array(20).fill([0xe6, 0x98, 0xa5]).flat(), 0xe6],
    `${'春'.repeat(20)}\ufffd`,
  ],
])('a text in %s is read', async (_encoding, bytes, text) => {
  // The damaged row has 20 whole characters and one lone byte, 61 bytes in all: that byte turns
  // into U+FFFD, and the rest must still be read as UTF-8.
  expect((await read(file('a.txt', Uint8Array.from(bytes)))).rawText).toBe(text)
})

test('a text file is stored as it is, and one with markup in it so that it can be shown', async () => {
  // A bare & does not count as markup, so the blanks, the line breaks and the & must survive; the
  // length is 13.
  const text = ' 一\r\n\r\n  二 & 三'
  const light = file('/notes/on.light.TXT', text)
  expect(await read(light)).toEqual({
    ...{ title: 'on.light', author: '', language: '', coverData: null, toc: [], format: 'article', rawText: text },
  })
  expect(await pickParser(light).deepParse?.(light)).toEqual({ totalChars: text.length })
  // The tag is escaped, so it shows as characters and loads no picture.
  expect((await read(file('a.txt', 'Use <img src="https://a.org/1.png"> here'))).rawText).toBe(
    '<p>Use &lt;img src=&quot;https://a.org/1.png&quot;&gt; here</p>',
  )
})

test('a recording stays where it is', async () => {
  const media = await read({ type: 'path', path: '/talks/lecture.final.MP4' })
  expect(media).toMatchObject({ title: 'lecture.final', format: 'transcript', mediaPath: '/talks/lecture.final.MP4' })
})
