// Tests whole updates on any system: stand-ins with the same arguments replace the tools of macOS.

import { execFile, execFileSync, spawn } from 'node:child_process'
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { macInstallScript } from './macInstallScript.ts'
import { macUpdater } from './macUpdater.ts'
import { sha512, startTestFeed, type TestFeed } from './testing/testFeed.ts'

/**
 * The updater calls ditto as `-x -k archive target`, so `$3` is the archive and `$4` the folder to
 * create; the script calls it with two paths, which means a copy. `xattr` fails to show that the
 * script goes on regardless. `open` renames its finished file into place, so a waiting test never
 * reads half of it.
 */
const STAND_INS = {
  ditto: '[ "$1" = -x ] || exec cp -R "$1" "$2"\nmkdir "$4" && tar -xf "$3" -C "$4"',
  xattr: 'exit 1',
  open: 'printf "%s|" "$@" >"$HOME/opened.tmp"; mv "$HOME/opened.tmp" "$HOME/opened"',
}

let home: string
let ditto: string
let bundle: string
let executable: string
let feed: TestFeed

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'quillmere-bundle-'))
  for (const [name, script] of Object.entries(STAND_INS)) writeProgram(name, script)
  ditto = join(home, 'bin/ditto')
  // The space in the name would break a path that the script left unquoted.
  bundle = join(home, 'Applications/Quill mere.app')
  executable = join(bundle, 'Contents/MacOS/quillmere')
  mkdirSync(dirname(executable), { recursive: true })
  writeFileSync(executable, 'old')
  mkdirSync(join(home, 'tmp'))
  vi.stubEnv('HOME', home)
  // `tmpdir()` reads this variable, so the updater's folder, script and log land below `home` and
  // are removed with it.
  vi.stubEnv('TMPDIR', join(home, 'tmp'))
  vi.stubEnv('PATH', `${join(home, 'bin')}${delimiter}${process.env.PATH}`)
  vi.stubEnv('QUILLMERE_DATA_DIR', '/my library')
  vi.stubEnv('QUILLMERE_KEYRING_SERVICE', '')
  vi.stubEnv('VELTO_UPDATE_URL', '')
  feed = await startTestFeed()
  announce('99.0.0', packedApplication())
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  feed.close()
  rmSync(home, { recursive: true })
})

function writeProgram(name: string, script: string): void {
  mkdirSync(join(home, 'bin'), { recursive: true })
  writeFileSync(join(home, 'bin', name), `#!/bin/sh\n${script}\n`)
  chmodSync(join(home, 'bin', name), 0o755)
}

function packedApplication(): Buffer {
  const inside = 'Quillmere.app/Contents/MacOS'
  mkdirSync(join(home, 'new', inside), { recursive: true })
  writeFileSync(join(home, 'new', inside, 'quillmere'), 'new')
  return execFileSync('tar', ['-cf', '-', '-C', join(home, 'new'), 'Quillmere.app'])
}

/**
 * The disk image comes first, and the package has an upper-case ending and a query, so the updater
 * must search for the right entry and cope with both.
 */
function announce(version: string, archive: Uint8Array, digest = sha512(archive)): void {
  feed.files['latest-mac.yml'] =
    `version: ${version}\nreleaseNotes: Faster.\nfiles:\n  - url: a.dmg\n    sha512: x\n  - url: new.ZIP?a=1\n    sha512: ${digest}\n`
  feed.files['new.ZIP'] = archive
}

const updater = (runsFrom = executable) =>
  macUpdater({ feedUrl: feed.url, quit: () => {} }, { executable: runsFrom, ditto })

test('an update is found, checked and unpacked, and replaces the old version after that has ended', async () => {
  // Runs in a process of its own, because the script waits for the updating process to end, and
  // here `quit` really ends it. The stubbed environment is inherited.
  const program = `
    import { macUpdater } from ${JSON.stringify(join(import.meta.dirname, 'macUpdater.ts'))}
    const updater = macUpdater({ feedUrl: ${JSON.stringify(feed.url)}, quit: () => process.exit() }, ${JSON.stringify({ executable, ditto })})
    const reports = []
    const offer = await updater.check()
    await updater.download((...progress) => reports.push(progress))
    console.log(JSON.stringify({ offer, last: reports.at(-1) }))
    await updater.install()`
  const { stdout } = await promisify(execFile)(process.execPath, ['--input-type=module', '--eval', program])
  const size = (feed.files['new.ZIP'] as Buffer).length
  expect(JSON.parse(stdout)).toEqual({ offer: { version: '99.0.0', notes: 'Faster.' }, last: [size, size] })

  // The script outlives the program, and `open` is its last step, so once this file exists the
  // bundles have been swapped and cleaned up.
  const opened = await vi.waitFor(() => readFileSync(join(home, 'opened'), 'utf8'), 10_000)
  expect(opened).toBe(`-n|-a|${bundle}|--env|QUILLMERE_DATA_DIR=/my library|`)
  expect(readFileSync(executable, 'utf8')).toBe('new')
  expect(readdirSync(dirname(bundle))).toEqual(['Quill mere.app'])
}, 20_000)

