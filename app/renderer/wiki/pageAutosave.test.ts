/*
 * Drives the autosave of a page on a fake clock, with two strings in place of the editor and the
 * disk. `openPage` wires them to a real autosave and logs each write, keep and commit with its
 * time, so a test types, lets time pass and compares the log. The holds and the ending are the
 * real modules, shared by all tests, so a hold must be released and an autosave stopped before the
 * next test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { finishWork } from '../platform/ending.ts'
import { createPageAutosave, type SaveState } from './pageAutosave.ts'
import { holdPageWrites, releasePageWrites, withPagesHeld } from './pageWriteHolds.ts'

const ROOT = '/wiki'
const REL = 'concepts/Light.md'

const stops: Array<() => Promise<boolean>> = []
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

// Starting at 0 makes the times in the log count from the start of the test.
beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(async () => {
  // Stopping flushes, and a slow write waits on the fake clock. Time must therefore pass
  // alongside, or the stops would never resolve.
  await Promise.all([...stops.splice(0).map((stop) => stop()), pass(1000)])
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** `log` tells what reached the disk, and when. */
function openPage({ writeMs = 0 } = {}) {
  const page = { text: '', file: '', fails: false, state: 'saved' as SaveState, log: [] as string[] }
  const note = (what: string) => void page.log.push(`${Date.now()} ${what}`)
  const autosave = createPageAutosave(
    {
      root: ROOT,
      rel: REL,
      isUnsaved: () => page.text !== page.file,
      async write() {
        // Taken before the delay: what is typed during a slow write is not in that write and stays
        // unsaved.
        const { text } = page
        if (writeMs > 0) await new Promise((resolve) => setTimeout(resolve, writeMs))
        if (page.fails) throw new Error('disk full')
        page.file = text
        note(`write ${text}`)
        return true
      },
      keep: async () => note(`keep ${page.text}`),
      onStateChange(state) {
        page.state = state
      },
    },
    async () => note('commit'),
  )
  const stop = autosave.start()
  stops.push(stop)
  function type(text: string): void {
    page.text = text
    autosave.noteEdit()
  }
  // Returns the same object that the callbacks read, so setting `fails` in a test reaches `write`.
  return Object.assign(page, { autosave, type, stop })
}

// Key 20 falls at 9500: 800 of quiet give the write at 10300, and 6000 more the commit at 16300.
test('ten seconds of typing make one write and, after a longer quiet, one commit', async () => {
  const page = openPage()
  for (let key = 1; key <= 20; key++) {
    page.type(`${key}`)
    await pass(500)
  }
  expect(page.state).toBe('pending')
  await pass(60_000)
  expect([page.state, page.log]).toEqual(['saved', ['10300 write 20', '16300 commit']])
})

// Key 25 comes 12000 after the first and no longer restarts the timer that key 24 set at 11500,
// which fires at 12300. Key 26 at 12500 starts the next span.
test('a minute of typing without a pause is written on the way', async () => {
  const page = openPage()
  for (let key = 1; key <= 120; key++) {
    page.type(`${key}`)
    await pass(500)
  }
  const writes = page.log.filter((line) => line.includes('write'))
  expect(writes).toEqual(['12300 write 25', '24800 write 50', '37300 write 75', '49800 write 100'])
})

// Later writes carry no edit of the user's, so the commit stays due 6000 after the first write at
// 800.
test('a module that sets its state on a timer puts off neither the save nor the commit', async () => {
  const page = openPage()
  page.type('word')
  for (let tick = 1; tick <= 14; tick++) {
    await pass(500)
    page.text = `word ${tick}`
    page.autosave.noteChange()
  }
  expect(page.log[0]).toBe('800 write word 1')
  expect(page.log).toContain('6800 commit')
})

test('leaving writes and commits at once, but not a letter that was deleted again', async () => {
  const undecided = openPage()
  undecided.type('a')
  undecided.type('')
  expect([undecided.state, await undecided.stop(), undecided.log]).toEqual(['saved', true, []])

  const page = openPage()
  page.type('a')
  await pass(300)
  expect([await page.stop(), page.log]).toEqual([true, ['300 write a', '300 commit']])
})

// At 850 the text equals the file again, but the running write puts "a" there at 900, so the stop
// must queue a second write.
test('a letter that is deleted while it is being written is taken out of the file again', async () => {
  const page = openPage({ writeMs: 100 })
  page.type('a')
  await pass(850)
  page.type('')
  void page.stop()
  await pass(1000)
  expect(page.log).toEqual(['900 write a', '1000 write ', '1000 commit'])
})

// The flush at 15000 fails too and replaces the retry due at 20800 with one at 25000.
test('a failed write keeps the text, and is tried again by a flush and by itself', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const page = openPage()
  page.fails = true
  page.type('a')
  await pass(15_000)
  expect([page.state, page.log]).toEqual(['error', ['800 keep a', '10800 keep a']])
  expect(await page.autosave.flush()).toBe(false)
  page.fails = false
  await pass(10_000)
  expect([page.state, page.log.at(-1)]).toEqual(['saved', '25000 write a'])
})

test('nothing is written under an open menu, unless the application ends', async () => {
  const page = openPage()
  page.autosave.setPaused(true)
  page.type('[[')
  await pass(5000)
  page.autosave.setPaused(false)
  await pass(800)
  expect(page.log).toEqual(['5800 write [['])
  // The ending also logs a keep before this write, which the slice leaves out.
  page.autosave.setPaused(true)
  page.type('[[L')
  await finishWork()
  expect(page.log.slice(-2)).toEqual(['5800 write [[L', '5800 commit'])
})

test('the ending keeps the text first, since it will not wait for a slow write', async () => {
  const page = openPage({ writeMs: 900 })
  page.type('a')
  void finishWork()
  await pass(1)
  expect(page.log).toEqual(['0 keep a'])
})

// The save runs from 800 to 900, so a hold asked for at 850 is granted at 900. Two holds need two
// releases: after the first, "b" is still unwritten.
test('a hold waits for the running save, also binds a view that opens later, and loses nothing typed under it', async () => {
  const early = openPage({ writeMs: 100 })
  early.type('a')
  await pass(850)
  const heldAt = holdPageWrites(ROOT, REL).then(Date.now)
  await pass(150)
  expect(await heldAt).toBe(900)

  await holdPageWrites(ROOT, REL)
  const late = openPage()
  late.type('b')
  expect(await late.autosave.flush()).toBe(false)
  releasePageWrites(ROOT, REL)
  await pass(2000)
  expect(late.file).toBe('')
  releasePageWrites(ROOT, REL)
  await pass(800)
  expect(late.file).toBe('b')
})

test('a rewrite by the program finds the typed text in the file, and releases the page also when it fails', async () => {
  const page = openPage()
  page.type('a')
  // The error carries the file's content as the callback saw it, which shows that the typed text
  // was saved first.
  await expect(withPagesHeld(ROOT, [REL], () => Promise.reject(new Error(page.file)))).rejects.toThrow(/^a$/)
  page.type('ab')
  await pass(800)
  expect(page.file).toBe('ab')
})
