/*
 * Gives textParser files made from raw bytes and compares the decoded text. The parser never
 * learns which encoding a row is in; that name only labels the test.
 */
import { expect, test } from 'vitest'
import type { ImportInput } from '../source.ts'
import { textParser } from './textParser.ts'

const file = (path: string, ...content: BlobPart[]): ImportInput => ({
  type: 'file',
  path,
  file: new File(content, path),
})
const read = (input: ImportInput) => textParser.quickParse(input)

// "春天" and "café" as programs of the time wrote them.
test.each<[string, number[], string]>([
  ['UTF-8', [0xe6, 0x98, 0xa5, 0xe5, 0xa4, 0xa9], '春天'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0xe6, 0x98, 0xa5], '春'],
  ['GBK', [0xb4, 0xba, 0xcc, 0xec], '春天'],
  ['UTF-16', [0xff, 0xfe, 0x25, 0x66, 0x29, 0x59], '春天'],
  ['big-endian UTF-16', [0xfe, 0xff, 0x66, 0x25], '春'],
  ['a western encoding', [0x63, 0x61, 0x66, 0xe9], 'café'],
  [
    'UTF-8 with one damaged character in many',
    [...Array(20).fill([0xe6, 0x98, 0xa5]).flat(), 0xe6],
    `${'春'.repeat(20)}\ufffd`,
  ],
])('a text in %s is read', async (_encoding, bytes, text) => {
  // The mark at the start must not show up in the text. One damaged character must become U+FFFD
  // and not send the other twenty to another encoding.
  expect((await read(file('a.txt', Uint8Array.from(bytes)))).rawText).toBe(text)
})

// The same Chinese sentence stands here in two encodings, so the bytes alone must decide between
// them.
test.each([
  ['Brücke', 'cp1252', '4272fc636b65'],
  ['Größe', 'cp1252', '4772f6df65'],
  ['L’été à Besançon, « déjà »', 'cp1252', '4c92e974e920e020426573616ee76f6e2c20ab2064e96ae020bb'],
  ['Use Java和C, or 中文', 'gbk', '557365204a617661bacd432c206f7220d6d0cec4'],
  ['湖水為什麼變綠了，這是一個謎。', 'gbk', 'bafecbae9ee9cab2fc4ed783be47c1cba3acdf40cac7d2bb8280d669a1a3'],
  ['湖水為什麼變綠了，這是一個謎。', 'big5', 'b4f2a4f4acb0a4b0bbf2c5dcbaf1a446a141b36fac4fa440add3c1bca143'],
  ['吾輩は猫である。カタカナ', 'shift_jis', '8ce1947982cd944c82c582a082e98142834a835e834a8369'],
  ['나는 고양이다. 이름은 없다.', 'euc-kr', 'b3aab4c220b0edbee7c0ccb4d92e20c0ccb8a7c0ba20bef8b4d92e'],
  ['Озеро весной становится зелёным', 'cp1251', 'cee7e5f0ee20e2e5f1edeee920f1f2e0edeee2e8f2f1ff20e7e5ebb8edfbec'],
])('"%s" in %s is not taken for another encoding', async (text, _encoding, hex) => {
  // Two hex digits make one byte: "4272fc636b65" becomes six bytes, and fc is the ü of "Brücke".
  const bytes = Uint8Array.from(hex.match(/../g) ?? [], (byte) => Number.parseInt(byte, 16))
  expect((await read(file('a.txt', bytes))).rawText).toBe(text)
})

test('a text file is stored as it is, whatever looks like markup in it', async () => {
  const text = ' 一\r\n\r\n  二 & 三\n\tList<T> <img src="https://a.org/1.png">'
  // The folder and the last extension go, but the inner dot stays, and the capitals of the
  // extension make no difference.
  const light = file('/notes/on.light.TXT', text)
  expect(await read(light)).toEqual({
    title: 'on.light',
    author: '',
    language: '',
    coverData: null,
    toc: [],
    format: 'article',
    rawText: text,
  })
  // The deep parse returns the length alone, since the quick parse has already delivered the text.
  expect(await textParser.deepParse?.(light)).toEqual({ totalChars: text.length })
})
