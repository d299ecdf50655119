/*
 * Runs `writeReadableText` on real files and compares the copy with the expected text. `read`
 * writes the given pieces to one source file, which each case overwrites, and returns null when no
 * copy was needed.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { writeReadableText } from './readableText.ts'

const GBK = Uint8Array.from([0xb4, 0xba, 0xcc, 0xec, 0x0a]) // 春天

let folder: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-text-'))
})
afterAll(() => rm(folder, { recursive: true }))

async function read(...content: Array<string | Uint8Array>): Promise<string | null> {
  const [path, target] = [join(folder, 'a.csv'), join(folder, 'a.csv.txt')]
  // Strings are stored as UTF-8 and byte arrays as they are, so one file can mix both.
  await writeFile(path, Buffer.concat(content.map((part) => Buffer.from(part as Uint8Array))))
  return (await writeReadableText(path, target)) ? readFile(target, 'utf8') : null
}

// A line of 16,000 characters is exactly at the limit, so it needs no copy. In the GBK case,
// 108,000 bytes of plain English come before the first byte that reveals the encoding.
test.each<[string, Array<string | Uint8Array>, string | null]>([
  ['UTF-8 with lines of 48 KB', [`${'湖'.repeat(16_000)}\n`.repeat(90), '水'], null],
  ['an empty file', [], null],
  ['GBK after much English', ['Ice floats.\n'.repeat(9000), GBK], `${'Ice floats.\n'.repeat(9000)}春天\n`],
  ['UTF-16', [Uint8Array.from([0xff, 0xfe, 0x25, 0x66, 0x0a, 0])], '春\n'],
  ['old text with the line ends of every system', [GBK, 'a\rb\r\nc\r'], '春天\na\nb\nc\n'],
])('the assistant can read %s', async (_name, content, text) => {
  expect(await read(...content)).toBe(text)
})

test('a line that is too long for the assistant is split between words, without losing any', async () => {
  const line = 'word '.repeat(500_000)
  // Every 2000th character is a space, so each part is full; the break after the last one leaves
  // an empty string at the end.
  const [first, ...lines] = (await read(`Short\r\n${line}`))?.split('\n') ?? []
  expect([first, lines.join('')]).toEqual(['Short', line])
  expect(lines.every((part) => part.length <= 2000)).toBe(true)
  expect(lines.slice(0, -1).every((part) => part.endsWith(' '))).toBe(true)
  // The pattern counts whole characters, not UTF-16 units, so no emoji is cut in half.
  const emoji = `a${'🌊'.repeat(15_000)}`
  expect((await read(emoji))?.split('\n').slice(0, 2)).toEqual([`a${'🌊'.repeat(1999)}`, '🌊'.repeat(2000)])
})
