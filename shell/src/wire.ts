// How values travel between a page and the main process: JSON, with byte arrays left raw behind it.
// Both functions are also sent to the page as their own source text, so they use nothing outside themselves.

/** A value that JSON cannot carry, with the way to its place: raw bytes behind the head, or a big integer's digits. */
type Taken = { path: string[]; start: number; length: number } | { path: string[]; digits: string }

/** Plain text where there are no bytes; else the head's length, the head and the bytes in one buffer. */
export function encodeMessage(message: unknown): string | Uint8Array<ArrayBuffer> {
  const taken: Taken[] = []
  const pieces: Uint8Array[] = []
  let size = 0

  // Copies only the records on the way to a taken value. JSON.stringify alone would write bytes out as numbers.
  function take(value: unknown, path: string[]): unknown {
    if (typeof value === 'bigint') {
      taken.push({ path, digits: String(value) })
      return null
    }
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      const bytes =
        value instanceof ArrayBuffer
          ? new Uint8Array(value)
          : new Uint8Array(value.buffer, value.byteOffset, value.byteLength)
      taken.push({ path, start: size, length: bytes.length })
      pieces.push(bytes)
      size += bytes.length
      return null
    }
    let copy: Record<string, unknown> | undefined
    for (const [key, member] of Object.entries(value)) {
      if (typeof member !== 'bigint' && (typeof member !== 'object' || member === null)) continue
      const rest = take(member, [...path, key])
      if (rest === member) continue
      copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>
      copy[key] = rest
    }
    return copy ?? value
  }

  const rest = take(message, [])
  const head = JSON.stringify(taken.length > 0 ? { taken, message: rest } : { message: rest })
  if (size === 0) return head
  const headBytes = new TextEncoder().encode(head)
  const buffer = new Uint8Array(4 + headBytes.length + size)
  new DataView(buffer.buffer).setUint32(0, headBytes.length)
  buffer.set(headBytes, 4)
  let offset = 4 + headBytes.length
  for (const piece of pieces) {
    buffer.set(piece, offset)
    offset += piece.length
  }
  return buffer
}

export function decodeMessage(data: string | ArrayBuffer | Uint8Array): unknown {
  let head: { taken?: Taken[]; message: unknown }
  let raw = new Uint8Array()
  if (typeof data === 'string') {
    head = JSON.parse(data)
  } else {
    const bytes = data instanceof ArrayBuffer ? new Uint8Array(data) : data
    const headLength = new DataView(bytes.buffer, bytes.byteOffset).getUint32(0)
    head = JSON.parse(new TextDecoder().decode(bytes.subarray(4, 4 + headLength)))
    raw = bytes.subarray(4 + headLength) as typeof raw
  }
  for (const item of head.taken ?? []) {
    // biome-ignore lint/suspicious/noExplicitAny: walks records of any shape
    let place: any = head
    const path = ['message', ...item.path]
    const last = path.pop() as string
    for (const key of path) {
      if (!Object.hasOwn(place, key)) throw new Error('Damaged message')
      place = place[key]
    }
    if (!Object.hasOwn(place, last)) throw new Error('Damaged message')
    // A copy, so that a buffer handed on holds these bytes and nothing else.
    place[last] = 'digits' in item ? BigInt(item.digits) : raw.slice(item.start, item.start + item.length)
  }
  return head.message
}
