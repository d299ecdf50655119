// Decides which folders may become the wiki. Everything in the folder is committed, so it must not hold the user's keys
// or the application's own data.

import { type BigIntStats, statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { realPathOf } from '../../files/realPathOf.ts'
import type { BothLanguages } from '../../language.ts'
import { getAppDataDir } from '../../paths.ts'
import type { RootConcerns } from '../folderProtocol.ts'
import { GUIDE_REL, SEED_DIRS } from '../folders.ts'
import { WikiFailure } from './failure.ts'
import { canonicalRoot, present } from './pathGuard.ts'

/** Files that operating systems create, and a repository, which the wiki continues. They do not count as the user's. */
const NOT_THE_USERS = ['.git', '.DS_Store', 'desktop.ini', 'Thumbs.db']

const UNFIT: BothLanguages = {
  zh: '主文件夹、它上面的文件夹和存放应用数据的文件夹不能用作 wiki 目录，因为目录里的所有文件都会提交到 git。请新建一个专用的文件夹',
  en: "Your home folder, a folder above it or one that holds the application's data can't be the wiki, because everything in the wiki folder is committed to git. Make a folder of its own for it",
}

/** Returns the reason why the folder must not be a wiki, or null. */
export function unfitForWiki(root: string): BothLanguages | null {
  const folder = statSync(root, { bigint: true })
  return [homedir(), getAppDataDir()].some((kept) => holds(folder, kept)) ? UNFIT : null
}

/** Throws for a folder that must not be a wiki. Returns what the user must be asked about first. */
export async function wikiCheckRoot(root: string): Promise<RootConcerns> {
  const folder = await canonicalRoot(root)
  const unfit = unfitForWiki(folder)
  if (unfit) throw new WikiFailure(`${unfit.zh}。`, `${unfit.en}.`)
  const isWiki = [GUIDE_REL, ...SEED_DIRS].every((name) => present(join(folder, name)))
  return {
    hasOtherFiles: !isWiki && (await readdir(folder)).some((name) => !NOT_THE_USERS.includes(name)),
    hasGitHistory: present(join(folder, '.git')),
  }
}

/** Returns true if the path is the folder or lies below it, whatever its capitals, links and final slash. */
function holds(folder: BigIntStats, path: string): boolean {
  return [path, realPathOf(path)].some((way) => {
    for (let at = way; ; at = dirname(at)) {
      const found = statSync(at, { bigint: true, throwIfNoEntry: false })
      if (found?.ino === folder.ino && found.dev === folder.dev) return true
      if (dirname(at) === at) return false
    }
  })
}
