// How values travel between a page and the main process: one JSON text, then each byte array as a message of its own,
// so that large ones are never copied. The functions are also sent to the page as their own source text, so they use
// nothing outside themselves.

export interface Letter {
  text: string
  /** The byte arrays that the text leaves out, in its order. */
  enclosed: Array<Uint8Array<ArrayBuffer>>
}

/** A value that JSON cannot carry, with the path to its place in the message. */
type Taken = { path: string[]; enclosed: number } | { path: string[]; digits: string }

export function writeLetter(message: unknown): Letter {
  const taken: Taken[] = []
  const enclosed: Array<Uint8Array<ArrayBuffer>> = []

  // Copies only the records on the way to a taken value. JSON.stringify alone would write bytes out as numbers.
  function take(value: unknown, path: string[]): unknown {
    if (typeof value === 'bigint') {
      taken.push({ path, digits: String(value) })
      return null
    }
    if (typeof value !== 'object' || value === null) return value
    if (value instanceof ArrayBuffer || ArrayBuffer.isView(value)) {
      taken.push({ path, enclosed: enclosed.length })
      const { buffer, byteOffset, byteLength } = value instanceof ArrayBuffer ? new Uint8Array(value) : value
      enclosed.push(new Uint8Array(buffer as ArrayBuffer, byteOffset, byteLength))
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
  return { text: JSON.stringify({ enclosed: enclosed.length, taken, message: rest }), enclosed }
}

/** Returns a function that takes the arriving pieces and calls `onMessage` for each message that is complete. */
export function letterReader(onMessage: (message: unknown) => void): (data: string | Uint8Array) => void {
  let letter: { enclosed: number; taken: Taken[]; message: unknown } | undefined
  let received: Uint8Array[] = []

  return (data) => {
    if (typeof data === 'string') {
      letter = JSON.parse(data)
      received = []
    } else {
      received.push(data)
    }
    if (!letter || received.length < letter.enclosed) return
    for (const item of letter.taken) {
      // biome-ignore lint/suspicious/noExplicitAny: walks records of any shape
      let place: any = letter
      const path = ['message', ...item.path]
      const last = path.pop() as string
      for (const key of path) {
        if (!Object.hasOwn(place, key)) throw new Error('Damaged message')
        place = place[key]
      }
      if (!Object.hasOwn(place, last)) throw new Error('Damaged message')
      place[last] = 'digits' in item ? BigInt(item.digits) : received[item.enclosed]
    }
    const { message } = letter
    letter = undefined
    received = []
    onMessage(message)
  }
}
