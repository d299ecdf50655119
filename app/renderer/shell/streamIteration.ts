// Makes `for await` work on readable streams in browsers that do not support it yet.

export function makeStreamsIterable(): void {
  if (Symbol.asyncIterator in ReadableStream.prototype) return
  Object.defineProperty(ReadableStream.prototype, Symbol.asyncIterator, {
    value: chunksOf,
    writable: true,
    configurable: true,
  })
}

async function* chunksOf<T>(this: ReadableStream<T>): AsyncGenerator<T> {
  const reader = this.getReader()
  try {
    for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) yield value as T
  } finally {
    reader.releaseLock()
  }
}
