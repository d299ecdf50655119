// One application runs per profile. A second start brings the window of the first one forward. If that one is ending,
// the second start waits for its end and takes its place.

import { linkSync, mkdirSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The system allows about 100 bytes for the path of a socket. */
const LONGEST_FOLDER_BYTES = 80
/** A first start can take this long on a busy machine, and a second one waits for its window. */
const PATIENCE_MS = 30_000

/** Resolves with true once the window has come forward, or with false when the application is ending. */
export type OnSecondStart = () => Promise<boolean>

interface Place {
  /** Where the latest run listens, or has listened. */
  address: string
  /** Takes the place of that run, which has ended. Resolves with false when another start was faster. */
  claim(onSecondStart: OnSecondStart): Promise<boolean>
}

/** Resolves with true when this start is the only instance, or with false once the running one has shown its window. */
export async function becomeOnlyInstance(
  profileDir: string,
  onSecondStart: OnSecondStart,
  patienceMs = PATIENCE_MS,
): Promise<boolean> {
  const findPlace = process.platform === 'win32' ? pipePlace : socketPlace
  const giveUpAt = Date.now() + patienceMs
  for (let leftMs = patienceMs; leftMs > 0; leftMs = giveUpAt - Date.now()) {
    const { address, claim } = findPlace(profileDir)
    const answer = await wake(address, leftMs)
    if (answer === 'shown') return false
    if (answer === 'nobody' && (await claim(onSecondStart))) return true
  }
  throw Object.assign(new Error('Another run neither shows its window nor ends'), { code: 'NOT_ANSWERING' })
}

/** A named pipe. The system frees its name when the process ends. */
function pipePlace(profileDir: string): Place {
  const address = `\\\\.\\pipe\\${shortName(profileDir)}`
  return { address, claim: async (onSecondStart) => (await listen(address, onSecondStart)) !== null }
}

/**
 * A run that has ended leaves its socket behind. A start that removed it could hit the socket of another start, which
 * did the same a moment before. So each run has a number, and only one start can link its socket to the next.
 */
function socketPlace(profileDir: string): Place {
  const folder =
    Buffer.byteLength(profileDir) <= LONGEST_FOLDER_BYTES ? profileDir : join(tmpdir(), shortName(profileDir))
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const runs = readdirSync(folder).flatMap((name) => Number(/^instance\.(\d+)$/.exec(name)?.[1] ?? []))
  const latest = Math.max(0, ...runs)
  const addressOf = (run: number) => join(folder, `instance.${run}`)
  return {
    address: addressOf(latest),
    async claim(onSecondStart) {
      const draft = join(folder, `instance-${Math.random().toString(36).slice(2, 10)}`)
      const server = await listen(draft, onSecondStart)
      try {
        linkSync(draft, addressOf(latest + 1))
      } catch (error) {
        server?.close()
        // The application also starts on a disk that supports no sockets or links.
        return (error as NodeJS.ErrnoException).code !== 'EEXIST'
      }
      rmSync(draft)
      for (const run of runs) if (run < latest) rmSync(addressOf(run), { force: true })
      return true
    },
  }
}

function shortName(profileDir: string): string {
  // Loads the module only here: most starts do not need it, and loading it would hold up the browser.
  const { createHash } = process.getBuiltinModule('node:crypto')
  return `instance-${createHash('sha256').update(profileDir).digest('hex').slice(0, 16)}`
}

/**
 * Asks the running application to show its window, and waits until it has done so or has ended, but at most
 * `patienceMs`, which must not be 0: a socket takes 0 as no limit.
 */
function wake(address: string, patienceMs: number): Promise<'shown' | 'ended' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connect(address)
    socket.setTimeout(patienceMs, () => socket.destroy())
    socket.once('data', () => resolve('shown'))
    socket.once('error', () => resolve('nobody'))
    socket.once('close', () => resolve('ended'))
  })
}

/** Listens for second starts. Resolves with null when nothing can listen at the address. */
function listen(address: string, onSecondStart: OnSecondStart): Promise<Server | null> {
  return new Promise((resolve) => {
    const server = createServer(async (socket) => {
      socket.on('error', () => socket.destroy())
      // An application that is ending does not answer: the socket closes with it, and the other start waits for that.
      if (await onSecondStart()) socket.end('shown')
    })
    server.once('error', () => resolve(null))
    server.listen(address, () => {
      server.unref()
      resolve(server)
    })
  })
}
