/*
 * Checks what `serveFile` answers for real files in a temporary folder: the status, the headers,
 * and the bytes that a reader of the answer would get. The folder is filled once before the tests
 * and removed after them, and the tests only read from it, so their order does not matter.
 */
import { createReadStream } from 'node:fs'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { serveFile } from './files.ts'
import type { SchemeAnswer } from './schemes.ts'

let folder: string

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-files-'))
  // The capitals check that the type is found whatever the case of the extension.
  await writeFile(join(folder, 'ten.MP3'), '0123456789')
  await writeFile(join(folder, 'empty.txt'), '')
})
afterAll(() => rm(folder, { recursive: true }))

/**
 * An answer names a part of a file instead of holding its bytes, with both ends inclusive. An
 * empty file gives start 0 and end -1, a range that `createReadStream` would refuse, so it is not
 * opened then.
 */
async function bodyOf({ body }: SchemeAnswer): Promise<string> {
  if (typeof body === 'string') return body
  return body.end < body.start ? '' : text(createReadStream(body.file, body))
}

test.each([
  [undefined, 200, '0123456789', undefined],
  ['bytes=5-', 206, '56789', 'bytes 5-9/10'],
  ['bytes=-3', 206, '789', 'bytes 7-9/10'],
  ['bytes=-30', 206, '0123456789', 'bytes 0-9/10'],
  ['bytes=8-100', 206, '89', 'bytes 8-9/10'],
  ['bytes=10-', 416, '', 'bytes */10'],
  ['bytes=-0', 416, '', 'bytes */10'],
  ['bytes=0-1,4-5', 200, '0123456789', undefined],
  ['bytes=-', 200, '0123456789', undefined],
])('a request for the range %s gets status %i and the bytes "%s"', async (range, status, body, contentRange) => {
  const answer = await serveFile(join(folder, 'ten.MP3'), { range })
  const { headers } = answer
  expect([answer.status, await bodyOf(answer), headers['Content-Range']]).toEqual([status, body, contentRange])
  if (status !== 416) {
    expect([headers['Content-Type'], headers['Content-Length']]).toEqual(['audio/mpeg', String(body.length)])
  }
})

test('an empty file is served, and a folder counts as not found like a missing file', async () => {
  // `bytes=0-` asks for the first byte, which an empty file lacks, hence 416 where the same file
  // without a range gets 200.
  const answers = await Promise.all([
    serveFile(join(folder, 'empty.txt'), {}),
    serveFile(join(folder, 'empty.txt'), { range: 'bytes=0-' }),
    serveFile(folder, {}),
    serveFile(join(folder, 'none'), {}),
  ])
  expect(answers.map(({ status }) => status)).toEqual([200, 416, 404, 404])
  expect(await Promise.all(answers.map(bodyOf))).toEqual(['', '', 'Not found', 'Not found'])
})
