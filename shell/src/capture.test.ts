import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openCapture } from './capture.ts'

test('a captured page runs its scripts, keeps its cookies for the next time, and opens nothing else', async () => {
  const seen: Array<string | undefined> = []
  const server = createServer((request, response) => {
    if (request.url === '/')
      seen.push(`${request.headers['user-agent']} ${request.headers.cookie}${request.headers['sec-ch-ua'] ?? ''}`)
    response.writeHead(200, { 'Content-Type': 'text/html', 'Set-Cookie': 'login=yes; Max-Age=3600' })
    response.end("<title>x</title><script>document.title = 'made by a script'; window.open('/other')</script>")
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const profileDir = join(mkdtempSync(join(tmpdir(), 'shell-capture-')), 'profile')

  for (const _visit of [1, 2]) {
    const script = 'window.found = document.title'
    const options = { url, profileDir, script, userAgent: 'Reader/1', width: 800, height: 600, visible: false }
    const capture = await openCapture(options)
    await vi.waitFor(async () => expect(await capture.evaluate('window.found')).toBe('made by a script'), 10_000)
    expect(await capture.evaluate('[navigator.webdriver, navigator.userAgentData.brands]')).toEqual([false, []])
    await capture.close()
    await capture.closed
  }
  expect(seen).toEqual(['Reader/1 undefined', 'Reader/1 login=yes'])
  server.close()
  rmSync(profileDir, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 })
}, 30_000)
