// One running application per profile. A second start only brings the first window forward.

import { mkdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const LONGEST_SOCKET_PATH = 100

/** Becomes the one instance and answers true, or wakes the one that runs and answers false. */
export async function becomeOnlyInstance(profileDir: string, onSecondStart: () => void): Promise<boolean> {
  const address = addressFor(profileDir)
  // Twice, for two first starts at the same moment: the slower one finds the faster.
  for (const _attempt of [1, 2]) {
    if (await wake(address)) return false
    if (await claim(address, onSecondStart)) return true
  }
  return !(await wake(address))
}

function addressFor(profileDir: string): string {
  if (process.platform === 'win32') return `\\\\.\\pipe\\${shortName(profileDir)}`
  mkdirSync(profileDir, { recursive: true, mode: 0o700 })
  const address = join(profileDir, 'instance')
  return address.length <= LONGEST_SOCKET_PATH ? address : join(tmpdir(), shortName(profileDir))
}

function shortName(profileDir: string): string {
  // Most starts do without it, and loading it would hold up the browser.
  const { createHash } = process.getBuiltinModule('node:crypto')
  return `instance-${createHash('sha256').update(profileDir).digest('hex').slice(0, 16)}`
}

function wake(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.once('connect', () => {
      socket.end()
      resolve(true)
    })
    socket.once('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'ECONNREFUSED') rmSync(address, { force: true }) // left behind by a killed process
      resolve(false)
    })
  })
}

function claim(address: string, onSecondStart: () => void): Promise<boolean> {
  return new Promise((resolve) => {
    const server = createServer((socket) => {
      socket.on('error', () => socket.destroy())
      socket.end()
      onSecondStart()
    })
    server.once('error', () => resolve(false))
    server.listen(address, () => {
      server.unref()
      resolve(true)
    })
  })
}
