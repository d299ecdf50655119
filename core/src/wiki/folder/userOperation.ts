// While the user merges, rebases or the like, the application must not commit: that would end the merge with conflict
// markers in the pages, or add a commit where the user will leave it behind.

import { lstatSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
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
/** The user looks at an earlier version, for example. Words that were committed there would leave the folder with it. */
const NO_BRANCH: BothLanguages = {
  zh: '检出了某个提交，不在任何分支上（detached HEAD），子模块常是这样。可以用「git switch 分支名」回到原来的分支，或用「git switch -c 新分支名」从这里继续',
  en: 'a checkout without a branch (detached HEAD), as in most submodules. Go back with "git switch BRANCH", or go on from here with "git switch -c NEW-BRANCH"',
}
/** A stash or a squashed merge has no such file. Its conflicts show only in git's index. */
export const CONFLICTS: BothLanguages = { zh: '有冲突的改动', en: 'a change with conflicts' }

/** Returns the operation that is open in the folder's repository. Fails if the folder has none. */
export async function openUserOperation(root: string): Promise<BothLanguages | null> {
  const gitDir = lstatSync(join(root, '.git')).isDirectory()
    ? join(root, '.git')
    : await runGit(root, ['rev-parse', '--absolute-git-dir'])
  const operation = OPERATIONS.find(([file]) => present(join(gitDir, file)))?.[1]
  return operation ?? (readFileSync(join(gitDir, 'HEAD'), 'utf8').startsWith('ref:') ? null : NO_BRANCH)
}
