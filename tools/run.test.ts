import { execFileSync } from 'node:child_process'
import { copyFileSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join, relative } from 'node:path'
import { expect, test } from 'vitest'

test('a checkout that came from another computer gets the packages for this one and for the carried Node.js', () => {
  const root = mkdtempSync(join(tmpdir(), 'quillmere-moved-'))
  for (const folder of ['tools', 'node_modules']) mkdirSync(join(root, folder))
  copyFileSync(join(import.meta.dirname, 'run.mjs'), join(root, 'tools/run.mjs'))
  // The installed lock file is written second, so it is not older than the other and cannot itself
  // cause an install.
  for (const file of ['package-lock.json', 'node_modules/.package-lock.json']) writeFileSync(join(root, file), '{}')
  writeFileSync(join(root, 'package.json'), JSON.stringify({ optionalDependencies: { carried: '99.0.0' } }))
  writeFileSync(join(root, 'script.mjs'), 'console.log("runs")')
  // The same place below the temporary root as the running Node.js has below the project, where
  // `findRuntime` will look.
  const runtime = join(root, relative(join(import.meta.dirname, '..'), process.execPath))
  const paths = JSON.stringify([dirname(runtime), process.execPath, runtime])
  const npm = join(root, 'npm.js')
  writeFileSync(
    npm,
    `if (process.version !== 'v99.0.0') process.exit() // like npm, which leaves out what does not suit its Node.js
    const [folder, from, to] = ${paths}
    require('fs').mkdirSync(folder, { recursive: true })
    require('fs').copyFileSync(from, to)`,
  )
  // npm's output goes to stderr, so stdout holds the script's line alone.
  const output = execFileSync(process.execPath, ['tools/run.mjs', 'script.mjs'], {
    cwd: root,
    env: { ...process.env, npm_execpath: npm },
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  expect(output).toBe('runs\n')
  rmSync(root, { recursive: true })
})
