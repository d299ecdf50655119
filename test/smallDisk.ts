// A small disk for what an application stores, which a test can fill, or make read-only even for root. It is
// mounted in a namespace of its own: no other program sees it, and it goes with the test, however that ends.

import { execFileSync, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'

export interface SmallDisk {
  /** For `StartOptions.through`: an application that is started with it finds its folders on this disk. */
  readonly through: readonly string[]
  /** Returns the text of a file in the wiki folder. */
  read(rel: string): string
  /** Fills the disk. Returns the function that makes room again. */
  fill(): () => void
  /** Makes the wiki folder read-only. Returns the function that undoes this. */
  makeWikiReadOnly(): () => void
  git(...args: string[]): string
  remove(): void
}

const MOUNT = `
set -e
mkdir disk
mount -t tmpfs -o size=32m none disk
for folder in wiki data; do cp -a $folder disk; mount --bind disk/$folder $folder; done
echo mounted
read _until_the_test_ends`

export function canMount(): boolean {
  const attempt = 'mount -t tmpfs none /tmp && nsenter --target $$ --mount true'
  return spawnSync('unshare', ['--mount', 'sh', '-c', attempt]).status === 0
}

/** Moves the home's wiki folder and database onto a small disk, without the browser's profile, which may free room. */
export async function mountSmallDisk(home: string): Promise<SmallDisk> {
  const holder = spawn('unshare', ['--mount', 'sh', '-c', MOUNT], { cwd: home, stdio: ['pipe', 'pipe', 'inherit'] })
  await once(holder.stdout, 'data')
  const entering = ['--target', String(holder.pid), '--mount']
  const run = (...command: string[]) =>
    execFileSync('nsenter', [...entering, ...command], { encoding: 'utf8', stdio: 'pipe' })
  const fromOutside = (rel: string) => join(`/proc/${holder.pid}/root`, home, rel)
  const remountWiki = (mode: string) => void run('mount', '-o', `remount,bind,${mode}`, join(home, 'wiki'))
  return {
    through: ['nsenter', ...entering],
    read: (rel) => readFileSync(fromOutside(`wiki/${rel}`), 'utf8'),
    fill() {
      spawnSync('dd', ['if=/dev/zero', `of=${fromOutside('disk/filling')}`, 'bs=1M'])
      return () => rmSync(fromOutside('disk/filling'))
    },
    makeWikiReadOnly() {
      remountWiki('ro')
      return () => remountWiki('rw')
    },
    git: (...args) => run('git', '-C', join(home, 'wiki'), ...args),
    remove: () => void holder.stdin.end(),
  }
}
