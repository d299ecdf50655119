/*
 * Runs replaceFile on real files, in a temporary folder that is new for each test and removed
 * after it. Two tests also list that folder, where a leftover draft would show. Only the Windows
 * lock is simulated, by an error thrown from `lastCheck`.
 */
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { replaceFile } from './replaceFile.ts'

let folder: string

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'quillmere-replace-'))
})
afterEach(() => rm(folder, { recursive: true }))

test('a new file is written, even with the longest name that the disk allows', async () => {
  // The name takes 83 × 3 + 3 = 252 bytes in UTF-8, so a draft name that added to it would pass
  // the common limit of 255.
  const path = join(folder, `${'长'.repeat(83)}.md`)
  await replaceFile(path, '一')
  await replaceFile(path, '二')
  expect([await readFile(path, 'utf8'), (await readdir(folder)).length]).toEqual(['二', 1])
})

test.skipIf(process.platform === 'win32')('a link stays a link, and the file keeps its permissions', async () => {
  const file = join(folder, 'real.txt')
  const link = join(folder, 'link.txt')
  await writeFile(file, 'old')
  await chmod(file, 0o640)
  await symlink(file, link)
  await replaceFile(link, 'new')
  expect([await readFile(file, 'utf8'), (await stat(file)).mode & 0o777]).toEqual(['new', 0o640])
})

test('on Windows, a file that another program has open for a moment is replaced after that', async () => {
  const path = join(folder, 'open.md')
  let checks = 0
  const lastCheck = () => {
    if (++checks < 3) throw Object.assign(new Error('in use'), { code: 'EBUSY' })
  }
  const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('linux')
  await expect(replaceFile(path, 'text', { lastCheck })).rejects.toThrow('in use')
  platform.mockReturnValue('win32')
  // The run as Linux gave up after one check. Now two checks fail, each followed by a wait, and
  // the third lets the rename happen.
  checks = 0
  await replaceFile(path, 'text', { lastCheck })
  vi.restoreAllMocks()
  expect([checks, await readFile(path, 'utf8')]).toEqual([3, 'text'])
})

test('a failure leaves everything as it was', async () => {
  const path = join(folder, 'taken')
  // A file cannot be renamed onto a folder, so the failure comes after the draft is written.
  await mkdir(path)
  await writeFile(join(path, 'inside.txt'), 'kept')
  await expect(replaceFile(path, 'text')).rejects.toThrow()
  expect([await readdir(folder), await readdir(path)]).toEqual([['taken'], ['inside.txt']])
})
