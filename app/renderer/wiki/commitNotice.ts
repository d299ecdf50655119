// Pages are saved whether or not git takes them, so nobody would notice that the history has stopped growing.

import type { HistoryState } from '@quillmere/core/wiki/folderProtocol.ts'
import { toast } from 'sonner'
import { i18n } from '../i18n/index.ts'
import { listen } from '../platform/index.ts'

/** Long enough to read what git says. */
const NOTICE_MS = 20_000

/** Tells the user once that commits fail, and once that they wait for a merge or the like. Answers the way to stop. */
export function tellOfMissingCommits(): () => void {
  const told = new Set<HistoryState['state']>()
  const listening = listen('wiki-not-committed', ({ payload: { state, reason } }) => {
    if (told.has(state)) return
    told.add(state)
    toast.warning(i18n.t('page:notCommitted'), { description: reason, duration: NOTICE_MS })
  })
  return () => void listening.then((stop) => stop())
}
