// A commit that fails does not fail the write: the user may have no git at all. A receipt must then neither say
// "committed" nor promise that what was removed can be had back.

import type { UiLanguage } from '../language.ts'
import type { ToolDeps } from './toolDeps.ts'
import { pick } from './toolError.ts'

const NOT_COMMITTED_NOTE = {
  zh: '改动已写到磁盘，但没能提交（git 没装，或在这个知识库目录里出错）：被删掉或覆盖的内容不一定能从 git 历史里找回。请告诉用户。',
  en: 'The change is on the disk but could not be committed (git is not installed, or fails in this wiki folder): what was deleted or replaced may not be recoverable from the git history. Tell the user.',
}

/** Call it before the first write. Its answer tells whether every commit since then has succeeded. */
export function watchCommits(deps: ToolDeps): () => Promise<boolean> {
  const since = Date.now()
  return async () => !(await deps.didCommitFailSince(since))
}

export function notCommittedNote(lang: UiLanguage): string {
  return pick(lang, NOT_COMMITTED_NOTE)
}
