// Nothing leaves the machine unasked. The test's name server hears every name that the application or its browser looks
// up, since a look-up comes before any connection. Meanwhile the test uses a module, a link and a misspelt word, each
// of which once made the browser send something.

import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { htmlModule, summaryFiles } from './modulePages.ts'
import { canMount } from './smallDisk.ts'
import { homeWithWiki, startInHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

/** A loopback address at which the machine has no name server of its own. */
const ADDRESS = '127.0.53.53'
const USE_NAME_SERVER = 'mount --bind "$0" /etc/resolv.conf && exec "$@"'

const HINTS = ['preconnect', 'dns-prefetch', 'prefetch', 'prerender']
const MODULE = `<a href="https://link.module.example">Rest here</a><script>
  const add = (name, values, parent = document.head) => parent.append(Object.assign(document.createElement(name), values))
  add('meta', { httpEquiv: 'x-dns-prefetch-control', content: 'on' })
  for (const rel of ${JSON.stringify(HINTS)}) add('link', { rel, href: 'https://' + rel + '.module.example' })
  const urls = ['https://speculation.module.example']
  add('script', { type: 'speculationrules', text: JSON.stringify({ prefetch: [{ urls, eagerness: 'immediate' }] }) })
  add('iframe', { src: 'https://frame.module.example' }, document.body)
  add('p', { textContent: 'All tried' }, document.body)
</script>`

const isMountAllowed = canMount()
const skipNote = isMountAllowed ? '' : ' (skipped: this machine allows no mount)'

describe.skipIf(!isMountAllowed)(`with a name server of its own${skipNote}`, () => {
  const names = new Set<string>()
  const server = createSocket('udp4', (query, { port, address }) => {
    names.add(nameIn(query))
    server.send(noSuchName(query), port, address)
  })
  let wiki: WikiWindow

  beforeAll(async () => {
    server.bind(53, ADDRESS)
    await once(server, 'listening')
    const { home } = await homeWithWiki({
      files: {
        ...summaryFiles({
          Hostile: [htmlModule('hostile', MODULE)],
          Links: ['[Rest here](https://link.page.example)', '![A lake](https://picture.page.example/lake.png)'],
        }),
      },
    })
    const resolver = join(home, 'resolv.conf')
    writeFileSync(resolver, `nameserver ${ADDRESS}\n`)
    // The browser's preferences as an earlier version left them.
    const profile = join(home, 'config/Quillmere-dev/Default')
    mkdirSync(profile, { recursive: true })
    writeFileSync(join(profile, 'Preferences'), '{"credentials_enable_service":false}')
    wiki = await startInHome(home, { through: ['unshare', '--mount', 'sh', '-c', USE_NAME_SERVER, resolver] })
  })
  afterAll(async () => {
    await wiki?.app.stop()
    server.close()
  })

  test('no name is looked up before the user allows the site of a picture', async () => {
    const { page } = wiki.app
    await typeWords(page)

    await wiki.open('Hostile')
    const frame = page.locator('iframe[title=hostile]').contentFrame()
    await frame.getByText('All tried').waitFor()
    await frame.getByText('Rest here').hover()

    await wiki.open('Links')
    await page.getByText('Rest here').hover()
    const placeholder = page.getByRole('button', { name: 'Show pictures from picture.page.example' })
    await placeholder.waitFor()
    expect([...names]).toEqual([])
    await placeholder.click()
    await expect.poll(() => [...names]).toContain('picture.page.example')
    expect([...names]).toEqual(['picture.page.example'])
  })
})

test('through a proxy, too, the browser requests only the picture that the user wants to see', async () => {
  const asked: string[] = []
  const proxy = createServer().on('connect', ({ url = '' }, socket) => {
    asked.push(url)
    socket.end('HTTP/1.1 502 Bad Gateway\r\n\r\n')
  })
  await new Promise<void>((resolve) => proxy.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => void proxy.close())
  const address = `http://127.0.0.1:${(proxy.address() as AddressInfo).port}`
  const files = summaryFiles({ Picture: ['![A lake](https://picture.page.example/lake.png)'] })
  const wiki = await startWithWiki({ files, env: { HTTPS_PROXY: address, https_proxy: address } })
  onTestFinished(() => wiki.app.stop())
  await typeWords(wiki.app.page)
  await wiki.open('Picture')
  await wiki.app.page.getByRole('button', { name: 'Show pictures from picture.page.example' }).click()
  await expect.poll(() => asked).toContain('picture.page.example:443')
  expect(new Set(asked)).toEqual(new Set(['picture.page.example:443']))
})

/** Types a misspelt word too, for which the browser might fetch a dictionary. */
async function typeWords(page: Page): Promise<void> {
  await page.getByPlaceholder('e.g. Research').click()
  await page.keyboard.type('Lkaes and ponds')
}

/**
 * Returns the name that a query asks for. It follows a header of 12 bytes, and each of its parts follows a byte with
 * its length.
 */
function nameIn(query: Buffer): string {
  const parts: string[] = []
  for (let at = 12; query[at]; at += 1 + (query[at] ?? 0))
    parts.push(query.toString('latin1', at + 1, at + 1 + (query[at] ?? 0)))
  return parts.join('.')
}

function noSuchName(query: Buffer): Buffer {
  const answer = Buffer.from(query)
  answer.writeUInt16BE(0x8183, 2)
  return answer
}
