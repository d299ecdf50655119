// Fetches the feeds that are due before a list is made. If that fails the answer says so: otherwise the model would
// report "nothing new" from old data.

import type { UiLanguage } from '../../language.ts'
import type { ToolDeps } from '../toolDeps.ts'
import { pick } from '../toolError.ts'
import { REFRESH_TIMEOUT_MS } from './limits.ts'

/** Returns the answer's `data_note`, or undefined if the data is up to date. */
export async function pullDueFeeds(deps: ToolDeps, lang: UiLanguage): Promise<string | undefined> {
  if (!deps.refreshDueFeeds) {
    return pick(lang, {
      zh: 'Quillmere app 未在运行，本次没有拉新，数据截至上次拉取。',
      en: 'The Quillmere app is not running, so nothing new was fetched; data is as of the last fetch.',
    })
  }
  // If the fetch fails, the answer uses the stored items.
  const isFresh = await deps.refreshDueFeeds(REFRESH_TIMEOUT_MS).catch(() => false)
  if (isFresh) return undefined
  return pick(lang, {
    zh: '这一次没能拉新（拉取超时或出错），数据截至上次拉取。',
    en: 'Could not fetch new items this time (timed out or failed); data is as of the last fetch.',
  })
}
