/*
 * Removes the built-in async iterator, installs the replacement and leaves a loop after the first
 * of three chunks: a second loop gets 2 and 3 only if the reader's lock was released without
 * cancelling the stream.
 */
import { expect, test } from 'vitest'
import { makeStreamsIterable } from './streamIteration.ts'

test('`for await` works on a stream in a browser without support for it, also when the loop ends early', async () => {
  Reflect.deleteProperty(ReadableStream.prototype, Symbol.asyncIterator)
  makeStreamsIterable()
  const stream = new ReadableStream<number>({
    start(controller) {
      for (const chunk of [1, 2, 3]) controller.enqueue(chunk)
      controller.close()
    },
  })
  for await (const chunk of stream) {
    if (chunk === 1) break
  }
  const rest: number[] = []
  for await (const chunk of stream) rest.push(chunk)
  expect(rest).toEqual([2, 3])
})
