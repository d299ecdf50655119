// What the desktop shell guarantees, tried on the real window: which frames reach the main process, that no link
// replaces the page, and how local files are served.

import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type RunningApplication, startApplication } from './application.ts'

/**
 * Checks the border between the page and the system on one running window: the database bridge,
 * embedded frames, links, dropped files and local pictures. A script in a scratch folder takes the
 * place of the system's link opener and records each link in a file. The tests depend on their
 * order, since the player frame made in the second is used again in the fourth, and the recorded
 * links add up.
 */
let app: RunningApplication
const scratch = mkdtempSync(join(tmpdir(), 'quillmere-window-'))
const opened = join(scratch, 'opened')

beforeAll(async () => {
  // This program stands where the system's own program for links would be, and writes down what it was given.
  const opener = join(scratch, 'xdg-open')
  // Each argument goes on a line of its own, added to the end, so the file lists all links opened
  // during the run.
  writeFileSync(opener, `#!/bin/sh\nprintf '%s\\n' "$@" >> '${opened}'\n`)
  chmodSync(opener, 0o755)
  // The scratch folder comes first in PATH, so a search for `xdg-open` finds the script before the
  // system's program.
  app = await startApplication({
    env: { PATH: `${scratch}:${process.env.PATH}`, QUILLMERE_YOUTUBE_URL: 'http://127.0.0.1:9' },
  })
})
afterAll(() => app?.stop())

/**
 * The file does not exist before the first link. Trimming removes the last line break, which would
 * otherwise yield an empty entry.
 */
const openedLinks = () => (existsSync(opened) ? readFileSync(opened, 'utf8').trim().split('\n') : [])

test('the database answers through the bridge, and an error arrives word for word', async () => {
  const answer = await app.page.evaluate(async () => {
    const { db } = window.velto
    await db.load('sqlite:tarnel-qox.db')
    // The message is caught inside the page, because an error that leaves `evaluate` would arrive
    // with Playwright's own words around it.
    const refused = await db.load('sqlite:other.db').catch((error: Error) => error.message)
    const failed = await db.execute('INSERT INTO nowhere VALUES (1)').catch((error: Error) => error.message)
    // The parameters are used in reverse order, which shows that they are bound by number: $1 is
    // the text and $2 the bytes.
    return [refused, failed, await db.select('SELECT $2 AS b, $1 AS a', ['5', new Uint8Array([1, 2])])]
  })
  expect(answer.slice(0, 2)).toEqual(['未知数据库：sqlite:other.db', 'no such table: nowhere'])
  expect(answer[2]).toMatchObject([{ a: '5', b: { 0: 1, 1: 2 } }])
})

test('frames get no bridge, and no way to the socket', async () => {
  // Pages of the loopback server are the only ones from elsewhere that the page's policy lets it embed.
  const player = await vi.waitFor(() =>
    app.page.evaluate(() => window.velto.invoke('get_youtube_player_url', { videoId: 'a_b-C123456' })),
  )
  await app.page.evaluate(async (player) => {
    const blob = URL.createObjectURL(new Blob(['<title>Module</title>'], { type: 'text/html' }))
    const frames = [
      { name: 'sandboxed', sandbox: 'allow-scripts', src: blob },
      { name: 'same origin', src: blob },
      { name: 'player', src: player },
      { name: 'foreign', src: new URL('/ping', player).href },
    ]
    // Each frame is given its name as an attribute, by which Playwright finds it later, and has
    // loaded before the next one is added.
    for (const attributes of frames) {
      const frame = document.createElement('iframe')
      for (const [name, value] of Object.entries(attributes)) frame.setAttribute(name, value)
      document.body.append(frame)
      await new Promise((resolve) => frame.addEventListener('load', resolve))
    }
  }, player)
  const attempts = await Promise.all(
    ['sandboxed', 'same origin', 'player', 'foreign'].map((name) =>
      app.page.frame({ name })?.evaluate(async () => {
        const socket = new WebSocket('ws://bundle.app.localhost/~bridge')
        // Whichever event comes first settles the promise, so a refused socket gives a result
        // instead of an error.
        const outcome = await new Promise((resolve) => {
          socket.onopen = () => resolve('open')
          socket.onerror = () => resolve('refused')
        })
        return [typeof window.velto, outcome]
      }),
    ),
  )
  // A frame that is not found gives undefined in place of the pair, so a missing frame fails here
  // too.
  expect(attempts).toEqual(Array(4).fill(['undefined', 'refused']))
})

