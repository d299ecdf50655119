// An update server on loopback, for tests.

import { createHash } from 'node:crypto'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export interface TestFeed {
  url: string
  /** The files by name. A function writes the response itself. */
  files: Record<string, string | Uint8Array | ((response: ServerResponse) => void)>
  close(): void
}

export async function startTestFeed(): Promise<TestFeed> {
  const files: TestFeed['files'] = {}
  const server = createServer((request, response) => {
    const file = files[new URL(request.url ?? '', 'http://feed').pathname.slice(1)]
    if (typeof file === 'function') return file(response)
    if (file === undefined) response.statusCode = 404
    response.end(file)
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  return {
    files,
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`,
    close() {
      server.closeAllConnections()
      server.close()
    },
  }
}

export const sha512 = (content: string | Uint8Array): string => createHash('sha512').update(content).digest('base64')
