/*
 * Sends values through `writeLetter` and `letterReader` without a connection, and checks that they
 * arrive whole, that damaged paths are refused and that both functions run outside their module.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { letterReader, writeLetter } from './wire.ts'

const bytes = (...values: number[]) => new Uint8Array(values)

function sent(...messages: unknown[]): unknown[] {
  const arrived: unknown[] = []
  const read = letterReader((message) => arrived.push(message))
  // The text goes before its byte arrays, because a text makes the reader drop the bytes it has
  // gathered.
  for (const { text, enclosed } of messages.map(writeLetter)) for (const piece of [text, ...enclosed]) read(piece)
  return arrived
}

test.each([
  ['plain data', { a: [1, 'ä', null, true, { b: -1.5 }] }],
  ['bytes deep inside', { args: ['id', { body: bytes(0, 255), list: [bytes(), { more: bytes(7) }] }] }],
  ['bytes alone', bytes(1, 2, 3)],
  ['a part of a larger buffer', [bytes(1, 2, 3, 4).subarray(1, 3)]],
  ['a big integer', { params: [2n ** 63n, 1] }],
  ['what looks like the wire itself', { taken: [{ path: ['x'], enclosed: 0 }], message: bytes(9) }],
])('%s arrives as it was sent', (_name, value) => {
  // The snapshot shows whether `writeLetter` put its nulls into the sender's own value instead of
  // a copy.
  const before = structuredClone(value)
  // The second message arrives only if the reader has finished the first and started afresh.
  expect(sent(value, 'next')).toEqual([value, 'next'])
  expect(value).toEqual(before)
})

test('a path that is not in the message cannot reach a prototype', () => {
  const taken = [{ path: ['__proto__', 'owned'], digits: '1' }]
  const read = letterReader(() => {})
  // With `enclosed` 0 the text alone completes the letter, so the path is walked at once.
  // `__proto__` is no own property of `{}`, which stops the walk before anything is written.
  expect(() => read(JSON.stringify({ enclosed: 0, taken, message: {} }))).toThrow('Damaged message')
  expect({}).not.toHaveProperty('owned')
})

test('both functions work from their source text alone, as the page receives them', () => {
  // A new context has none of this module's imports or helpers, so a reference to one would throw
  // here.
  const source = `${writeLetter}\n${letterReader}
    let result
    const { text, enclosed } = writeLetter([new Uint8Array([5])])
    const read = letterReader((message) => { result = message[0][0] })
    read(text)
    read(enclosed[0])
    result`
  expect(runInNewContext(source)).toBe(5)
})
