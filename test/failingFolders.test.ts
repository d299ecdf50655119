// The disk is full, the wiki folder is read-only or has vanished, or git fails: the user and the tools are told so
// plainly, no page is harmed, and what was typed meanwhile reaches its file once that is possible again.

import { execFileSync } from 'node:child_process'
import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, onTestFinished, test } from 'vitest'
import { canMount, mountSmallDisk, type SmallDisk } from './smallDisk.ts'
import { connectTools } from './toolCalls.ts'
import { homeWithWiki, showTopicsHome, startInHome, startWithWiki, type WikiWindow } from './wikiWindow.ts'

/** A header that makes a page larger than the bit of room that git may give back on a full disk. */
const HEAD = `---\n# ${'x'.repeat(40_000)}\n---\n`
const relOf = (title: string) => `输出/${title}.md`
/**
 * Each page starts as the long header and the line "Old.", so the tests need to compare only what
 * bodyOf leaves.
 */
const pagesNamed = (...titles: string[]) => Object.fromEntries(titles.map((title) => [relOf(title), `${HEAD}Old.\n`]))

/**
 * The helpers below read this variable when they are called, so they follow the application after
 * a restart.
 */
let wiki: WikiWindow

const bodyOf = (text: string) => text.replace(HEAD, '')
const editor = () => wiki.app.page.locator('.page-text[contenteditable="true"]:visible')
const banner = () => wiki.app.page.getByRole('group', { name: 'Unsaved changes' })
const press = (name: string) => wiki.app.page.getByRole('button', { name, exact: true }).click()
/** Types the text as one edit, so that no save falls between its letters. */
const type = (text: string) => wiki.app.page.keyboard.insertText(text)

/**
 * The caret goes to the end of the line: typing " Mine" gives "Old. Mine".
 */
async function openAtEnd(title: string): Promise<void> {
  await wiki.open(title)
  await editor().getByText('Old.').click()
  await wiki.app.page.keyboard.press('End')
}

/**
 * Leaving asks a question, which the next of the dialogAnswers given at the start settles.
 */
async function leaveUnsaved(): Promise<void> {
  await press('Back')
  await wiki.app.page.getByText('Your changes are kept').waitFor()
}

const isMountAllowed = canMount()
/**
 * Becomes part of the suite's name, so a run that skips it says why.
 */
const skipNote = isMountAllowed ? '' : ' (skipped: this machine allows no mount)'

describe.skipIf(!isMountAllowed)(`on a disk of its own${skipNote}`, () => {
  let disk: SmallDisk

  beforeAll(async () => {
    const { home } = await homeWithWiki({ files: pagesNamed('Full', 'Locked', 'Left', 'Other') })
    disk = await mountSmallDisk(home)
    // Answers to the questions about unsaved text: the user leaves the page, but keeps the window open.
    wiki = await startInHome(home, { through: disk.through, dialogAnswers: [true, false] })
  })
  // The application goes first, as its files are on the disk that is removed.
  afterAll(async () => {
    await wiki.app.stop()
    disk.remove()
  })

  // Each third entry causes the trouble and returns the function that ends it.
  test.each([
    ['the disk is full', 'Full', () => disk.fill()],
    ['the folder is read-only', 'Locked', () => disk.makeWikiReadOnly()],
  ])('the user and a tool are told that %s, and Retry saves and commits later', async (reason, title, spoil) => {
    const callTool = await connectTools(wiki.app)
    await openAtEnd(title)
    const mend = spoil()
    await type(' Mine')
    await banner().getByText(reason).waitFor()
    const edit = callTool('edit_page', { action: 'edit', title: 'Other', position: 'end', new_text: 'More.' })
    // The tool must hear the same reason that the banner shows to the user.
    await expect(edit).rejects.toThrow(reason)
    // A second edit while saving fails. It must join the first, so that one Retry writes both.
    await type(', and more')
    await editor().getByText('and more').waitFor()
    await wiki.app.page.locator('[data-save-state="error"]:visible').waitFor()
    // A failed save leaves the old file whole, neither emptied nor cut, for the user's page and
    // the tool's alike.
    expect([title, 'Other'].map((each) => bodyOf(disk.read(relOf(each))))).toEqual(['Old.\n', 'Old.\n'])

    mend()
    await press('Retry')
    // Read from the last commit and not from the folder, so this holds only when the text is both
    // saved and committed.
    await expect.poll(() => bodyOf(disk.git('show', `HEAD:${relOf(title)}`))).toBe('Old. Mine, and more\n')
    await banner().waitFor({ state: 'detached' })
    // Lets git look through all its objects, which a full disk could have left half written.
    disk.git('fsck', '--full')
  })

  test('text that even the database cannot store keeps the window open, and survives a start on a full disk', async () => {
    await openAtEnd('Left')
    const makeRoom = disk.fill()
    await type(' Mine')
    await banner().waitFor()
    await leaveUnsaved()
    // The wait is set up before closing, so the message can't be missed. The second answer, false,
    // then keeps the window open.
    const lastAttempt = wiki.app.page.waitForEvent('console', (line) => line.text().includes('could not store'))
    await wiki.app.page.close({ runBeforeUnload: true })
    await lastAttempt
    // The window is not only there but can still be used.
    await showTopicsHome(wiki.app.page)

    makeRoom()
    // With room again, the ending can store the text that was held in the window until now.
    wiki.app.process.kill('SIGTERM')
    await wiki.app.ended
    await wiki.app.close()
    const makeRoomAgain = disk.fill()
    wiki = await startInHome(wiki.app.home, { through: disk.through })
    await wiki.app.page.getByText("The disk is full, so your library can't be opened").waitFor()
    makeRoomAgain()
    // The button loads the page anew, so the wait for "load" has to start along with the press.
    await Promise.all([wiki.app.page.waitForEvent('load'), press('Open again')])
    await wiki.open('Left')
    // Nothing is typed after the restart: opening the page is enough for the kept text to reach
    // its file.
    await expect.poll(() => bodyOf(disk.read(relOf('Left')))).toBe('Old. Mine\n')
    const integrity = await wiki.app.page.evaluate(() => window.velto.db.select('PRAGMA integrity_check'))
    expect(integrity).toEqual([{ integrity_check: 'ok' }])
  })
})