// The patterns are matched against the two arguments of `mv`, joined by a colon. The first move
// goes from the bundle to `-old-`, the second from `-update-` to the bundle; the rollback matches
// neither pattern and works.
test.each([
  ['the old one cannot be moved away', '*:*-old-*', 'move old app failed'],
  ['the new one cannot be moved in', '*-update-*:*', 'move new app failed, rolling back'],
])('the old version opens again when %s', async (_reason, refused, message) => {
  writeProgram('mv', `case "$1:$2" in ${refused}) exit 1 ;; esac\nexec /bin/mv "$@"`)
  const script = join(home, 'install.sh')
  writeFileSync(script, macInstallScript(ditto))
  const running = spawn('sleep', ['0.5'])
  const newBundle = join(home, 'new/Quillmere.app')
  const installer = promisify(execFile)('/bin/sh', [script, String(running.pid), newBundle, bundle])
  // The script exits with 1 here, so the promise rejects with an error that carries the output.
  const { stdout } = await installer.catch((error) => error)
  // This would still be null if the script had not waited for the process.
  expect(running.exitCode).toBe(0)
  expect(stdout).toContain(`\n${message}\nopen -n -a ${bundle}`)
  expect([readFileSync(executable, 'utf8'), readdirSync(dirname(bundle))]).toEqual(['old', ['Quill mere.app']])
})

// The paths are functions because `beforeEach` sets `executable` only after this table is built.
test.each([
  ['from its source folder', () => process.execPath],
  [
    'from a quarantined copy',
    () => {
      renameSync(join(home, 'Applications'), join(home, 'AppTranslocation'))
      return executable.replace('Applications', 'AppTranslocation')
    },
  ],
  ['where nothing may be written', () => executable.replace('Applications', 'nowhere')],
])('an application that runs %s offers a disk image instead', async (_place, runsFrom) => {
  const updates = updater(runsFrom())
  expect(await updates.check()).toEqual({
    version: '99.0.0',
    notes: 'Faster.',
    manualDownloadUrl: `${feed.url}Quillmere-macOS.dmg`,
  })
  await expect(updates.download(() => {})).rejects.toThrow('请先检查更新')
  expect(await updates.install()).toBe(false)
})

// The second check clears what the first one found, even though it offers nothing itself.
test('an older version is not offered, and an update that was withdrawn is not installed', async () => {
  const updates = updater()
  await updates.check()
  announce('0.1.0', packedApplication())
  expect(await updates.check()).toBeNull()
  await expect(updates.download(() => {})).rejects.toThrow('请先检查更新')
})

test('a package with the wrong digest is deleted without being unpacked', async () => {
  writeProgram('ditto', 'touch "$HOME/unpacked"')
  const archive = packedApplication()
  // The second digest is the right one written in hex, which fails because the comparison is with
  // Base64 text.
  for (const digest of [sha512('other'), Buffer.from(sha512(archive), 'base64').toString('hex')]) {
    announce('99.0.0', archive, digest)
    const updates = updater()
    await updates.check()
    await expect(updates.download(() => {})).rejects.toThrow('安装包校验失败（sha512 不一致），请重试')
    expect(await updates.install()).toBe(false)
  }
  expect([readdirSync(join(home, 'tmp')), readdirSync(home).includes('unpacked')]).toEqual([[], false])
})

test('a download that stalls fails after a minute without data, and another attempt succeeds', async () => {
  const archive = feed.files['new.ZIP'] as Buffer
  const updates = updater()
  await updates.check()
  const begun = new Promise<void>((resolve) => {
    feed.files['new.ZIP'] = (response) => {
      response.writeHead(200, { 'Content-Length': archive.length }).write(archive.subarray(0, 100))
      resolve()
    }
  })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const reports: number[][] = []
  const download = updates.download((...progress) => reports.push(progress))
  // The expectation is attached before time moves on, or the rejection would go unhandled.
  const failure = expect(download).rejects.toThrow('一分钟没有收到数据，请重试')
  await begun
  // The timer restarts with each chunk, so the minute counts from these 100 bytes.
  await vi.waitFor(() => expect(reports).toEqual([[100, archive.length]]))
  await vi.advanceTimersByTimeAsync(60_000)
  await failure
  vi.useRealTimers()
  feed.files['new.ZIP'] = archive
  // Needs no new check, since a failed download leaves the found update in place.
  await updates.download(() => {})
})
