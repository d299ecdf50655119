// A write succeeds even if its commit fails, since the user may have no git at all. The receipt must then neither say
// "committed" nor promise that removed text can be restored. (Removed text is committed before the write: the members
// of `ToolDeps` ensure that.)

import type { UiLanguage } from '../language.ts'
import type { ToolDeps } from './toolDeps.ts'
import { pick } from './toolError.ts'

const NO_GIT = { zh: 'git 没装，或在这个知识库目录里出错', en: 'git is not installed, or fails in this wiki folder' }

/** Call this after the writes. Returns a note for the receipt, or null if the pages' current text is committed. */
export async function notCommittedNote(
  deps: ToolDeps,
  rels: readonly string[],
  lang: UiLanguage,
): Promise<string | null> {
  const { state, reason } = await deps.historyOf(rels)
  if (state === 'committed') return null
  const why = reason || pick(lang, NO_GIT)
  return pick(lang, {
    zh: `改动已写到磁盘，但没能提交（${why}）：被删掉或覆盖的内容不一定能从 git 历史里找回。请告诉用户。`,
    en: `The change is on the disk but could not be committed (${why}): what was deleted or replaced may not be recoverable from the git history. Tell the user.`,
  })
}