test('no link replaces the page, and only web links reach the system browser', async () => {
  const before = app.page.url()
  await app.page.evaluate(() => {
    document.body.insertAdjacentHTML('beforeend', '<a id="out" href="https://example.test/a?b=1&c=2">out</a>')
    document.getElementById('out')?.click()
    // The one link of the four that is not for the web, so it must be absent from the three
    // recorded below.
    window.open('mailto:someone@example.test')
    window.open('https://example.test/window')
    location.href = 'https://example.test/location'
  })
  await vi.waitFor(() => expect(openedLinks()).toHaveLength(3))
  // The links are opened by separate processes whose order is not fixed, hence the sorting.
  expect(openedLinks().sort()).toEqual([
    'https://example.test/a?b=1&c=2',
    'https://example.test/location',
    'https://example.test/window',
  ])
  expect(app.page.url()).toBe(before)
  // A single page in the browser context means that neither `window.open` call made a window of
  // the application.
  await expect.poll(() => app.browser.contexts()[0]?.pages()).toHaveLength(1)
})

test("a new-window link in the video player's frame goes to the system browser", async () => {
  const frame = app.page.frame({ name: 'player' })
  await frame?.evaluate(() => {
    document.body.innerHTML = '<a target="_blank" rel="noopener" href="http://127.0.0.1:9/watch">watch</a>'
    document.querySelector('a')?.click()
  })
  // The list still holds the links of the test before, so only the presence of the new one is
  // checked.
  await vi.waitFor(() => expect(openedLinks()).toContain('http://127.0.0.1:9/watch'), 10_000)
  await expect.poll(() => app.browser.contexts()[0]?.pages()).toHaveLength(1)
})

test('dropped files have their paths at once', async () => {
  const paths = [join(scratch, 'a book.epub'), join(scratch, '二.pdf')]
  for (const path of paths) writeFileSync(path, 'x')
  await app.page.evaluate(() => {
    const dropped: string[] = []
    // The list is put on the window so that a later `evaluate` can read it. The handler asks for
    // the paths during the drop event itself.
    Object.assign(window, { dropped })
    // Without this the browser would treat the page as no drop target and send no drop event.
    addEventListener('dragover', (event) => event.preventDefault(), { capture: true })
    addEventListener('drop', (event) => {
      event.preventDefault()
      for (const file of event.dataTransfer?.files ?? []) dropped.push(window.velto.pathForFile(file))
    })
  })
  const session = await app.page.context().newCDPSession(app.page)
  // The events go through the DevTools protocol in the order of a real drag, because files made by
  // a script have no path, as the last check of this test shows.
  for (const type of ['dragEnter', 'dragOver', 'drop']) {
    await session.send('Input.dispatchDragEvent', {
      type: type as 'drop',
      x: 300,
      y: 300,
      data: { items: [], files: paths, dragOperationsMask: 1 },
    })
  }
  await vi.waitFor(async () => {
    expect(await app.page.evaluate(() => (window as unknown as { dropped: string[] }).dropped)).toEqual(paths)
  })
  expect(await app.page.evaluate(() => window.velto.pathForFile(new File([], 'pasted.png')))).toBe('')
})

test('a local picture loads as a picture and in ranges, never as a page or script', async () => {
  const folder = join(app.dataDir, 'article_images')
  mkdirSync(folder, { recursive: true })
  writeFileSync(join(folder, 'dot.svg'), '<svg xmlns="http://www.w3.org/2000/svg" width="7" height="7"/>')
  writeFileSync(join(folder, 'code.js'), 'window.ran = true')
  const result = await app.page.evaluate(async (dir) => {
    // Encoding the whole path also encodes its slashes, so the `..` in the database request below
    // reaches the application and is not resolved by the browser first.
    const url = (name: string) => `${location.origin}/~asset/${encodeURIComponent(`${dir}/${name}`)}`
    const loads = (element: HTMLElement) =>
      new Promise((resolve) => {
        // The handlers are set before the element joins the document, since a script starts to
        // load at that moment.
        element.onload = () => resolve(true)
        element.onerror = () => resolve(false)
        document.body.append(element)
      })
    // Both ends of a range are included, so bytes 1 to 3 of `<svg` are `svg`, answered with status
    // 206.
    const range = await fetch(url('dot.svg'), { headers: { Range: 'bytes=1-3' } })
    return {
      image: await loads(Object.assign(new Image(), { src: url('dot.svg') })),
      script: await loads(Object.assign(document.createElement('script'), { src: url('code.js') })),
      range: [range.status, await range.text()],
      database: (await fetch(url('../tarnel-qox.db'))).status,
    }
  }, folder)
  // The database lies one level above the picture folder, and a request for it must get 403.
  expect(result).toEqual({ image: true, script: false, range: [206, 'svg'], database: 403 })
})
