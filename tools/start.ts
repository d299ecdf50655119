// Opens the application, and first installs what is missing for that where it can. With --dev it is a development
// build, whose interface comes from a server with hot reload.

import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import { getAppDataDir } from '@quillmere/core/paths.ts'
import { findBrowser } from '@quillmere/shell/browser.ts'
import { RELAUNCH_EXIT_CODE } from '@quillmere/shell/exitCodes.ts'
import { buildInterface } from './interfaceBuild.ts'
import { canHaveKeyRing, hasSessionBus, withKeyRing } from './keyRing.ts'
import { hasProgram, installDebianPackages } from './machine.ts'

const ROOT = join(import.meta.dirname, '..')
const isDev = process.argv.includes('--dev')

// The application saves and closes when its channel to this process ends, even if the key ring's session runs between.
let app: ChildProcess | undefined
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => app?.disconnect())

// An address in VELTO_RENDERER_URL is used as it is; an empty one stands for the built interface.
if (isDev && process.env.VELTO_RENDERER_URL === undefined) await startDevServer()
else buildInterface()

if (process.platform === 'linux') installMissingPrograms()

let code = RELAUNCH_EXIT_CODE
while (code === RELAUNCH_EXIT_CODE) code = await runApplication().catch(reportStartProblem)
process.exit(code)

/** Where nothing can be installed, the application says what is missing when it needs it. */
function installMissingPrograms(): void {
  const packages = [
    ...(findBrowser() ? [] : ['chromium']),
    ...(hasProgram('zenity') || hasProgram('kdialog') ? [] : ['zenity']),
  ]
  if (packages.length > 0) installDebianPackages(packages)
}

async function reportStartProblem(error: unknown): Promise<number> {
  const { exitCodeFor, explain } = await import('../app/src/startProblems.ts')
  console.error(explain(error))
  return exitCodeFor(error)
}

async function runApplication(): Promise<number> {
  const command = [process.execPath, join(ROOT, 'app/src/main.ts'), ...process.argv.slice(2)]
  const ownKeyRing = process.platform === 'linux' && !hasSessionBus() && canHaveKeyRing()
  const [program = '', ...args] = ownKeyRing ? withKeyRing(join(getAppDataDir(), 'keyring'), command) : command
  const errors = ownKeyRing ? (['ignore', 2] as const) : ([2, 'ignore'] as const)
  app = spawn(program, args, { stdio: ['inherit', 'inherit', ...errors, 'ipc'] })
  return new Promise((resolve) => {
    app?.once('error', () => resolve(1))
    app?.once('exit', (exitCode) => resolve(exitCode ?? 1))
  })
}

async function startDevServer(): Promise<void> {
  const { createServer } = await import('vite')
  const server = await createServer({ root: join(ROOT, 'app/renderer'), configFile: join(ROOT, 'app/vite.config.ts') })
  await server.listen()
  process.env.VELTO_RENDERER_URL = server.resolvedUrls?.local[0]
}
