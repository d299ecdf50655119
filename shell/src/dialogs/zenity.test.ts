/*
 * Drives real dialogs through linuxDialogs on an X screen started for the tests, and checks what
 * each returns after key presses. The tests share the screen, one keyboard connection and a
 * temporary folder; runOn points the program at a display, and answerWith repeats the keys until
 * the dialog ends. The locale tests change LC_ALL in this process, because linuxDialogs reads it
 * there, and put it back afterwards.
 */
import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { startScreen } from '../../../tools/screen.ts'
import { linuxDialogs } from './linux.ts'
import { type RunProgram, runProgram } from './program.ts'
import { KEYS, type Keyboard, plugInKeyboard } from './testing/keyboard.ts'

const isInstalled = !spawnSync('zenity', ['--version']).error

describe.skipIf(!isInstalled)('a real dialog', { timeout: 30_000 }, () => {
  let screen: Awaited<ReturnType<typeof startScreen>>
  let keyboard: Keyboard
  let folder: string
  // The fixed variables come last, so they win over the caller's. 'x11' makes GTK use the X
  // display even in a Wayland session, and 'memory' leaves the user's stored settings alone.
  const runOn =
    (display: string): RunProgram =>
    (program, args, environment) =>
      runProgram(program, args, { ...environment, DISPLAY: display, GDK_BACKEND: 'x11', GSETTINGS_BACKEND: 'memory' })

  beforeAll(async () => {
    screen = await startScreen()
    keyboard = await plugInKeyboard(screen.display)
    folder = await mkdtemp(join(tmpdir(), 'quillmere dialogs 书 '))
  })
  afterAll(async () => {
    keyboard?.unplug()
    screen?.stop()
    await rm(folder, { recursive: true, force: true })
  })

  /** Presses the keys again and again until the dialog, which takes a while to appear, has gone. */
  async function answerWith<T>(dialog: Promise<T>, ...chords: number[][]): Promise<T> {
    let isOpen = true
    const closed = dialog.finally(() => {
      isOpen = false
    })
    // The dialog may fail during the pause below, before closed is awaited. Without this handler
    // Node would report an unhandled rejection; the caller still gets the error from the return.
    closed.catch(() => {})
    while (isOpen) {
      keyboard.press(...chords)
      await new Promise((resolve) => setTimeout(resolve, 200))
    }
    return closed
  }

  const question = { title: '-t', message: '<b>"书"</b> \\n', okLabel: '_', cancelLabel: '-' }

  test('Enter is OK, Escape is Cancel, and a missing display is neither', async () => {
    const dialogs = linuxDialogs(runOn(screen.display))
    expect(await answerWith(dialogs.ask(question), [KEYS.enter])).toBe(true)
    expect(await answerWith(dialogs.ask(question), [KEYS.escape])).toBe(false)
    expect(await answerWith(dialogs.open({}), [KEYS.escape])).toEqual([])
    await expect(linuxDialogs(runOn(':none')).ask(question)).rejects.toThrow('cannot open display')
  })

  test('a question in Chinese is shown although the locale is not installed', async () => {
    // The name mentions UTF-8, so it passes the check by name, and only asking for the character
    // set reveals that the locale is absent.
    vi.stubEnv('LC_ALL', 'xx_XX.UTF-8')
    const answer = answerWith(linuxDialogs(runOn(screen.display)).ask(question), [KEYS.enter])
    expect(await answer.finally(vi.unstubAllEnvs)).toBe(true)
  })

  test('strange file names are found by their type and come back whole', async () => {
    const books = join(folder, 'books')
    await mkdir(books)
    const names = ['--dash.PDF', 'line\nbreak.pdf', '"quote" | $x.epub', '书 é.Epub']
    for (const name of [...names, 'other.txt']) await writeFile(join(books, name), '')
    const filters = [{ name: 'Books | all', extensions: ['pdf', 'epub'] }]
    const dialog = linuxDialogs(runOn(screen.display)).open({ multiple: true, filters, defaultPath: books })
    // Control and A mark whatever the filter shows, so other.txt must be hidden and the upper-case
    // .PDF must not.
    const chosen = await answerWith(dialog, [KEYS.control, KEYS.a], [KEYS.enter])
    expect(chosen.toSorted()).toEqual(names.map((name) => join(books, name)).toSorted())
  })

  test('a name suggested in a missing folder is saved in the nearest one, in any locale', async () => {
    const { LC_ALL } = process.env
    process.env.LC_ALL = 'C'
    try {
      // Neither missing nor deeper exists, so the search climbs two levels to folder and keeps
      // only the file name.
      const defaultPath = join(folder, 'missing', 'deeper', '书.opml')
      const dialog = linuxDialogs(runOn(screen.display)).save({ title: '导出', defaultPath })
      expect(await answerWith(dialog, [KEYS.enter])).toBe(join(folder, '书.opml'))
    } finally {
      // Assigning undefined to a variable in process.env would store the text 'undefined'.
      if (LC_ALL === undefined) delete process.env.LC_ALL
      else process.env.LC_ALL = LC_ALL
    }
  })
})
