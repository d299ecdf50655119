// For tests: a real temporary folder that the test can change as another program would.

import { execFileSync } from 'node:child_process'
import * as fs from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { onTestFinished } from 'vitest'
import type { FolderFiles, TestFolder } from './testFolderTypes.ts'

export function makeTestFolder(files: FolderFiles = {}): TestFolder {
  // The temporary folder may itself lie behind a link, as on macOS. The real path lets tests
  // compare it with the canonical paths that the code returns.
  const root = fs.realpathSync(fs.mkdtempSync(join(tmpdir(), 'quillmere-wiki-')))
  const pathOf = (rel: string) => join(root, rel)
  // Names outside ASCII are printed as they are. A failing command throws, and its messages stay
  // out of the test's output.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'core.quotepath=false', ...args], { cwd: root, encoding: 'utf8', stdio: 'pipe' })
  const linesOf = (text: string) => text.split('\n').filter(Boolean)
  // `git log` fails in a repository without commits, so `commits` first looks for the log that the
  // first commit creates.
  const hasHistory = () => fs.existsSync(pathOf('.git/logs/HEAD'))

  const folder: TestFolder = {
    root,
    write(rel, content, mtimeMs) {
      fs.mkdirSync(dirname(pathOf(rel)), { recursive: true })
      fs.writeFileSync(pathOf(rel), content)
      // A bare number would be taken as seconds, hence the dates.
      if (mtimeMs !== undefined) fs.utimesSync(pathOf(rel), new Date(mtimeMs), new Date(mtimeMs))
    },
    read: (rel) => fs.readFileSync(pathOf(rel), 'utf8'),
    exists: (rel) => fs.existsSync(pathOf(rel)),
    remove: (rel) => fs.rmSync(pathOf(rel), { recursive: true }),
    // The pattern skips names that begin with a dot, and `lstatSync` leaves out links.
    files: () =>
      fs
        .globSync('**/*', { cwd: root })
        .filter((rel) => fs.lstatSync(pathOf(rel)).isFile())
        .map((rel) => rel.replaceAll('\\', '/'))
        .sort(),
    commits: () => (hasHistory() ? linesOf(git('log', '--reverse', '--format=%s')) : []),
    git: (...args) => git(...args).trim(),
    dispose: () => fs.rmSync(root, { recursive: true, force: true, maxRetries: 5 }),
  }
  for (const [rel, content] of Object.entries(files)) folder.write(rel, content)
  return folder
}

/** Creates a folder that is deleted when the running test ends. */
export function folderForTest(files: FolderFiles = {}): TestFolder {
  const folder = makeTestFolder(files)
  // Vitest accepts this call only while a test runs, so elsewhere use `makeTestFolder` and call
  // `dispose` yourself.
  onTestFinished(folder.dispose)
  return folder
}
