// Presses keys on an X display, so that tests can answer a real dialog.

import { connect } from 'node:net'

/** Key codes as every PC keyboard sends them. */
export const KEYS = { escape: 9, enter: 36, control: 37, a: 38 }

const KEY_PRESS = 2
const KEY_RELEASE = 3

/** Presses one chord after the other, so fast that a window gets all of them or none. */
export async function pressKeys(display: string, ...chords: number[][]): Promise<void> {
  const socket = connect(`/tmp/.X11-unix/X${display.replace(':', '')}`)
  const answer = () => new Promise<Buffer>((resolve, reject) => socket.once('data', resolve).once('error', reject))
  socket.write(Buffer.from(['l'.charCodeAt(0), 0, 11, 0, 0, 0, 0, 0, 0, 0, 0, 0]))
  await answer()
  const name = 'XTEST'
  socket.write(Buffer.from([98, 0, 4, 0, name.length, 0, 0, 0, ...Buffer.from(name), 0, 0, 0]))
  const extension = (await answer())[9] ?? 0
  const event = (type: number, key: number) => Buffer.from([extension, 2, 9, 0, type, key, ...new Array(30).fill(0)])
  const events = chords.flatMap((keys) => [
    ...keys.map((key) => event(KEY_PRESS, key)),
    ...keys.toReversed().map((key) => event(KEY_RELEASE, key)),
  ])
  socket.end(Buffer.concat(events))
  await new Promise((resolve) => socket.once('close', resolve))
}
