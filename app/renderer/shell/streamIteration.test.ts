import { expect, test } from 'vitest'
import { makeStreamsIterable } from './streamIteration.ts'

test('a stream can be walked through where the browser cannot do it, and left early', async () => {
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
