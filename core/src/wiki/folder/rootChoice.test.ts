/*
 * Checks which folders `wikiCheckRoot` refuses and what it reports about those it accepts. The
 * first test moves the home and data folders into a temporary folder through environment
 * variables, which are restored after each test. The second follows `hasOtherFiles` from an empty
 * folder to a seeded one.
 */
import { mkdirSync, symlinkSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { wikiCommit } from './git.ts'
import { wikiCheckRoot } from './rootChoice.ts'
import { wikiSeed } from './seed.ts'
import { folderForTest } from './testing/testFolder.ts'
import type { TestFolder } from './testing/testFolderTypes.ts'

beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.unstubAllEnvs())

test.skipIf(process.platform === 'win32')(
  'the home folder is no wiki, nor what holds it or the data folder',
  async () => {
    const folder = folderForTest({ 'home/.ssh/key': 'secret', 'home/notes/a.md': '', 'other/data/db': '' })
    const [home, link] = [join(folder.root, 'home'), join(folder.root, 'link')]
    symlinkSync(home, link)
    // The data folder does not exist before something is stored.
    vi.stubEnv('QUILLMERE_DATA_DIR', join(folder.root, 'other/data/new'))
    // Home is given by its real path and by a link, because folders are compared by device and
    // inode and not by spelling.
    for (const asked of [home, link]) {
      vi.stubEnv('HOME', asked)
      for (const refused of [
        home,
        `${home}/`,
        link,
        dirname(home),
        '/',
        join(folder.root, 'other'),
        `${home}/notes/..`,
      ])
        await expect(wikiCheckRoot(refused), refused).rejects.toThrow('home folder')
      // A folder below home is accepted, even when it is reached through the link.
      expect((await wikiCheckRoot(join(link, 'notes'))).hasOtherFiles).toBe(true)
    }
    // A folder that was chosen in an earlier version.
    expect([(await wikiCommit(home)).state, folder.exists('home/.git')]).toEqual(['failed', false])
  },
)

test('the user is asked about a folder with files of any kind, unless it is a wiki', async () => {
  const hasOtherFiles = async ({ root }: TestFolder) => (await wikiCheckRoot(root)).hasOtherFiles
  const empty = folderForTest({ '.DS_Store': '' })
  empty.git('init')
  expect(await hasOtherFiles(empty)).toBe(false)
  // Hidden files count too, and a guide without the page folders does not make a wiki.
  for (const name of ['.env', 'CLAUDE.md']) expect(await hasOtherFiles(folderForTest({ [name]: '' }))).toBe(true)
  const project = folderForTest()
  // An empty folder is enough, since any name outside the short list of ignored ones counts.
  mkdirSync(join(project.root, 'src'))
  expect(await hasOtherFiles(project)).toBe(true)
  await wikiSeed(project.root)
  // `src` is still there, but the guide and all page folders now exist, which settles the question
  // first.
  expect(await hasOtherFiles(project)).toBe(false)
})
