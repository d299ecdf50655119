// A screen that nobody sees, for tests and measurements of the real window.

import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

export async function startScreen(): Promise<{ display: string; stop(): void }> {
  // Without -noreset the server restarts whenever its last window closes, and refuses new windows meanwhile.
  const options = ['-displayfd', '3', '-screen', '0', '1400x1000x24', '-nolisten', 'tcp', '-noreset']
  const server: ChildProcess = spawn('Xvfb', options, {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const display = await new Promise<string>((resolve, reject) => {
    server.once('error', reject)
    server.once('exit', (code) => reject(new Error(`Xvfb ended with code ${code}`)))
    ;(server.stdio[3] as Readable).once('data', (number) => resolve(`:${String(number).trim()}`))
  })
  return { display, stop: () => void server.kill() }
}
