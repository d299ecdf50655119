// An update server on loopback, for tests.

import { createHash } from 'node:crypto'
import type { ServerResponse } from 'node:http'
import { serveOnLoopback } from '@quillmere/core/testing/loopbackServer.ts'

/**
 * The shape of a running test server. A test fills it with files, points an updater at its address
 * and closes it at the end.
 */
export interface TestFeed {
  url: string
  /** The files by name. A function writes the response itself. */
  files: Record<string, string | Uint8Array | ((response: ServerResponse) => void)>
  close(): void
}

/**
 * The returned files object is the one the handler reads at each request, so a test can add or
 * replace files while the server runs.
 */
export async function startTestFeed(): Promise<TestFeed> {
  const files: TestFeed['files'] = {}
  const { origin, close } = await serveOnLoopback((request, response) => {
    // The base only makes the bare path parseable: "/Setup.exe?a=1" looks up "Setup.exe".
    const file = files[new URL(request.url ?? '', 'http://feed').pathname.slice(1)]
    if (typeof file === 'function') return file(response)
    if (file === undefined) response.statusCode = 404
    response.end(file)
  })
  return { files, url: `${origin}/`, close }
}

export const sha512 = (content: string | Uint8Array): string => createHash('sha512').update(content).digest('base64')
