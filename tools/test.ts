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
import { hasProgram, installDebianPackages } from './machine.ts'
import { startScreen } from './screen.ts'

const ROOT = join(import.meta.dirname, '..')

requirePrograms()
const isSound = checkSources()
buildInterface()

const home = mkdtempSync(join(tmpdir(), 'quillmere-tests-'))
const screen = await startScreen()
const vitest = join(ROOT, 'node_modules/vitest/vitest.mjs')
const [program = '', ...args] = withKeyRing(join(home, 'keyring'), [
  ...[process.execPath, vitest, 'run', '--reporter=default', `--reporter=${join(ROOT, 'tools/closingLine.ts')}`],
  ...process.argv.slice(2),
])
const { status } = spawnSync(program, args, {
  cwd: ROOT,
  stdio: ['ignore', 'inherit', 'ignore', 2],
  env: {
    ...process.env,
    DISPLAY: screen.display,
    HOME: home,
    PATH: `${dirname(process.execPath)}${delimiter}${process.env.PATH}`,
  },
})
screen.stop()
rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
if (!isSound) console.error('The sources have problems: see the top of this output.')
process.exitCode = isSound ? (status ?? 1) : 1

function requirePrograms(): void {
  const packages = [
    ...(findBrowser() ? [] : ['chromium']),
    ...['zenity', 'git'].filter((program) => !hasProgram(program)),
    ...(hasProgram('Xvfb') ? [] : ['xvfb']),
    ...(hasProgram('fc-list') && spawnSync('fc-list', [':lang=zh']).stdout.length > 0 ? [] : ['fonts-noto-cjk']),
  ]
  const hasAll = (packages.length === 0 || installDebianPackages(packages)) && canHaveKeyRing()
  if (hasAll) return
  console.error(
    `The tests need ${[...packages, 'gnome-keyring', 'dbus-daemon'].join(', ')}: install them, then run again.`,
  )
  process.exit(1)
}