test('a vanished wiki folder is not created again, and typed text is saved once the user finds it', async () => {
  wiki = await startWithWiki({ files: pagesNamed('Lakes'), dialogAnswers: [true] })
  onTestFinished(() => wiki.app.stop())
  const callTool = await connectTools(wiki.app)
  const [moved, reason] = [join(wiki.app.home, 'moved'), `${wiki.root} is no longer there`]
  await openAtEnd('Lakes')
  // The folder moves away while its page is open, so the next save finds no wiki at the old path.
  renameSync(wiki.root, moved)
  await type(' Mine')
  await banner().getByText(reason).waitFor()
  await expect(
    callTool('edit_page', { action: 'edit', title: 'Lakes', position: 'end', new_text: 'More.' }),
  ).rejects.toThrow()
  await leaveUnsaved()
  await wiki.app.close()

  // The first answer is the folder that the user picks, here the one the wiki was moved to.
  wiki = await startInHome(wiki.app.home, { dialogAnswers: [moved, true] })
  const home = await showTopicsHome(wiki.app.page)
  await home.getByText(reason).waitFor()
  await press('Choose wiki folder')
  await home.getByText(reason).waitFor({ state: 'detached' })
  await wiki.open('Lakes')
  await expect.poll(() => bodyOf(readFileSync(join(moved, relOf('Lakes')), 'utf8'))).toBe('Old. Mine\n')
  // Neither the failed saves nor the restart may have made an empty wiki at the old place.
  expect(existsSync(wiki.root)).toBe(false)
})

test('if git refuses to commit, the window says why once, and typed text is saved all the same', async () => {
  wiki = await startWithWiki({ files: pagesNamed('Lakes') })
  onTestFinished(() => wiki.app.stop())
  const { page } = wiki.app
  execFileSync('git', ['init'], { cwd: wiki.root, stdio: 'ignore' })
  // Git takes this file as a sign that another process is at work, and refuses to commit while it
  // exists.
  wiki.write('.git/index.lock', '')
  const notices = page.locator('[data-sonner-toast]', { hasText: 'not committed to git' })
  await openAtEnd('Lakes')
  await type(' Mine')
  // Leaving the page commits it.
  await press('Back')
  await notices.filter({ hasText: 'index.lock' }).waitFor()
  // A second attempt fails for the same reason, yet the count below must stay at one notice.
  await page.evaluate((root) => window.velto.invoke('wiki_commit', { root }), wiki.root)
  expect([await notices.count(), bodyOf(wiki.read(relOf('Lakes')))]).toEqual([1, 'Old. Mine\n'])
})
