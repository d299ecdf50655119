// A machine without a desktop session (a root shell, a plain X server) has no key ring running. There the
// application gets one of its own: a session bus and a key-ring service that live as long as it does.

import { randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { hasProgram, installDebianPackages } from './machine.ts'

// The command's errors go to descriptor 3: the bus itself complains about limits that do not matter here.
const SESSION = `
XDG_DATA_HOME="$0" gnome-keyring-daemon --unlock --components=secrets <"$0/password" >/dev/null 2>&1
exec "$@" 2>&3 3>&-`

export function hasSessionBus(): boolean {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env
  return Boolean(DBUS_SESSION_BUS_ADDRESS) || existsSync(join(XDG_RUNTIME_DIR || '/nowhere', 'bus'))
}

/** Whether the programs for a key ring of our own are installed. Installs them where that is possible. */
export function canHaveKeyRing(): boolean {
  const hasAll = () => hasProgram('gnome-keyring-daemon') && hasProgram('dbus-run-session')
  return hasAll() || (installDebianPackages(['gnome-keyring', 'dbus-daemon']) && hasAll())
}

/** Returns a command that runs `command` beside a key ring, which keeps its keys in `dir`, for this user only. */
export function withKeyRing(dir: string, command: readonly string[]): string[] {
  mkdirSync(dir, { recursive: true, mode: 0o700 })
  if (!hasPassword(dir)) makePassword(dir)
  return ['dbus-run-session', '--', 'sh', '-c', SESSION, dir, ...command]
}

/** A full disk leaves an empty file, which does not count as a password: with it no key could ever be saved. */
const hasPassword = (dir: string): boolean => Boolean(statSync(join(dir, 'password'), { throwIfNoEntry: false })?.size)

/** Two first starts at once both use the password of the faster one, whose keys could otherwise never be read again. */
function makePassword(dir: string): void {
  const password = join(dir, 'password')
  const draft = `${password}.${process.pid}`
  writeFileSync(draft, randomBytes(24).toString('hex'), { mode: 0o600, flush: true })
  try {
    linkSync(draft, password)
  } catch {
    // Another start was faster, or there is an empty file, or the disk knows no links.
    if (!hasPassword(dir)) renameSync(draft, password)
  } finally {
    rmSync(draft, { force: true })
  }
}
