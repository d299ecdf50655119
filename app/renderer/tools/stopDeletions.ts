// Stop ends the assistant's wait for a call, but the call itself runs on here. One that deletes many pages must not go
// through with it, so each deletion asks whether the user has pressed Stop since its call began.

import type { AppToolDeps } from '@quillmere/core/tools/toolDeps.ts'
import { toolError } from '@quillmere/core/tools/toolError.ts'
import { currentUiLanguage } from '../i18n/index.ts'

let stopCount = 0

/** Call this when the user stops the assistant. */
export function noteStop(): void {
  stopCount += 1
}

/** Returns the data for a call that begins now. */
export function deletingUntilStop(deps: AppToolDeps): AppToolDeps {
  const countBefore = stopCount
  function refuseAfterStop(): void {
    if (stopCount === countBefore) return
    throw toolError(currentUiLanguage(), {
      zh: '用户点了停止，所以这一项没有删除。',
      en: 'The user pressed Stop, so this was not deleted.',
    })
  }
  return {
    ...deps,
    async deleteWikiPage(rel, permit) {
      refuseAfterStop()
      return deps.deleteWikiPage(rel, permit)
    },
    async deleteTopic(topic, permit) {
      refuseAfterStop()
      return deps.deleteTopic(topic, permit)
    },
  }
}
