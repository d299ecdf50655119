// While the user merges, rebases or the like, the application must not commit: that would end the merge with conflict
// markers in the pages, or add a commit where the user will leave it behind.

import { lstatSync } from 'node:fs'
import { join, resolve } from 'node:path'
import type { BothLanguages } from '../../language.ts'
import { present } from './pathGuard.ts'
import { runGit } from './runGit.ts'

/** The files that git keeps in its folder while an operation is open. */
const OPERATIONS: ReadonlyArray<[file: string, operation: BothLanguages]> = [
  ['MERGE_HEAD', { zh: '合并（merge）', en: 'a merge' }],
  ['rebase-merge', { zh: '变基（rebase）', en: 'a rebase' }],
  ['rebase-apply', { zh: '变基或打补丁（rebase、am）', en: 'a rebase or am' }],
  ['CHERRY_PICK_HEAD', { zh: '拣选（cherry-pick）', en: 'a cherry-pick' }],
  ['REVERT_HEAD', { zh: '还原（revert）', en: 'a revert' }],
  ['sequencer', { zh: '拣选或还原（cherry-pick、revert）', en: 'a cherry-pick or revert' }],
  ['BISECT_LOG', { zh: '二分查找（bisect）', en: 'a bisect' }],
]
/** A stash or a squashed merge has no such file. Its conflicts show only in git's index. */
export const CONFLICTS: BothLanguages = { zh: '有冲突的改动', en: 'a change with conflicts' }

/** Returns the operation that is open in the folder's repository. Fails if the folder has none. */
export async function openUserOperation(root: string): Promise<BothLanguages | null> {
  const gitDir = lstatSync(join(root, '.git')).isDirectory()
    ? join(root, '.git')
    : resolve(root, await runGit(root, ['rev-parse', '--git-dir']))
  return OPERATIONS.find(([file]) => present(join(gitDir, file)))?.[1] ?? null
}
