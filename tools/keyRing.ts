// A machine without a desktop session (a root shell, a plain X server) has no key ring running. There the
// application gets one of its own: a session bus and a key-ring service that live as long as it does.

import { randomBytes } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { hasProgram, installDebianPackages } from './machine.ts'

/** The command's errors go to descriptor 3: the bus itself complains about limits that do not matter here. */
const SESSION = 'exec "$@" 2>&3 3>&-'
/** The folder in which the bus looks for services, and the file for the key ring. */
const [SERVICES, SERVICE_FILE] = ['dbus-1/services', 'org.freedesktop.secrets.service']
/**
 * The bus starts the service when it is first needed, and again if it has crashed. The system's own entry would then
 * start one without our keys, which says that there are none.
 */
const SERVICE = `[D-BUS Service]
Name=org.freedesktop.secrets
Exec=/bin/sh -c 'exec gnome-keyring-daemon --foreground --unlock --components=secrets <"$XDG_DATA_HOME/password" >/dev/null 2>&1'
`

export function hasSessionBus(): boolean {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env
  return Boolean(DBUS_SESSION_BUS_ADDRESS) || existsSync(join(XDG_RUNTIME_DIR || '/nowhere', 'bus'))
}

/** Returns whether the programs for a key ring of our own are installed, after trying to install missing ones. */
export function canHaveKeyRing(): boolean {
  const hasAll = () => hasProgram('gnome-keyring-daemon') && hasProgram('dbus-run-session')
  return hasAll() || (installDebianPackages(['gnome-keyring', 'dbus-daemon']) && hasAll())
}

/** Returns a command that runs `command` beside a key ring, which keeps its keys in `dir`, for this user only. */
export function withKeyRing(dir: string, command: readonly string[]): string[] {
  mkdirSync(join(dir, SERVICES), { recursive: true, mode: 0o700 })
  if (!hasPassword(dir)) makePassword(dir)
  if (!hasService(dir)) makeService(dir)
  // The bus and the service look for their files in `dir`, the command where the user keeps theirs.
  const { XDG_DATA_HOME } = process.env
  const usersOwn = XDG_DATA_HOME === undefined ? ['-u', 'XDG_DATA_HOME'] : [`XDG_DATA_HOME=${XDG_DATA_HOME}`]
  const session = ['dbus-run-session', '--', 'sh', '-c', SESSION, 'sh']
  return ['env', `XDG_DATA_HOME=${dir}`, ...session, 'env', ...usersOwn, ...command]
}

function hasService(dir: string): boolean {
  const file = join(dir, SERVICES, SERVICE_FILE)
  return existsSync(file) && readFileSync(file, 'utf8') === SERVICE
}

/** Writes the service's file. Another start may be reading it at this moment. */
function makeService(dir: string): void {
  const draft = join(dir, `${SERVICE_FILE}.${process.pid}`)
  writeFileSync(draft, SERVICE)
  renameSync(draft, join(dir, SERVICES, SERVICE_FILE))
}

/** A full disk leaves an empty file, which does not count as a password: with it no key could ever be saved. */
const hasPassword = (dir: string): boolean => Boolean(statSync(join(dir, 'password'), { throwIfNoEntry: false })?.size)

/**
 * Makes the password of the key ring. Two first starts at once both use that of the faster one, whose keys could
 * otherwise never be read again.
 */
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
