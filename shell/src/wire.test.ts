import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { decodeMessage, encodeMessage } from './wire.ts'

const bytes = (...values: number[]) => new Uint8Array(values)

test.each([
  ['plain data', { a: [1, 'ä', null, true, { b: -1.5 }] }],
  ['bytes deep inside', { args: ['id', { body: bytes(0, 255), list: [bytes(), { more: bytes(7) }] }] }],
  ['bytes alone', bytes(1, 2, 3)],
  ['a big integer', { params: [2n ** 63n, 1] }],
  ['what looks like the wire itself', { taken: [{ path: ['x'], start: 0, length: 1 }], message: bytes(9) }],
])('%s arrives as it was sent', (_name, value) => {
  const before = structuredClone(value)
  expect(decodeMessage(encodeMessage(value))).toEqual(value)
  expect(value).toEqual(before)
})

test('a buffer of Node arrives as plain bytes that own their memory', () => {
  const [received] = decodeMessage(encodeMessage([Buffer.from('hello')])) as [Uint8Array]
  expect(Buffer.from(received.buffer).toString()).toBe('hello')
})

test('a path that is not in the message cannot reach a prototype', () => {
  const hostile = JSON.stringify({ message: {}, taken: [{ path: ['__proto__', 'owned'], digits: '1' }] })
  expect(() => decodeMessage(hostile)).toThrow('Damaged message')
  expect({}).not.toHaveProperty('owned')
})

test('both functions work from their source text alone, as the page receives them', () => {
  const source = `${encodeMessage}\n${decodeMessage}\ndecodeMessage(encodeMessage([new Uint8Array([5])]))[0][0]`
  expect(runInNewContext(source, { TextEncoder, TextDecoder })).toBe(5)
})
