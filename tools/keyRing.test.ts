/*
 * Tests `withKeyRing` with real processes and folders, because what matters happens between
 * processes. One test lets several starts race for the same folders; the other runs a command
 * beside a key ring and kills the service under it.
 */
import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { expect, test } from 'vitest'
import { withKeyRing } from './keyRing.ts'

const STARTS = 4
/**
 * Every process works through the same folders, 0 to 199, so the race for the first password is
 * run many times.
 */
const KEY_RINGS = 200

/** Makes one key ring after the other and prints the passwords. */
const SCRIPT = `
import { readFileSync } from 'node:fs'
import { withKeyRing } from ${JSON.stringify(join(import.meta.dirname, 'keyRing.ts'))}
for (let at = 0; at < ${KEY_RINGS}; at++) {
  const dir = process.argv[1] + '/' + at
  withKeyRing(dir, [])
  console.log(readFileSync(dir + '/password', 'utf8'))
}`

test('first starts at the same moment agree on one password', async () => {
  const dir = mkdtempSync(join(tmpdir(), 'key-rings-'))
  const outputs = await Promise.all(
    Array.from({ length: STARTS }, () => {
      // With `--eval` there is no script path, so the folder arrives as `process.argv[1]`.
      const args = ['--input-type=module', '--eval', SCRIPT, dir]
      return text(spawn(process.execPath, args, { stdio: ['ignore', 'pipe', 'inherit'] }).stdout)
    }),
  )
  // Without this check, outputs that are all empty would pass as equal.
  expect(outputs[0]?.trim().split('\n')).toHaveLength(KEY_RINGS)
  expect(new Set(outputs).size).toBe(1)
})

/** Ends the key-ring service in the middle, as a crash does. */
const CRASH = `
import { execFileSync } from 'node:child_process'
import { getApiKey, setApiKey } from ${JSON.stringify(join(import.meta.dirname, '../core/src/keychain/keychain.ts'))}
await setApiKey('a', 'mine')
const question = ['org.freedesktop.DBus.GetConnectionUnixProcessID', 'string:org.freedesktop.secrets']
const answer = execFileSync('dbus-send', ['--print-reply', '--dest=org.freedesktop.DBus', '/', ...question], { encoding: 'utf8' })
process.kill(Number(answer.match(/uint32 (\\d+)/)[1]), 'SIGKILL')
console.log(await getApiKey('a'), await getApiKey('a'))`

// The space in the folder's name tests the quoting as well. The command's errors come out on
// descriptor 3, which is passed on to this process's own, while the complaints of the bus are
// dropped.
test.runIf(process.platform === 'linux')('the keys are still there after the key ring has crashed', () => {
  const dir = join(mkdtempSync(join(tmpdir(), 'key ring-')), 'keyring')
  const [program = '', ...args] = withKeyRing(dir, [process.execPath, '--input-type=module', '--eval', CRASH])
  const output = execFileSync(program, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore', 2] })
  expect(output).toBe('mine mine\n')
})
