/*
 * Feeds readableText files built in memory. Null means that the bytes can be read as they are;
 * otherwise the decoded and wrapped text is compared.
 */
import { expect, test } from 'vitest'
import { readableText, wrapped } from './readableText.ts'

const read = (name: string, ...content: BlobPart[]) =>
  readableText({ type: 'file', path: name, file: new File(content, name) })
const GBK = Uint8Array.from([0xb4, 0xba, 0xcc, 0xec, 0x0a]) // 春天

// The first row has 51,000 bytes a line, just under the limit of 51,200. It and the long GBK row
// exceed one part of 4 MB, so the check must carry on into the second.
test.each<[string, BlobPart[], string | null]>([
  ['UTF-8 with lines of 50 KB', [`${'湖'.repeat(17_000)}\n`.repeat(90), '水'], null],
  ['an empty file', [], null],
  ['GBK', [GBK], '春天\n'],
  [
    'GBK after megabytes of English',
    ['Ice floats.\n'.repeat(400_000), GBK],
    `${'Ice floats.\n'.repeat(400_000)}春天\n`,
  ],
  ['UTF-16', [Uint8Array.from([0xff, 0xfe, 0x25, 0x66, 0x0a, 0])], '春\n'],
  [
    'UTF-8 that breaks off within a character',
    ['春'.repeat(20), Uint8Array.from([0xe6, 0x98])],
    `${'春'.repeat(20)}\ufffd`,
  ],
])('%s reaches the assistant as a text', async (_name, content, text) => {
  expect(await read('a.txt', ...content)).toBe(text)
})

test('a line too long for the assistant is broken between words, and loses none of them', async () => {
  const line = 'word '.repeat(15_000)
  const text = (await read('a.txt', `Short\r\n${line}`)) ?? ''
  const [first, ...lines] = text.split('\n')
  expect([first, lines.join('')]).toEqual(['Short', line])
  expect(lines.every((piece) => piece.length <= 2000 && piece.endsWith(' '))).toBe(true)
  const emoji = `a${'🌊'.repeat(1500)}`
  // Unit 1999 is the first half of a pair, so the cut moves from 2000 to 1999.
  expect(wrapped(emoji).split('\n')).toEqual([`a${'🌊'.repeat(999)}`, '🌊'.repeat(501)])
})
