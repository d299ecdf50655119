// Everything that must hold before a change lands: the sources, the parts, and the running application on a real
// (invisible) screen with a real key ring. Arguments go to the test runner.

import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, dirname, join } from 'node:path'
import { findBrowser } from '@quillmere/shell/browser.ts'
import { checkSources } from './check.ts'
import { buildInterface } from './interfaceBuild.ts'
import { canHaveKeyRing, withKeyRing } from './keyRing.ts'
import { LINUX_ONLY_TESTS } from './linuxOnlyTests.ts'
import { hasProgram, installDebianPackages } from './machine.ts'
import { startScreen } from './screen.ts'

const ROOT = join(import.meta.dirname, '..')

const isLinux = process.platform === 'linux'
if (isLinux) requirePrograms()
/**
 * A problem here does not stop the tests. It is kept until the end, where it turns even a passing
 * run into exit code 1.
 */
const isSound = checkSources()
buildInterface()

const runner = [
  process.execPath,
  join(ROOT, 'node_modules/vitest/vitest.mjs'),
  'run',
  '--reporter=default',
  `--reporter=${join(ROOT, 'tools/closingLine.ts')}`,
  ...process.argv.slice(2),
]
/**
 * Puts the folder of the running Node.js first, so that a test which starts `node` by name gets
 * this one.
 */
const PATH = `${dirname(process.execPath)}${delimiter}${process.env.PATH}`
const status = isLinux ? await runAll() : runThoseThatNeedNoLinux()
if (!isSound) console.error('The sources have problems: see the top of this output.')
// The status is null when the runner could not start or was ended by a signal, which counts as
// failure.
process.exitCode = isSound ? (status ?? 1) : 1

async function runAll(): Promise<number | null> {
  // Serves as `HOME` and holds the key ring, so the tests leave the user's own files alone.
  const home = mkdtempSync(join(tmpdir(), 'quillmere-tests-'))
  const screen = await startScreen()
  const [program = '', ...args] = withKeyRing(join(home, 'keyring'), runner)
  const env = { ...process.env, DISPLAY: screen.display, HOME: home, PATH }
  // Descriptor 2 of the wrapped command is discarded, while descriptor 3 leads to this process's
  // stderr. The call blocks until the run ends, so the screen can be stopped right after it.
  const { status } = spawnSync(program, args, { cwd: ROOT, stdio: ['ignore', 'inherit', 'ignore', 2], env })
  screen.stop()
  // Retries, since processes that are just ending can still keep the folder busy.
  rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
  return status
}

/**
 * Only names the tests left out; `vitest.config.ts` does the excluding.
 */
function runThoseThatNeedNoLinux(): number | null {
  console.error(
    `Left out, since they need Linux's invisible screen and a key ring of their own: ${LINUX_ONLY_TESTS.join(', ')}`,
  )
  // Without git the status is null, which also differs from 0.
  if (spawnSync('git', ['--version']).status !== 0) {
    console.error('The tests need git: install it, then run again.')
    return 1
  }
  const [program = '', ...args] = runner
  return spawnSync(program, args, { cwd: ROOT, stdio: 'inherit', env: { ...process.env, PATH } }).status
}

/**
 * Returns only if everything is there; otherwise it ends the process before any check or build.
 * `fc-list` is looked up before it is run, because a program that cannot start has no `stdout` to
 * measure.
 */
function requirePrograms(): void {
  const packages = [
    ...(findBrowser() ? [] : ['chromium']),
    ...['zenity', 'git'].filter((program) => !hasProgram(program)),
    ...(hasProgram('Xvfb') ? [] : ['xvfb']),
    ...(hasProgram('fc-list') && spawnSync('fc-list', [':lang=zh']).stdout.length > 0 ? [] : ['fonts-noto-cjk']),
  ]
  // The key ring is checked after the installation and is not part of it, so the message below
  // names its packages in every case.
  const hasAll = (packages.length === 0 || installDebianPackages(packages)) && canHaveKeyRing()
  if (hasAll) return
  console.error(
    `The tests need ${[...packages, 'gnome-keyring', 'dbus-daemon'].join(', ')}: install them, then run again.`,
  )
  process.exit(1)
}
