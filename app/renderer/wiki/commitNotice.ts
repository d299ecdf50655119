// Tells the user when commits fail. Pages are saved all the same, so nobody would notice that the history has stopped
// growing.

import type { HistoryState } from '@quillmere/core/wiki/folderProtocol.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { shortened } from '../i18n/shortened.ts'
import { listen } from '../platform/index.ts'

const NOTICE_MS = 15_000
/** The most characters of a reason in the notice: a hook may print a line for every page. */
const REASON_LENGTH = 240

/**
 * Tells the user once that commits fail, and once that they wait for a merge or the like. Returns the function that
 * stops this.
 */
export function tellOfMissingCommits(): () => void {
  const told = new Set<HistoryState['state']>()
  const listening = listen('wiki-not-committed', ({ payload: { state, reason } }) => {
    if (told.has(state)) return
    told.add(state)
    // Git says what has happened, then after a blank line at length what may be done.
    const [whatHappened = ''] = reason.split('\n\n')
    toast.warning(i18n.t('page:notCommitted'), {
      description: shortened(whatHappened, REASON_LENGTH),
      duration: NOTICE_MS,
      // The notice lies over the screen's upper controls.
      action: { label: i18n.t('app:common.ok'), onClick: () => {} },
    })
  })
  return () => void listening.then((stop) => stop())
}
