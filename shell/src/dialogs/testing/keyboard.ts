// A keyboard on an X display, so that tests can answer a real dialog.

import { once } from 'node:events'
import { connect, type Socket } from 'node:net'

/** Key codes as every PC keyboard sends them. */
export const KEYS = { escape: 9, enter: 36, control: 37, a: 38 }

const KEY_PRESS = 2
const KEY_RELEASE = 3

export interface Keyboard {
  /** Presses one chord after the other, so fast that a window gets all of them or none. */
  press(...chords: number[][]): void
  /** An X server without any client starts anew, so the keyboard stays until the last dialog has gone. */
  unplug(): void
}

export async function plugInKeyboard(display: string): Promise<Keyboard> {
  const socket = connect(`/tmp/.X11-unix/X${display.replace(':', '')}`)
  // The protocol's greeting, then the question for the number of the extension that presses keys.
  socket.write(Buffer.from(['l'.charCodeAt(0), 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0]))
  const greeting = await take(socket, 8)
  await take(socket, greeting.readUInt16LE(6) * 4)
  socket.write(Buffer.from([98, 0, 4, 0, 5, 0, 0, 0, ...Buffer.from('XTEST'), 0, 0, 0]))
  const extension = (await take(socket, 32)).readUInt8(9)
  socket.resume()

  const event = (type: number, key: number) => Buffer.from([extension, 2, 9, 0, type, key, ...new Array(30).fill(0)])
  return {
    press(...chords) {
      const events = chords.flatMap((keys) => [
        ...keys.map((key) => event(KEY_PRESS, key)),
        ...keys.toReversed().map((key) => event(KEY_RELEASE, key)),
      ])
      socket.write(Buffer.concat(events))
    },
    unplug: () => void socket.destroy(),
  }
}

async function take(socket: Socket, size: number): Promise<Buffer> {
  for (;;) {
    const bytes: Buffer | null = socket.read(size)
    if (bytes) return bytes
    await once(socket, 'readable')
  }
}
