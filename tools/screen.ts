// A screen that nobody sees, for tests and measurements of the real window.

import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'

export async function startScreen(): Promise<{ display: string; stop(): void }> {
  const server: ChildProcess = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1400x1000x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const display = await new Promise<string>((resolve, reject) => {
    server.once('error', reject)
    server.once('exit', (code) => reject(new Error(`Xvfb ended with code ${code}`)))
    ;(server.stdio[3] as Readable).once('data', (number) => resolve(`:${String(number).trim()}`))
  })
  return { display, stop: () => void server.kill() }
}
